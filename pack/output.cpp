#include "pack/output.h"

#include <cerrno>
#include <cstdint>
#include <cstring>
#include <fstream>

#include <zip.h>

#include "engine/base/error.h"
#include "pack/sources.h"

namespace scenix::pack {

namespace fs = std::filesystem;

namespace {

class Archive {
 public:
  explicit Archive(const fs::path& path)
      : path_(path.string()), zip_(zip_open(path_.c_str(), ZIP_CREATE | ZIP_TRUNCATE, nullptr)) {
    if (zip_ == nullptr) throw Error("can't write " + path_);
  }
  Archive(const Archive&) = delete;
  ~Archive() {
    if (zip_ != nullptr) zip_discard(zip_);
  }

  void Add(const std::string& name, const fs::path& file, int method) {
    zip_source_t* source = zip_source_file(zip_, file.c_str(), 0, -1);
    const int64_t index = zip_file_add(zip_, name.c_str(), source, ZIP_FL_ENC_UTF_8);
    if (index < 0) throw Error("can't add " + file.string() + " to " + path_);
    const auto place = static_cast<uint64_t>(index);
    constexpr uint16_t kFirstDay = 1 << 5 | 1;  // of 1980: no file's own time
    zip_file_set_dostime(zip_, place, 0, kFirstDay, 0);
    zip_set_file_compression(zip_, place, method, 0);
  }

  void Finish() {
    if (zip_close(zip_) != 0) throw Error("can't write " + path_ + ": " + zip_strerror(zip_));
    zip_ = nullptr;
  }

 private:
  const std::string path_;
  zip_t* zip_;
};

}  // namespace

void ClaimOutput(const fs::path& folder) {
  const fs::path mark = folder / ".packed";
  if (fs::exists(folder) && !fs::is_empty(folder)) {
    if (!fs::exists(mark)) throw Error(folder.string() + " holds files that pack didn't make");
    fs::remove_all(folder);
  }
  WriteOutput(mark, "");
}

void WriteOutput(const fs::path& file, std::span<const uint8_t> content) {
  fs::create_directories(file.parent_path());
  std::ofstream stream(file, std::ios::binary);
  stream.write(reinterpret_cast<const char*>(content.data()),
               static_cast<std::streamsize>(content.size()));
  stream.close();
  if (!stream) throw Error("can't write " + file.string() + ": " + std::strerror(errno));
}

void WriteOutput(const fs::path& file, std::string_view content) {
  WriteOutput(file, std::span(reinterpret_cast<const uint8_t*>(content.data()), content.size()));
}

void ArchiveFolder(const fs::path& folder, const fs::path& path) {
  Archive archive(path);
  // Without compression, so that the client can read a bundle from anywhere in it.
  for (const fs::path& file : ListFiles(folder)) {
    archive.Add(file.lexically_relative(folder).string(), file, ZIP_CM_STORE);
  }
  archive.Finish();
}

void ArchiveFile(const fs::path& file, const fs::path& path) {
  Archive archive(path);
  archive.Add(file.filename().string(), file, ZIP_CM_DEFLATE);
  archive.Finish();
}

}  // namespace scenix::pack
