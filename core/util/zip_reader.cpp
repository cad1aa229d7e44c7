/*
 * Reads a zip archive through libzip: the constructor opens it, and entries are then named or
 * unpacked by their index. All calls share the one archive handle and ask it for the reason when
 * they fail. Failures end in Fail, which adds the archive's path and throws.
 */
#include "core/util/zip_reader.h"

#include <array>
#include <fstream>

#include <zip.h>

#include "engine/base/error.h"

namespace Druv::Common {

ZipReader::ZipReader(const std::string& path) : path_(path), archive_(nullptr, &zip_discard) {
  int code = 0;
  archive_.reset(zip_open(path.c_str(), ZIP_RDONLY, &code));
  if (archive_) return;
  // A failed zip_open leaves no archive to ask, so the text comes from the code alone. It is
  // copied before zip_error_fini releases it.
  zip_error_t error;
  zip_error_init_with_code(&error, code);
  const std::string reason = zip_error_strerror(&error);
  zip_error_fini(&error);
  Fail(reason);
}

size_t ZipReader::GetCount() const {
  return static_cast<size_t>(zip_get_num_entries(archive_.get(), 0));
}

std::string ZipReader::GetName(size_t entry) const {
  const char* name = zip_get_name(archive_.get(), entry, 0);
  if (name == nullptr) Fail(zip_strerror(archive_.get()));
  return name;
}

void ZipReader::Extract(size_t entry, const std::filesystem::path& file) const {
  const std::unique_ptr<zip_file_t, int (*)(zip_file_t*)> source(
      zip_fopen_index(archive_.get(), entry, 0), &zip_fclose);
  if (!source) Fail(zip_strerror(archive_.get()));
  std::ofstream target(file, std::ios::binary | std::ios::trunc);
  std::array<char, 64 * 1024> buffer;
  while (target) {
    const zip_int64_t size = zip_fread(source.get(), buffer.data(), buffer.size());
    if (size < 0) Fail(zip_file_strerror(source.get()));
    if (size == 0) break;
    target.write(buffer.data(), size);
  }
  // Closing flushes what is still buffered, so the test after it catches a late failure as well as
  // one that ended the loop.
  target.close();
  if (!target) Fail("can't write " + file.string());
}

void ZipReader::Fail(const std::string& reason) const {
  throw scenix::Error("can't unpack " + path_ + ": " + reason);
}

}  // namespace Druv::Common
