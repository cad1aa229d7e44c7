#include "assets/download/checksum_pass.h"

#include <cstdint>
#include <filesystem>

#include "assets/download/bg_download_file_mgr.h"
#include "assets/download/fs_mgr.h"
#include "core/crypto/crc32.h"
#include "core/logging/log_help_base.h"
#include "engine/base/file.h"
#include "engine/base/log.h"
#include "engine/frame/dispatcher.h"
#include "engine/frame/time.h"

namespace Druv::Base {

bool ChecksumPass::Run(const std::vector<std::string>& names) {
  catalog_ = BundleCatalog::Get();
  remote_ = catalog_ ? catalog_->GetRemoteList() : nullptr;
  caching_ = catalog_ ? catalog_->GetCachingList() : nullptr;
  if (!remote_ || !caching_) return true;
  const uint64_t start = scenix::Time::SteadyMilliseconds();
  for (const std::string& name : names) {
    if (stop.stop_requested()) return false;
    if (saveWhileRunning) BgDownloadFileMgr::CheckSaveCacheFileTxt(caching_);
    try {
      Check(name);
    } catch (const std::exception& error) {
      LogHelpBase::Instance()->Log("ThreadCheckSum" + prefix + " FS: " + error.what());
      if (onFailure) onFailure();
    }
  }
  if (caching_->IsDirty()) catalog_->UpdateCachingFileTxt();
  Report(static_cast<int64_t>(scenix::Time::SteadyMilliseconds() - start));
  return true;
}

void ChecksumPass::Check(const std::string& name) {
  const int64_t wanted = remote_->GetCheckSum(name);
  if (wanted == 0 || wanted == caching_->GetCheckSum(name)) {
    ++breakCount_;
    return;
  }
  const std::string path = pathOf(name);
  if (path.empty() || !std::filesystem::exists(path)) return;
  if (IsIntact(path, name)) {
    Enter(name);
  } else if (!stop.stop_requested()) {
    ++delCount_;
    // A download that was writing the file may have finished it since; then it is in the list.
    FSMgr::Instance()->DeleteIfFree(path, [&] { return wanted != caching_->GetCheckSum(name); });
  }
}

bool ChecksumPass::IsIntact(const std::string& path, const std::string& name) const {
  scenix::FileReader file(path);
  if (static_cast<int64_t>(file.GetSize()) != remote_->GetSize(name)) return false;
  scenix::Bytes block(256 * 1024);
  uint32_t crc = 0;
  while (const size_t size = file.Read(block)) {
    if (stop.stop_requested()) return false;
    crc = Common::Crc32({block.data(), size}, crc);
  }
  return crc == remote_->GetCheckSum(name);
}

void ChecksumPass::Enter(const std::string& name) {
  catalog_->SaveCachingHash(name);
  ++dealCount_;
  const bool isTimeToSave = dealCount_ % BgDownloadFileMgr::CHECK_SUM_NUM == 0;
  if (saveWhileRunning && isTimeToSave && caching_->IsDirty()) catalog_->UpdateCachingFileTxt();
}

void ChecksumPass::Report(int64_t milliseconds) const {
  const std::string end = "ThreadCheckSum" + prefix + " End";
  const std::string counts =
      scenix::Format("ThreadCheckSum{0} Del:{1} deal:{2} duration:{3} breakCount:{4}", prefix,
                     delCount_, dealCount_, milliseconds, breakCount_);
  scenix::Dispatcher::Post([end, counts] {
    LogHelpBase::Instance()->Log(end);
    LogHelpBase::Instance()->PrintAll();
    scenix::Log::Info("{0}", counts);
  });
}

}  // namespace Druv::Base
