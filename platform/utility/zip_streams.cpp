/*
 * Reads and writes zip archives through libzip. The reader goes through the entries in order:
 * GetNextEntry opens one and names it, ExtractTo writes the open one to disk, and the next step
 * closes it. The writer only notes files in AddFile; Close reads them and writes the archive, and
 * without it the destructor throws the notes away. Names that aren't UTF-8 pass through one
 * process-wide code page, looked up anew at each use. In both classes a null `archive_` means that
 * there is nothing open.
 */
#include "platform/utility/zip_streams.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <cerrno>
#include <cstring>
#include <fstream>
#include <utility>

#include <zip.h>

#include "core/util/code_page.h"
#include "engine/base/file.h"
#include "engine/object/register.h"

namespace Druv::Script {

using scenix::Error;
using scenix::Format;

namespace {

constexpr int32_t kHighestLevel = 9;
constexpr size_t kCopyBufferSize = 2048;

std::atomic<int32_t> defaultCodePage = kUtf8CodePage;

Druv::Common::CodePage NumberedCodePage(int32_t number) try {
  // 65001 has a name of its own. Others are built from the number, so 437 asks for "CP437".
  return Druv::Common::CodePage(number == kUtf8CodePage ? "UTF-8" : Format("CP{0}", number));
} catch (const Error&) {
  throw Error(Format("there is no code page {0}", number));
}

std::string ZipErrorText(int code) {
  zip_error_t error;
  zip_error_init_with_code(&error, code);
  // The text belongs to `error`, so it is copied before zip_error_fini frees it.
  std::string text = zip_error_strerror(&error);
  zip_error_fini(&error);
  return text;
}

}  // namespace

void SetZipCodePage(int32_t codePage) {
  // Built only for its check: an unknown number throws here, before the old default is replaced.
  NumberedCodePage(codePage);
  defaultCodePage = codePage;
}

ZipInputStream::ZipInputStream(std::string path, std::string password)
    : path_(std::move(path)), password_(std::move(password)) {
  archive_ = zip_open(path_.c_str(), ZIP_RDONLY, &openError_);
  // Only a file that is missing or can't be opened fails here. Any other error stays in
  // `openError_` for GetNextEntry to report.
  if (archive_ == nullptr && (openError_ == ZIP_ER_NOENT || openError_ == ZIP_ER_OPEN)) {
    Fail(ZipErrorText(openError_).c_str());
  }
}

ZipInputStream::~ZipInputStream() {
  Close();
}

std::optional<std::string> ZipInputStream::GetNextEntry() {
  if (archive_ == nullptr) Fail(ZipErrorText(openError_).c_str());
  CloseEntry();
  // `index_` starts at -1 and stays on the last entry at the end, so further calls return nothing
  // again. With 2 entries the calls open 0 and 1, and the third finds 2 >= 2.
  if (index_ + 1 >= zip_get_num_entries(archive_, 0)) return std::nullopt;
  const auto index = static_cast<zip_uint64_t>(++index_);

  const char* raw = zip_get_name(archive_, index, ZIP_FL_ENC_RAW);
  const char* strict = zip_get_name(archive_, index, ZIP_FL_ENC_STRICT);
  if (raw == nullptr || strict == nullptr) Fail(zip_strerror(archive_));
  entry_ = zip_fopen_index_encrypted(archive_, index, 0,
                                     password_.empty() ? nullptr : password_.c_str());
  if (entry_ == nullptr) Fail(zip_strerror(archive_));

  // The library leaves a name as it is only when it is ASCII or marked as UTF-8.
  if (std::strcmp(raw, strict) == 0) return raw;
  return NumberedCodePage(defaultCodePage).Decode(raw, "?");
}

void ZipInputStream::ExtractTo(const std::string& file) {
  if (entry_ == nullptr) Fail("no entry is open");
  std::ofstream target(file, std::ios::binary);
  std::array<char, kCopyBufferSize> buffer;
  // A target that couldn't be opened or written ends the loop and is reported by the flush below.
  // An entry of 5000 bytes takes reads of 2048, 2048 and 904, then a 0 for its end.
  while (target) {
    const zip_int64_t count = zip_fread(entry_, buffer.data(), buffer.size());
    if (count < 0) Fail(zip_file_strerror(entry_));
    if (count == 0) break;
    target.write(buffer.data(), count);
  }
  if (!target.flush()) throw Error(Format("can't write {0}: {1}", file, std::strerror(errno)));
}

void ZipInputStream::CloseEntry() noexcept {
  if (entry_ != nullptr) zip_fclose(std::exchange(entry_, nullptr));
}

void ZipInputStream::Close() noexcept {
  CloseEntry();
  if (archive_ == nullptr) return;
  zip_discard(std::exchange(archive_, nullptr));
  // GetNextEntry after Close then reports a closed archive, not the result of the open.
  openError_ = ZIP_ER_ZIPCLOSED;
}

void ZipInputStream::Fail(const char* reason) const {
  throw Error(Format("can't read the archive {0}: {1}", path_, reason));
}

ZipOutputStream::ZipOutputStream(std::string path, int32_t level, std::string password)
    : path_(std::move(path)),
      level_(std::clamp(level, 0, kHighestLevel)),
      password_(std::move(password)) {
  // The library would only find out at the end.
  if (!std::ofstream(path_))
    throw Error(Format("can't make the archive {0}: {1}", path_, std::strerror(errno)));
  int code = 0;
  archive_ = zip_open(path_.c_str(), ZIP_CREATE | ZIP_TRUNCATE, &code);
  if (archive_ == nullptr)
    throw Error(Format("can't make the archive {0}: {1}", path_, ZipErrorText(code)));
}

ZipOutputStream::~ZipOutputStream() {
  if (archive_ != nullptr) zip_discard(archive_);
}

void ZipOutputStream::AddFile(const std::string& file, const std::string& name, Name encoding) {
  if (archive_ == nullptr) Fail();
  const bool isUtf8 = encoding == Name::Utf8;
  const std::string stored = isUtf8 ? name : NumberedCodePage(defaultCodePage).Encode(name);

  zip_source_t* source = zip_source_file(archive_, file.c_str(), 0, 0);
  if (source == nullptr) Fail();
  const zip_int64_t added =
      zip_file_add(archive_, stored.c_str(), source,
                   ZIP_FL_OVERWRITE | (isUtf8 ? ZIP_FL_ENC_UTF_8 : ZIP_FL_ENC_GUESS));
  if (added < 0) {
    // The archive owns the source only once the entry was added; until then it must be freed here.
    zip_source_free(source);
    Fail();
  }
  const auto index = static_cast<zip_uint64_t>(added);
  // Deflate takes level 0 as the library's default, not as no compression, so 0 has to choose the
  // stored method.
  const zip_int32_t method = level_ == 0 ? ZIP_CM_STORE : ZIP_CM_DEFLATE;
  if (zip_set_file_compression(archive_, index, method, static_cast<zip_uint32_t>(level_)) != 0)
    Fail();
  if (password_.empty()) return;
  if (zip_file_set_encryption(archive_, index, ZIP_EM_TRAD_PKWARE, password_.c_str()) != 0) Fail();
}

void ZipOutputStream::Close() {
  if (archive_ == nullptr) return;
  // Asked first, since a successful zip_close frees the archive.
  const bool isEmpty = zip_get_num_entries(archive_, 0) == 0;
  // When this fails the archive is still allocated, and `archive_` stays set so that the
  // destructor discards it.
  if (zip_close(archive_) != 0) Fail();
  archive_ = nullptr;
  if (!isEmpty) return;
  // The library deletes an archive without entries. It is the end record alone.
  constexpr uint8_t kEndRecord[22] = {'P', 'K', 5, 6};
  scenix::WriteFileAtomic(path_, kEndRecord);
}

void ZipOutputStream::Fail() const {
  throw Error(Format("can't write the archive {0}: {1}", path_,
                     archive_ == nullptr ? "it is closed" : zip_strerror(archive_)));
}

namespace {

const auto kInput = scenix::Register<ZipInputStream>()
                        .Constructor<std::string>()
                        .Constructor<std::string, std::string>()
                        .Method<&ZipInputStream::Close>();

const auto kOutput = scenix::Register<ZipOutputStream>()
                         .Constructor<std::string, int32_t, std::string>()
                         .Method<&ZipOutputStream::Close>();

}  // namespace

}  // namespace Druv::Script
