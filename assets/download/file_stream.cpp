#include "assets/download/file_stream.h"

#include <cerrno>
#include <cstring>

#include <fcntl.h>
#include <fmt/core.h>
#include <sys/stat.h>
#include <unistd.h>

#include "engine/base/error.h"
#include "engine/base/file.h"
#include "engine/object/register.h"

namespace Druv::Base {

FileStream::FileStream(const std::string& path)
    : path_(path), fd_(scenix::OpenToWrite(path, O_RDWR)) {
  if (fd_ < 0) ThrowError("open");
}

FileStream::~FileStream() {
  if (fd_ >= 0) close(fd_);
}

int64_t FileStream::GetLength() const {
  std::lock_guard lock(mutex_);
  struct stat info {};
  if (fstat(GetDescriptor(), &info) != 0) ThrowError("measure");
  return info.st_size;
}

void FileStream::SetLength(int64_t length) {
  std::lock_guard lock(mutex_);
  if (ftruncate(GetDescriptor(), length) != 0) ThrowError("cut");
}

int64_t FileStream::GetChangeTime() const {
  std::lock_guard lock(mutex_);
  struct stat info {};
  if (fstat(GetDescriptor(), &info) != 0) ThrowError("measure");
  return info.st_mtime;
}

void FileStream::SetChangeTime(int64_t seconds) {
  std::lock_guard lock(mutex_);
  const timespec times[] = {{0, UTIME_OMIT}, {seconds, 0}};
  if (futimens(GetDescriptor(), times) != 0) ThrowError("date");
}

int FileStream::Read(int64_t position, uint8_t* buffer, int size) const {
  std::lock_guard lock(mutex_);
  for (;;) {
    const ssize_t got = pread(GetDescriptor(), buffer, static_cast<size_t>(size), position);
    if (got >= 0) return static_cast<int>(got);
    if (errno != EINTR) ThrowError("read");
  }
}

void FileStream::Write(int64_t position, const uint8_t* data, int size) {
  std::lock_guard lock(mutex_);
  while (size > 0) {
    const ssize_t done = pwrite(GetDescriptor(), data, static_cast<size_t>(size), position);
    if (done < 0 && errno == EINTR) continue;
    if (done < 0) ThrowError("write");
    position += done;
    data += done;
    size -= static_cast<int>(done);
  }
}

bool FileStream::CanWrite() const {
  std::lock_guard lock(mutex_);
  return fd_ >= 0;
}

void FileStream::Close() {
  std::lock_guard lock(mutex_);
  if (fd_ >= 0) close(fd_);
  fd_ = -1;
}

int FileStream::GetDescriptor() const {
  if (fd_ < 0) throw scenix::Error(fmt::format("{} is closed", path_));
  return fd_;
}

void FileStream::ThrowError(const char* tried) const {
  throw scenix::Error(fmt::format("can't {} {}: {}", tried, path_, std::strerror(errno)));
}

namespace {

const auto kStream = scenix::Register<FileStream>()
                         .Property<&FileStream::GetName>("Name")
                         .Property<&FileStream::GetLength, &FileStream::SetLength>("Length")
                         .Method<&FileStream::Close>();

}  // namespace

}  // namespace Druv::Base
