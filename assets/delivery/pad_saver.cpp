/*
 * Takes the bundles of an arrived pack out of the store's storage and writes them into the
 * download cache. TrySavePADRes loads the hash lists, picks the one for the pack, waits for the
 * pack's request and turns each bundle into a PADCopyAsset. CopyRoutine then hands these to
 * AssetBundleCopyHandle a few per frame, counts the results and strikes the pack off the stored
 * list. The request must be in PlayAssetPackRequestDic before the save starts, or the pack's
 * bundles are skipped.
 */
#include "assets/delivery/pad_saver.h"

#include <exception>
#include <filesystem>
#include <optional>
#include <utility>

#include "assets/copier/file_atomic_writer.h"
#include "assets/delivery/pad_downloader.h"
#include "assets/delivery/pad_tables.h"
#include "assets/download/bg_download_file_mgr.h"
#include "assets/versions/hash_check.h"
#include "core/crypto/crc32.h"
#include "core/logging/log_help_base.h"
#include "engine/base/file.h"
#include "engine/base/log.h"
#include "engine/object/enum_name.h"

namespace com::googlepad {

using assetdelivery::AssetDeliveryManager;
using assetdelivery::DeliveryReport;
using assetdelivery::FileList;
using scenix::Format;
using scenix::Routine;
using Data = GooglePADDownloaderData;
using Events = assetdelivery::DeliveryReportConst;
using Saver = GooglePADSaveFileHelper;

namespace {

constexpr char kFolderInPack[] = "DeliveryResourcesde/";

void Say(const std::string& text) {
  global::LogHelpBase::LogMessage(Format("{0} {1}", Saver::TAG, text));
}

CopyResult Fail(const std::string& text) {
  global::LogHelpBase::LogError(Format("{0} {1}", Saver::TAG, text));
  return CopyResult::Failed;
}

void ReportFailure(const std::string& pack, const std::string& bundle, const std::string& message) {
  AssetDeliveryManager::ReportTrackEvent(
      Events::GooglePadStartSaveFileFileFailed,
      DeliveryReport::FromGoogleReport(pack, false, bundle, message));
}

// Gives nothing when the pack isn't available or has no path for the bundle; the bundle is then
// logged and left out of the copy queue.
std::optional<PADCopyAsset> Locate(const scenix::PackRequest& request, const std::string& pack,
                                   const std::string& bundle, const FileList& list, bool isSeason) {
  if (request.GetStatus() != scenix::PackStatus::Available) {
    Fail(Format("Pack unavailable - pack: {0}, status: {1}, error: {2}", pack,
                scenix::EnumName(request.GetStatus()), request.GetError()));
    return std::nullopt;
  }
  const std::string path =
      request.GetLocation(kFolderInPack + (isSeason ? pack + '/' : "") + bundle).value_or("");
  if (path.empty()) {
    Fail("Asset location is null - AB: " + bundle + ", pack: " + pack);
    return std::nullopt;
  }
  // Without a list the checksum is 0, but it isn't compared: AssetBundleCopyHandle refuses an
  // asset whose list is null before it reads the file.
  return PADCopyAsset{pack, bundle, path, list ? list->GetCheckSum(bundle) : 0, list, isSeason};
}

// The copy handle turns its own exceptions into Failed, so a bad bundle normally comes back as a
// result, and the event naming pack and bundle is sent here.
CopyResult CopyAndReport(const PADCopyAsset& asset, const std::string& pack) {
  try {
    const CopyResult result = Saver::AssetBundleCopyHandle(asset);
    if (result == CopyResult::Failed)
      ReportFailure(pack, asset.abName, "Copy failed - AB: " + asset.abName);
    return result;
  } catch (const std::exception& error) {
    const std::string text = "Copy exception - AB: " + asset.abName + ", error: " + error.what();
    Fail(text + '\n' + scenix::CallStack());
    ReportFailure(pack, asset.abName, text);
    return CopyResult::Failed;
  }
}

}  // namespace

Routine Saver::TrySavePADRes(std::string assetPackName) {
  // The parameter is taken by value, so the routine holds its own copy and this reference stays
  // valid across the waits.
  const std::string& pack = assetPackName;
  assetdelivery::PackCatalog& catalog = Data::Catalog();
  const bool isSeason = assetdelivery::NamesASeason(pack);
  if (isSeason) {
    co_await LoadSeasonHashCheck(pack);
    // Ending here leaves the pack in the stored list, since the removal happens in CopyRoutine.
    if (catalog.seasonHashCheckDic.empty()) {
      Fail("seasonHashCheck");
      co_return;
    }
  }
  if (catalog.baseHashCheck == nullptr) co_await LoadBaseHashCheck();
  if (!catalog.packs.Contains(pack)) {
    Fail("AssetPack not found: " + pack);
    co_return ReportFailure(pack, "", "AssetPack not found: " + pack);
  }

  // A season pack starts without a list and takes the one stored under its own name. If there is
  // none, the list stays null and the bundles that are queued end as failed copies.
  FileList list = isSeason ? nullptr : catalog.baseHashCheck;
  if (catalog.seasonHashCheckDic.contains(pack)) list = catalog.seasonHashCheckDic.at(pack);
  // A copy, because the table can be replaced or emptied while the loop waits for the request.
  const std::vector<std::string> bundles = catalog.packs[pack];
  std::vector<PADCopyAsset> queue;
  for (const std::string& bundle : bundles) {
    if (!Data::PlayAssetPackRequestDic().contains(pack)) {
      Say("PlayAssetPackRequest is null, skip pack: " + pack);
      continue;
    }
    const auto request = Data::PlayAssetPackRequestDic().at(pack);
    if (!request->IsDone()) co_await request;  // all of a pack's bundles have the same one
    if (auto asset = Locate(*request, pack, bundle, list, isSeason))
      queue.push_back(std::move(*asset));
  }
  co_await CopyRoutine(queue, PadCopyBatchSize, pack);
}

Routine Saver::LoadBaseHashCheck() {
  return Data::Catalog().LoadBaseHashCheck();
}

Routine Saver::LoadSeasonHashCheck(std::string seasonId) {
  return Data::Catalog().LoadSeasonHashCheck(std::move(seasonId));
}

Routine Saver::CopyRoutine(std::vector<PADCopyAsset> queue, int32_t batchSize,
                           std::string assetPackName) {
  const std::string& pack = assetPackName;
  if (queue.empty()) co_return Say("Copy queue is empty, skip processing");
  assetdelivery::CopyCounts counts(queue.size());
  Say("========== Start PAD Copy ==========");
  Say(Format("Pack: {0}, Total: {1}", pack, queue.size()));

  size_t next = 0;
  // Each call takes one asset and moves on, so it may be called at most as often as the queue is
  // long. The references are to locals of this routine, which live until the wait below ends.
  const std::function<void()> copyNext = [&] { counts.Add(CopyAndReport(queue[next++], pack)); };
  co_await assetdelivery::CopyInFrames(counts._totalTaskCount, batchSize, CopyFrameBudgetMs,
                                       copyNext);

  // After the copying, so that a restart midway leaves the pack in the stored list.
  GooglePADDownLoaderMgr::RemovePackDownloadingRecord(pack);
  Say("========== PAD Copy Completed ==========");
  Say("Pack: " + pack);
  counts.LogSummary(TAG);
  Say("=======================================");
  const std::string summary =
      Format("Pack: {0}, Total: {1}, Success: {2}, Skipped: {3}, Failed: {4}, Rate: {5:F2}%", pack,
             counts._totalTaskCount, counts._successCount, counts._skippedCount,
             counts._failedCount, counts.GetRate());
  AssetDeliveryManager::ReportTrackEvent(
      Events::GooglePadStartSaveFileSuccess,
      DeliveryReport::FromGoogleReport(pack, false, Format("{0:F2}s", counts.GetSeconds()),
                                       summary));
}

// The list and the hash come first, as the target path is made from name and hash; then the file
// there, and last the content. The try around the whole body makes an exception while reading or
// writing a Failed result.
CopyResult Saver::AssetBundleCopyHandle(const PADCopyAsset& asset) try {
  const std::string& name = asset.abName;
  if (asset.curHashCheck == nullptr) return Fail("remote is null");
  if (!asset.curHashCheck->Get(name))
    return Fail("Missing hash data - AB: " + name + ", pack: " + asset.assetPackName);
  const std::string hash = asset.curHashCheck->GetHash(name);
  if (hash.empty())
    return Fail("Empty hash value - AB: " + name + ", pack: " + asset.assetPackName);

  const std::string target = Druv::Base::BgDownloadFileMgr::GetDataPathOfHash(name, hash);
  if (std::filesystem::exists(target)) {
    Say(Format("Skip - Pack:{0} AB: {1}, CRC: {2}, Hash:{3}", asset.assetPackName, name, asset.crc,
               hash));
    return CopyResult::Skipped;
  }
  scenix::Bytes content = scenix::ReadFile(asset.abPath);
  // The expected value is 64 bits wide and the computed one is widened for the comparison, so a
  // checksum such as 4000000000 stays positive on both sides.
  if (const uint32_t crc = Druv::Common::Crc32(content); crc != asset.crc) {
    return Fail(Format("CRC mismatch - AB: {0}, expected: {1}, actual: {2}", name, asset.crc, crc));
  }
  scenix::MakeRoomForFile(target);
  // The content isn't needed any more and is moved. A false from the writer isn't logged here;
  // CopyAndReport sends the event for it.
  return Druv::Caching::FileAtomicWriter::WriteAllBytes(target, std::move(content), ".ptmp")
             ? CopyResult::Success
             : CopyResult::Failed;
} catch (const std::exception& error) {
  return Fail("Copy handle exception - AB: " + asset.abName + ", error: " + error.what() + '\n' +
              scenix::CallStack());
}

}  // namespace com::googlepad
