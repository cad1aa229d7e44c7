/*
 * Writes output files and zip archives, and keeps a run from deleting what no earlier run made. A
 * mark file in the output folder carries the state: ClaimOutput checks the folder against it,
 * empties it and removes the rest, and SealOutput fills it with the names of the files at the end.
 * An empty mark thus tells of a run that didn't finish.
 */
#include "pack/output.h"

#include <cerrno>
#include <cstdint>
#include <cstring>
#include <fstream>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include <zip.h>

#include "engine/base/error.h"
#include "engine/base/file.h"
#include "engine/base/format.h"
#include "engine/base/text.h"
#include "pack/sources.h"

namespace scenix::pack {

namespace fs = std::filesystem;

namespace {

// Owns a libzip handle until Finish. If an exception comes first, the destructor discards the
// changes and no archive is written.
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
    // libzip reads the file only when the archive is closed, so it must stay in place until
    // Finish.
    zip_source_t* source = zip_source_file(zip_, file.c_str(), 0, -1);
    const int64_t index = zip_file_add(zip_, name.c_str(), source, ZIP_FL_ENC_UTF_8);
    if (index < 0) throw Error("can't add " + file.string() + " to " + path_);
    const auto place = static_cast<uint64_t>(index);
    // A DOS date holds the day in its low five bits and the month above them, so this is 33, the
    // first of January, with a year of 0.
    constexpr uint16_t kFirstDay = 1 << 5 | 1;  // of 1980: no file's own time
    zip_file_set_dostime(zip_, place, 0, kFirstDay, 0);
    zip_set_file_compression(zip_, place, method, 0);
  }

  void Finish() {
    // Success frees the handle, hence the null for the destructor. After a failure it is still
    // valid, for zip_strerror and for zip_discard.
    if (zip_close(zip_) != 0) throw Error("can't write " + path_ + ": " + zip_strerror(zip_));
    zip_ = nullptr;
  }

 private:
  const std::string path_;
  zip_t* zip_;
};

// Names the files of a run. It is empty until that has ended.
constexpr std::string_view kMark = ".packed";

// Whether a run that was cut off may have left this. Files in the making have longer names.
bool IsInPlace(const fs::path& name) {
  const std::string top = name.begin()->string();
  return top == "package" || top == "server" || top.starts_with("package.zip") ||
         top.starts_with(kMark);
}

void RequireOwnFiles(const fs::path& folder) {
  const std::optional<std::string> mark = TryReadText(folder / kMark);
  const std::vector<std::string> lines = Split(mark.value_or(""), '\n');
  const std::set<std::string> names(lines.begin(), lines.end());
  for (const fs::directory_entry& entry : fs::recursive_directory_iterator(folder)) {
    if (mark && entry.symlink_status().type() == fs::file_type::directory) continue;
    const fs::path name = entry.path().lexically_relative(folder);
    // A filled mark must list the file, and an empty one leaves it to the top name. Without a mark
    // nothing passes, not even a folder. With one, folders are skipped above because it lists
    // files only; a link to a folder isn't skipped.
    const bool isOwn = mark == "" ? IsInPlace(name) : names.contains(name.string());
    if (!isOwn)
      throw Error(
          Format("{0} holds {1}, which pack didn't put there", folder.string(), name.string()));
  }
}

}  // namespace

void ClaimOutput(const fs::path& folder) {
  if (fs::exists(folder)) RequireOwnFiles(folder);
  // Emptied before anything is removed, so that a run cut off from here on doesn't leave a list
  // that no longer fits.
  WriteOutput(folder / kMark, "");
  for (const fs::directory_entry& entry : fs::directory_iterator(folder)) {
    if (entry.path().filename() != kMark) fs::remove_all(entry);
  }
}

void SealOutput(const fs::path& folder) {
  std::string names;
  for (const fs::path& file : ListFiles(folder)) {
    names += file.lexically_relative(folder).string() + '\n';
  }
  WriteFileAtomic(folder / kMark, names);
}

void WriteOutput(const fs::path& file, std::span<const uint8_t> content) {
  fs::create_directories(file.parent_path());
  std::ofstream stream(file, std::ios::binary);
  stream.write(reinterpret_cast<const char*>(content.data()),
               static_cast<std::streamsize>(content.size()));
  // Closing flushes the buffer, so the check below also sees a failure of the last write.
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
