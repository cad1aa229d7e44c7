/*
 * Declares two classes of static members: one gives paths and the pack tables, the other holds the
 * start and run state. Tables, versions and file lists live in the one catalog behind Catalog(),
 * which the saver loads its hash lists into as well. InitODRDownloaderHandle has to answer true
 * before the pack queries return anything useful.
 */
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "assets/delivery/pack_catalog.h"

// On-demand resources, the other store's packs, which it calls tags. This build makes no call of
// that store. Main thread.
namespace com::odr {

class ODRDownloaderData {
 public:
  static assetdelivery::PackCatalog& Catalog();
  // A reference to the live table: InitODRTagData empties and refills it, so pointers into it must
  // not be kept across a co_await.
  static const assetdelivery::PackTable& ODRTagResDic() { return Catalog().packs; }

  static std::string GetFilesODRJsonPath();
  static std::string GetFilesODRJsonUrl() { return GetFilesODRJsonPath(); }
  static std::string GetRenameMap();
  static std::string GetFilePath(const std::string& fileName);  // at the package's root

  static scenix::Routine InitODRTagData();
  // Returned by value, so the result stays usable when the catalog is reloaded.
  static assetdelivery::PackTable GetBaseResDic();
  static assetdelivery::PackTable GetSeasonResDic(const std::string& seasonID);
  static scenix::Routine GetSeasonPackVersion(std::string seasonId,
                                              assetdelivery::VersionCallback onComplete);
};

class ODRDownloaderMgr {
 public:
  static void InitODRDownLoader(const assetdelivery::InitCallback& initResult);  // fails at once
  static scenix::Routine InitODRDownloaderHandle(assetdelivery::InitCallback initResult);

  // The first call's callback is kept; nothing is downloaded.
  static void TryDownloadAllODRRes(const assetdelivery::RunCallback& downloadCallback);
  static void TryDownloadSeasonRes(const std::string& seasonId,
                                   const assetdelivery::RunCallback& downloadCallback);
  static void TryDownloadSingleOdrRes(const std::string& /*tagName*/) {}
  static void TagProgressCallBack(const std::string& /*tagName*/, float /*progress*/) {}
  static void ExecutionDownloadCallback(bool isSuccess, int32_t version);

  static int32_t TotalTagCount() { return _totalTagCount; }
  static int32_t CompletedTagCount() { return _completedTagCount; }
  static void SetCompletedTagCount(int32_t count) { _completedTagCount = count; }
  static void CountSavedTag();

  // Set when the loaded tag table has at least one entry; InitODRDownLoader and the Reset step
  // clear it.
  static inline bool IsInit = false;
  static inline assetdelivery::InitCallback InitResult;
  // Once set, further TryDownload calls leave DownloadCallback alone.
  static inline bool isStartDownloader = false;
  static inline assetdelivery::RunCallback DownloadCallback;
  static inline std::vector<std::string> downloadedTags;

 private:
  static inline int32_t _totalTagCount = 0;
  static inline int32_t _completedTagCount = 0;
};

}  // namespace com::odr
