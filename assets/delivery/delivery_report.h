#pragma once

#include <optional>
#include <string>

namespace com::assetdelivery {

// The five values of every analytics event about delivered packs.
struct DeliveryReport {
  using Text = const std::optional<std::string>&;

  // No time becomes "0", no id or message the empty text.
  DeliveryReport(Text resourceId, bool isInitSuccess, bool isSuccess, Text timeConsuming,
                 Text message);
  static DeliveryReport FromGoogleReport(Text assetPackName, bool isDone, Text timeConsuming,
                                         Text message);
  static DeliveryReport FromODRReport(Text tagName, bool isDone, Text timeConsuming, Text message);
  static DeliveryReport FromInitReport(Text resourceId, bool isInitSuccess, bool isSuccess,
                                       Text timeConsuming, Text message);

  std::string ResourceId;
  bool IsInitSuccess;
  bool IsSuccess;             // only for a pack that has been downloaded
  std::string TimeConsuming;  // the bundle's name when its copy failed
  std::string Message;
};

// Events that are about no one pack: before the downloader is ready, and from then on.
void ReportSetUp(const std::string& eventName, const std::string& message = {});
void ReportStep(const std::string& eventName, const std::string& message = {});

// The names of events. The analytics know them as they are spelled here and where they are sent.
struct DeliveryReportConst {
  static constexpr char GoogleInitSuccess[] = "Google_PAD_Init_Success";
  static constexpr char GoogleInitFailed[] = "Google_PAD_Init_Failed";
  static constexpr char GooglePadHashExpandSuccess[] = "Google_PAD_hash_Expand_Success";
  static constexpr char GooglePadHashExpandFailed[] = "Google_PAD_hash_Expand_Failed";
  static constexpr char GoogleQueryAllSizeSuccess[] = "Google_PAD_AllQuerySize_Success";
  static constexpr char GoogleQueryAllSizeFailed[] = "Google_PAD_AllQuerySize_Failed";
  static constexpr char GoogleQuerySingleSizeSuccess[] = "Google_PAD_SingleQuerySize_Success";
  static constexpr char GoogleQuerySingleSizeFailed[] = "Google_PAD_SingleQuerySize_Failed";
  static constexpr char GooglePadRetrieveAssetPackFailed[] = "Google_Pad_RetrieveAssetPack_Failed";
  static constexpr char GooglePadStartSaveFileFileFailed[] = "Google_Pad_Start_SaveFileFile_Failed";
  static constexpr char GooglePadStartSaveFileSuccess[] = "Google_Pad_Start_SaveFile_Success";
  static constexpr char ODRInitSuccess[] = "ODR_Init_Success";
  static constexpr char ODRInitFailed[] = "ODR_Init_Failed";
  static constexpr char ODRTagDataSuccess[] = "ODR_TagData_Success";
  static constexpr char ODRTagDataFailed[] = "ODR_TagData_Failed";
  static constexpr char ODRCopyNewCacheDataFailed[] = "ODR_CopyNewCacheData_Failed";
};

}  // namespace com::assetdelivery
