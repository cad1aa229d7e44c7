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

using global::LogHelpBase;

bool ChecksumPass::Run(const std::vector<std::string>& names) {
  catalog_ = BundleCatalog::Get();
  caching_ = catalog_ ? catalog_->GetCachingList() : nullptr;
  if (!caching_ || !catalog_->GetRemoteList()) return true;
  const uint64_t start = scenix::Time::SteadyMilliseconds();
  for (const std::string& name : names) {
    if (stop.stop_requested()) return false;
    if (saveWhileRunning) BgDownloadFileMgr::CheckSaveCacheFileTxt(caching_);
    try {
      Check(name);
    } catch (const std::exception& error) {
      Fail(" FS: ", error);
    }
  }
  if (stop.stop_requested()) return false;
  if (caching_->IsDirty()) catalog_->UpdateCachingFileTxt();
  Report(static_cast<int64_t>(scenix::Time::SteadyMilliseconds() - start));
  return true;
}

void ChecksumPass::Fail(const char* step, const std::exception& error) const {
  LogHelpBase::Instance()->Log("ThreadCheckSum" + prefix + step + error.what());
  if (onFailure) onFailure();
}

ChecksumPass::Wanted ChecksumPass::GetWanted(const std::string& name) const {
  const auto remote = catalog_->GetRemoteList();
  return remote ? Wanted{remote->GetSize(name), remote->GetCheckSum(name)} : Wanted();
}

void ChecksumPass::Check(const std::string& name) {
  const Wanted wanted = GetWanted(name);
  if (wanted.checkSum == 0 || wanted.checkSum == caching_->GetCheckSum(name)) {
    ++breakCount_;
    return;
  }
  const std::string path = pathOf(name);
  std::error_code fault;
  const bool isThere = !path.empty() && std::filesystem::exists(path, fault);
  if (fault) {
    scenix::Log::Warning("can't look for {0}: {1}", path, fault.message());
    if (onFailure) onFailure();
  }
  if (!isThere) return;
  if (IsIntact(path, wanted)) {
    Enter(name, wanted.checkSum);
  } else if (!stop.stop_requested()) {
    ++delCount_;
    Delete(path, name, wanted);
  }
}

bool ChecksumPass::IsIntact(const std::string& path, const Wanted& wanted) const {
  scenix::FileReader file(path);
  if (static_cast<int64_t>(file.GetSize()) != wanted.size) return false;
  scenix::Bytes block(256 * 1024);
  uint32_t crc = 0;
  while (const size_t size = file.Read(block)) {
    if (stop.stop_requested()) return false;
    crc = Common::Crc32({block.data(), size}, crc);
  }
  return crc == wanted.checkSum;
}

void ChecksumPass::Enter(const std::string& name, int64_t checkSum) {
  catalog_->SaveCachingHash(name, checkSum);
  ++dealCount_;
  const bool isTimeToSave = dealCount_ % BgDownloadFileMgr::CHECK_SUM_NUM == 0;
  if (saveWhileRunning && isTimeToSave && caching_->IsDirty()) catalog_->UpdateCachingFileTxt();
}

// A download that was writing the file may have finished it since; then it is in the list.
void ChecksumPass::Delete(const std::string& path, const std::string& name, const Wanted& wanted) {
  try {
    FSMgr::Instance()->DeleteIfFree(path, [&] {
      return GetWanted(name) == wanted && wanted.checkSum != caching_->GetCheckSum(name);
    });
  } catch (const std::exception& error) {
    Fail(" bDiff:", error);
  }
}

void ChecksumPass::Report(int64_t milliseconds) const {
  const std::string end = "ThreadCheckSum" + prefix + " End";
  const std::string counts =
      scenix::Format("ThreadCheckSum{0} Del:{1} deal:{2} duration:{3} breakCount:{4}", prefix,
                     delCount_, dealCount_, milliseconds, breakCount_);
  scenix::Dispatcher::Post([end, counts, stop = stop] {
    if (stop.stop_requested()) return;  // the start that it belongs to is over
    LogHelpBase::Instance()->Log(end);
    LogHelpBase::Instance()->PrintAll();
    scenix::Log::Info("{0}", counts);
  });
}

}  // namespace Druv::Base
