#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>

struct zip;
struct zip_file;

namespace Druv::Script {

// The code page of entry names that aren't marked as UTF-8; at start that of UTF-8 too. Any thread.
// Throws Error for one that the system doesn't know.
constexpr int32_t kUtf8CodePage = 65001;
void SetZipCodePage(int32_t codePage);

// A zip file, read entry by entry. One thread at a time. Failures throw Error with the file's path.
class ZipInputStream {
 public:
  // A file that is no archive fails at the first entry.
  explicit ZipInputStream(std::string path, std::string password = {});
  ~ZipInputStream();
  ZipInputStream(const ZipInputStream&) = delete;
  ZipInputStream& operator=(const ZipInputStream&) = delete;

  // The name of the next entry, which a folder's ends in "/"; none after the last. It
  // comes from outside: see JoinInside.
  std::optional<std::string> GetNextEntry();
  // Makes or overwrites the file, whose folder must be there. The entry's check sum is tested.
  void ExtractTo(const std::string& file);
  void Close() noexcept;

 private:
  void CloseEntry() noexcept;
  [[noreturn]] void Fail(const char* reason) const;

  const std::string path_;
  const std::string password_;
  zip* archive_ = nullptr;
  int openError_ = 0;
  int64_t index_ = -1;
  zip_file* entry_ = nullptr;
};

// A new zip file, in the place of what was there. One thread at a time. Failures throw Error.
class ZipOutputStream {
 public:
  // `level`: 0, stored, to 9. With a password the entries get the format's traditional encryption.
  ZipOutputStream(std::string path, int32_t level, std::string password);
  ~ZipOutputStream();  // without Close the file stays empty
  ZipOutputStream(const ZipOutputStream&) = delete;
  ZipOutputStream& operator=(const ZipOutputStream&) = delete;

  // The entry has the file's time. The file is read at Close.
  enum class Name { Utf8, InCodePage };
  void AddFile(const std::string& file, const std::string& name, Name encoding);
  void Close();

 private:
  [[noreturn]] void Fail() const;

  const std::string path_;
  const int32_t level_;
  const std::string password_;
  zip* archive_ = nullptr;
};

}  // namespace Druv::Script
