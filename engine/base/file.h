#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "engine/base/bytes.h"

namespace scenix {

// Whole-file reading and writing. Any thread. Failures throw Error with the path and the system's
// reason, but for the Try forms, which answer nothing and log nothing.

Bytes ReadFile(const std::filesystem::path& path);
std::optional<Bytes> TryReadFile(const std::filesystem::path& path);
std::optional<std::string> TryReadText(const std::filesystem::path& path);

// A file that is read piece by piece. One thread at a time. Every call throws Error with the path
// and the system's reason when it fails.
class FileReader {
 public:
  explicit FileReader(const std::filesystem::path& path);
  ~FileReader();
  FileReader(const FileReader&) = delete;
  FileReader& operator=(const FileReader&) = delete;

  uint64_t GetSize() const;
  void Seek(uint64_t offset) noexcept { offset_ = static_cast<int64_t>(offset); }
  // Fills `buffer` with what comes next and gives the number of bytes; fewer only at the file's
  // end.
  size_t Read(std::span<uint8_t> buffer);

 private:
  std::filesystem::path path_;
  int fd_;
  int64_t offset_ = 0;  // where the next read begins
};

// Replaces the whole file, making its folder when missing. Readers and a crash at any moment see
// the old content or the new one, never a part: it is written beside the target, flushed and
// renamed.
void WriteFileAtomic(const std::filesystem::path& path, std::span<const uint8_t> content);
void WriteFileAtomic(const std::filesystem::path& path, std::string_view content);

// Opens a file to write, made with its folder when missing; `flags` are those of open(). Negative
// with errno set when that fails.
int OpenToWrite(const std::filesystem::path& path, int flags);

// What lies in the way of a file of the caller's own ends: a folder there, or a file above it.
void MakeRoomForFile(const std::filesystem::path& path);

// `root`/`name` for a name that came from outside. Throws Error when the name is empty or absolute,
// has a ".." step or a zero byte: what it names would not lie inside root.
std::filesystem::path JoinInside(const std::filesystem::path& root, std::string_view name);
// What is wrong with such a name; empty: nothing.
std::string_view WhyOutside(std::string_view name) noexcept;

}  // namespace scenix
