#include "core/logging/log_prune.h"

#include <algorithm>
#include <cstdint>
#include <filesystem>
#include <string>
#include <vector>

#include <sys/stat.h>

#include "core/logging/thread_log_operator.h"

namespace Druv::Base {

namespace {

namespace fs = std::filesystem;

struct Candidate {
  int64_t lastUse;
  std::string path;
};

// Many devices don't keep access times up to date, so writing counts as use.
int64_t LastUse(const std::string& path) {
  struct stat info {};
  if (stat(path.c_str(), &info) != 0) return 0;
  const auto nanoseconds = [](const timespec& time) {
    return int64_t{time.tv_sec} * 1'000'000'000 + time.tv_nsec;
  };
  return std::max(nanoseconds(info.st_atim), nanoseconds(info.st_mtim));
}

std::vector<Candidate> ListFiles(const std::string& folder) {
  std::vector<Candidate> files;
  std::error_code error;  // a missing folder has no files
  for (fs::recursive_directory_iterator at(folder, error), end; !error && at != end;
       at.increment(error)) {
    if (!at->is_directory(error)) files.push_back({0, at->path().string()});
  }
  return files;
}

}  // namespace

bool PruneLogFiles(const std::optional<std::string>& written) {
  std::vector<Candidate> files = ListFiles(LogDebug::Instance()->GetLogFileRootPath());
  const size_t most = LogDebug::MAX_FILE_COUNT;
  if (files.size() < most) return false;
  const size_t surplus = files.size() - most + LogDebug::DELETE_FILE_COUNT;

  std::erase_if(files, [&](const Candidate& file) {
    std::error_code ignored;
    return written && fs::equivalent(file.path, *written, ignored);
  });
  for (Candidate& file : files) file.lastUse = LastUse(file.path);
  std::ranges::stable_sort(files, {}, &Candidate::lastUse);
  files.resize(std::min(files.size(), surplus));
  for (const Candidate& file : files) {
    std::error_code error;
    if (!fs::remove(file.path, error) && error) {
      scenix::Log::Warning("can't delete old log file {0}: {1}", file.path, error.message());
    }
  }
  return true;
}

void ThreadLogOperator::DeleteOldLogFiles() {
  scenix::Log::Warning("DeleteOldLogFiles start");
  if (PruneLogFiles(GetCurrentLogFilePath())) scenix::Log::Warning("DeleteOldLogFiles end");
}

}  // namespace Druv::Base
