#pragma once

#include <cstdint>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>

namespace Druv::Base {

// The file that captured lines are appended to. One thread writes; any may ask for the path.
class LogFile {
 public:
  LogFile() = default;
  ~LogFile() { Close(); }
  LogFile(const LogFile&) = delete;
  LogFile& operator=(const LogFile&) = delete;

  // Bytes in the file, 0 while none is open.
  int64_t GetSize() const noexcept { return size_; }

  // Opens `path` for appending and makes its folder when missing. False when that fails.
  bool Open(const std::string& path);

  // Appends `text`, to an empty file behind the UTF-8 mark, and takes what was written off its
  // front. False when something is left because the disk is full, say; the call can be tried again
  // later.
  bool Append(std::string_view& text);

  void Close() noexcept;
  bool IsOpen() const noexcept { return fd_ >= 0; }

  // Of the file that is open, or was last.
  std::optional<std::string> GetPath() const;

  static void CheckValidPath(const std::string& path);  // makes its folder

 private:
  bool Write(std::string_view& text) noexcept;

  int fd_ = -1;
  int64_t size_ = 0;
  mutable std::mutex pathLock_;
  std::optional<std::string> path_;
};

}  // namespace Druv::Base
