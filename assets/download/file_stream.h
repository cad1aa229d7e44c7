#pragma once

#include <cstdint>
#include <mutex>
#include <string>

namespace Druv::Base {

// A file open for reading and writing. Any thread; once it is closed, also by another thread in the
// middle of its use, every call but Close fails and no other file is touched. Failures throw Error.
class FileStream {
 public:
  // Opens the file, or makes it and its folder.
  explicit FileStream(const std::string& path);
  ~FileStream();
  FileStream(const FileStream&) = delete;
  FileStream& operator=(const FileStream&) = delete;

  const std::string& GetName() const noexcept { return path_; }
  int64_t GetLength() const;
  void SetLength(int64_t length);
  int64_t GetChangeTime() const;  // in seconds since 1970
  void SetChangeTime(int64_t seconds);
  int Read(int64_t position, uint8_t* buffer, int size) const;  // 0 at the end
  void Write(int64_t position, const uint8_t* data, int size);
  bool CanWrite() const;
  void Close();

 private:
  int GetDescriptor() const;
  [[noreturn]] void ThrowError(const char* tried) const;

  const std::string path_;
  mutable std::mutex mutex_;  // held during every use of fd_, so that it can't change meanwhile
  int fd_;
};

}  // namespace Druv::Base
