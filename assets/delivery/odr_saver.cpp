/*
 * Copies a queue of bundles into the download cache over several frames and maps file names
 * through a shipped rename table. CopyRoutine drives CopyInFrames, whose callback sends each asset
 * through CopyAndReport to AssetBundleCopyHandle and tallies the result. The hash lists are loaded
 * into the downloader's catalog, while each asset brings the list it is to be placed by.
 * LoadODRRenameMap should end before GetRenamedFileName is asked, since names come back unchanged
 * until then.
 */
#include "assets/delivery/odr_saver.h"

#include <exception>
#include <filesystem>
#include <optional>
#include <utility>

#include "assets/bundles/track_events.h"
#include "assets/copier/file_atomic_writer.h"
#include "assets/delivery/odr_downloader.h"
#include "assets/download/bg_download_file_mgr.h"
#include "assets/versions/hash_check.h"
#include "core/crypto/crc32.h"
#include "core/logging/log_help_base.h"
#include "engine/base/file.h"
#include "engine/frame/frame_loop.h"
#include "engine/web/web_request.h"

namespace com::odr {

using global::LogHelpBase;
using scenix::Format;
using scenix::Routine;
using Saver = ODRSaveFileHelper;
using RenameMap = scenix::OrderedMap<std::string, scenix::OrderedMap<std::string, std::string>>;

namespace {

const std::string kWho = "[ODR] ODRSaveFileHelper ";

// Tag, then original name, to new name. No value means that no load has ended yet; an empty map
// means that one has failed.
std::optional<RenameMap> _odrRenameMap;

const bool kSaverEndsWithTheLoop =
    (scenix::FrameLoop::AddStep(scenix::FrameLoop::Phase::Reset, [] { _odrRenameMap.reset(); }),
     true);

// Sends one event for each failed bundle and none for copied or skipped ones. The message is built
// before the try so that the catch can add the error to it and the report below can use it either
// way.
CopyResult CopyAndReport(const ODRCopyAsset& asset) {
  std::string message = kWho + "[ODR] Move error: " + asset.abName;
  try {
    const CopyResult result = Saver::AssetBundleCopyHandle(asset);
    if (result != CopyResult::Failed) return result;
    LogHelpBase::LogError(kWho + "[ODR] Move failed: " + asset.abName);
  } catch (const std::exception& error) {
    message += Format(" err: {0}", error.what());
    LogHelpBase::LogError(message);
  }
  assetdelivery::AssetDeliveryManager::ReportTrackEvent(
      assetdelivery::DeliveryReportConst::ODRCopyNewCacheDataFailed,
      assetdelivery::DeliveryReport::FromODRReport(asset.tagName, false, asset.abName, message));
  return CopyResult::Failed;
}

}  // namespace

Routine Saver::LoadBaseHashCheck() {
  return ODRDownloaderData::Catalog().LoadBaseHashCheck();
}

Routine Saver::LoadSeasonHashCheck(std::string seasonId) {
  return ODRDownloaderData::Catalog().LoadSeasonHashCheck(std::move(seasonId));
}

// The queue is taken by value and lives in the routine's frame, so it outlasts the caller's vector
// while the copy spans frames.
Routine Saver::CopyRoutine(std::vector<ODRCopyAsset> queue) {
  // Returns before CountSavedTag, so an empty queue isn't counted as a saved tag.
  if (queue.empty()) co_return LogHelpBase::LogMessage(kWho + "ODR copy skipped: empty queue.");
  assetdelivery::CopyCounts counts(queue.size());
  size_t next = 0;
  // Captures locals by reference, which holds because this routine awaits CopyInFrames to its end.
  // That makes exactly as many calls as the queue has entries, so next stays in range.
  const std::function<void()> copyNext = [&] { counts.Add(CopyAndReport(queue[next++])); };
  co_await assetdelivery::CopyInFrames(counts._totalTaskCount, odrCopyBatchSize, CopyFrameBudgetMs,
                                       copyNext);

  LogHelpBase::LogMessage(kWho + "ODRCopy ====Copy Completed===== ");
  LogHelpBase::LogMessage(kWho + Format("ODRCopy TotalCount:{0}", counts._totalTaskCount));
  counts.LogSummary(TAG);
  LogHelpBase::LogMessage(kWho + "ODR copy batch completed.");
  // Reached whatever the results were: a queue with failed bundles counts too.
  ODRDownloaderMgr::CountSavedTag();
}

// The try spans the whole body, so a file error thrown at any step becomes Failed and the rest of
// the queue goes on.
CopyResult Saver::AssetBundleCopyHandle(const ODRCopyAsset& asset) try {
  const std::string& name = asset.abName;
  const std::string hash = asset.curHashCheck ? asset.curHashCheck->GetHash(name) : "";
  const std::filesystem::path target = Druv::Base::BgDownloadFileMgr::GetDataPathOfHash(name, hash);
  scenix::MakeRoomForFile(target);
  // The path is made from name and hash, so a file already there counts as this bundle; the source
  // isn't read.
  if (std::filesystem::exists(target)) {
    LogHelpBase::LogMessage(kWho + "AssetBundleCopyHandle ab:" + name + " Skip!");
    return CopyResult::Skipped;
  }
  scenix::Bytes content = scenix::ReadFile(asset.abPath);
  // Checked before the write so that a damaged source never reaches the cache, and before the
  // content is moved away into the writer.
  if (Druv::Common::Crc32(content) != asset.crc) {
    LogHelpBase::LogError(kWho + "AssetBundleCopyHandle CRC mismatch: " + name);
    return CopyResult::Failed;
  }
  if (Druv::Caching::FileAtomicWriter::WriteAllBytes(target, std::move(content), ".otemp"))
    return CopyResult::Success;
  LogHelpBase::LogMessage(kWho + "Copy Error! " + name);
  return CopyResult::Failed;
} catch (const std::exception& error) {
  LogHelpBase::LogMessage(kWho + "AssetBundleCopyHandle error: " + error.what());
  return CopyResult::Failed;
}

Routine Saver::LoadODRRenameMap() {
  if (_odrRenameMap) co_return;
  const auto request = assetdelivery::RequestShipped(ODRDownloaderData::GetRenameMap());
  co_await request;
  try {
    // Thrown so that a failed request and unreadable text end in the same catch.
    if (const auto error = request->GetError()) throw scenix::Error(*error);
    _odrRenameMap = Druv::Base::Analytics::ToObj<RenameMap>(request->GetText());
    LogHelpBase::LogMessage(
        Format("{0} 成功加载 ODR 重命名映射，Tag 数量: {1}", TAG, _odrRenameMap->Size()));
  } catch (const std::exception&) {
    LogHelpBase::LogError("[ODR] 解析 odr_rename_map.json 失败");
    // An empty map marks the load as done: later calls return at once, and names stay as they are
    // until the Reset step drops the map.
    _odrRenameMap.emplace();
  }
}

// An unknown tag, or a file that its tag doesn't list, gives back the original name.
std::string Saver::GetRenamedFileName(const std::string& tagName,
                                      const std::string& originalFileName) {
  const auto* names = _odrRenameMap ? _odrRenameMap->Find(tagName) : nullptr;
  const std::string* renamed = names == nullptr ? nullptr : names->Find(originalFileName);
  if (renamed == nullptr) return originalFileName;
  LogHelpBase::LogMessage("[ODR] 文件重命名: Tag=" + tagName + ", " + originalFileName + " -> " +
                          *renamed);
  return *renamed;
}

}  // namespace com::odr
