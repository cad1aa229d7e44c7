/*
 * Appends to one file with direct system calls and keeps count of its size. Open comes first, then
 * Append as often as needed; Open closes the file before it.
 */
#include "core/logging/log_file.h"

#include <cerrno>
#include <filesystem>

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include "engine/base/file.h"

namespace Druv::Base {

void LogFile::CheckValidPath(const std::string& path) {
  std::error_code ignored;  // opening the file reports what matters
  std::filesystem::create_directories(std::filesystem::path(path).parent_path(), ignored);
}

bool LogFile::Open(const std::string& path) {
  Close();
  CheckValidPath(path);
  fd_ = scenix::OpenToWrite(path, O_WRONLY | O_APPEND);
  if (fd_ < 0) return false;
  struct stat info {};
  fstat(fd_, &info);
  // A file that already has content keeps its count, so Append adds no second mark.
  size_ = info.st_size;
  // Guards the path alone; descriptor and size belong to the writing thread.
  std::lock_guard lock(pathLock_);
  path_ = path;
  return true;
}

bool LogFile::Append(std::string_view& text) {
  std::string_view mark = "\xEF\xBB\xBF";
  return (size_ > 0 || Write(mark)) && Write(text);
}

bool LogFile::Write(std::string_view& text) noexcept {
  while (!text.empty()) {
    const ssize_t written = write(fd_, text.data(), text.size());
    // A signal cut in before anything was written. A partial write also loops: 4 of 10 bytes taken
    // leaves 6.
    if (written < 0 && errno == EINTR) continue;
    if (written <= 0) return false;
    text.remove_prefix(static_cast<size_t>(written));
    size_ += written;
  }
  return true;
}

void LogFile::Close() noexcept {
  if (fd_ >= 0) close(fd_);
  fd_ = -1;
  size_ = 0;
}

std::optional<std::string> LogFile::GetPath() const {
  std::lock_guard lock(pathLock_);
  return path_;
}

}  // namespace Druv::Base
