/*
 * Reads named files out of a package, which is either a folder or a zip archive. Names that would
 * lead outside are refused before a length or content is looked up, and a failed lookup or read is
 * reported as -1. PackageReader works on one current package that SetUp replaces under a mutex;
 * callers take a shared reference to it first, so a package stays alive until the calls using it
 * are done. A SplitPackage holds a package of its own, which SetUp doesn't touch.
 */
#include "engine/asset/package_reader.h"

#include <algorithm>
#include <memory>
#include <mutex>
#include <utility>
#include <vector>

#include <sys/stat.h>
#include <zip.h>

#include "engine/base/error.h"
#include "engine/base/file.h"

namespace scenix {

// What both forms of package offer. GetLength gives -1 for a name that isn't there; Read gives the
// number of bytes it got, which is less than asked for at the end of the file. `root` is what the
// addresses of its files begin with, without the slash before the name.
class Package {
 public:
  explicit Package(std::string root) : root(std::move(root)) {}
  virtual ~Package() = default;
  virtual int64_t GetLength(const std::string& name) const = 0;
  virtual int64_t Read(const std::string& name, std::span<uint8_t> buffer,
                       int64_t offset) const = 0;
  virtual bool IsCompressed(const std::string&) const { return false; }

  const std::string root;
};

namespace {

class FolderPackage final : public Package {
 public:
  using Package::Package;

  int64_t GetLength(const std::string& name) const override {
    struct stat info {};
    // A folder has a size for stat, too, but counts as missing here.
    if (stat(PathOf(name).c_str(), &info) != 0 || !S_ISREG(info.st_mode)) return -1;
    return info.st_size;
  }

  int64_t Read(const std::string& name, std::span<uint8_t> buffer, int64_t offset) const override {
    FileReader file(PathOf(name));
    file.Seek(static_cast<uint64_t>(offset));
    return static_cast<int64_t>(file.Read(buffer));
  }

 private:
  std::string PathOf(const std::string& name) const { return root + "/" + name; }
};

// A zip handle serves one thread at a time, so each reading thread takes one of its own and puts it
// back for the next.
class ArchivePackage final : public Package {
 public:
  explicit ArchivePackage(const std::filesystem::path& path)
      : Package("jar:file://" + std::filesystem::absolute(path).string() + "!"), path_(path) {
    int fault = 0;
    zip_t* first = zip_open(path.c_str(), ZIP_RDONLY, &fault);
    if (first == nullptr) {
      zip_error_t reason;
      zip_error_init_with_code(&reason, fault);
      const std::string text = zip_error_strerror(&reason);
      zip_error_fini(&reason);
      throw Error("can't open the package " + path.string() + ": " + text);
    }
    PutBack(first);
  }
  ~ArchivePackage() override {
    // The archive is only read, so the handles are dropped without writing anything.
    for (zip_t* zip : idle_) zip_discard(zip);
  }

  int64_t GetLength(const std::string& name) const override {
    const auto info = Handle(*this).Find(name);
    return info ? static_cast<int64_t>(info->size) : -1;
  }

  bool IsCompressed(const std::string& name) const override {
    const auto info = Handle(*this).Find(name);
    return info && info->comp_method != ZIP_CM_STORE;
  }

  int64_t Read(const std::string& name, std::span<uint8_t> buffer, int64_t offset) const override {
    // Declared before the opened entry, so that it is destroyed after it: the entry must be closed
    // before another thread can take the handle.
    const Handle handle(*this);
    const auto info = handle.Find(name);
    if (!info) return -1;
    const std::unique_ptr<zip_file_t, int (*)(zip_file_t*)> file(
        zip_fopen_index(handle.zip, info->index, 0), zip_fclose);
    if (file == nullptr) return -1;
    // libzip can seek only in entries that are stored uncompressed; in others the bytes before the
    // offset are unpacked and thrown away.
    const bool entered = info->comp_method == ZIP_CM_STORE
                             ? zip_fseek(file.get(), offset, SEEK_SET) == 0
                             : Skip(file.get(), offset);
    return entered ? ReadSome(file.get(), buffer) : -1;
  }

 private:
  // Holds a zip handle for the length of a scope. It can't be copied, as the same handle would
  // then be put back twice and serve two threads. `zip` is null when the archive couldn't be
  // opened again, and Find then finds nothing.
  struct Handle {
    explicit Handle(const ArchivePackage& package) : package(package), zip(package.Take()) {}
    Handle(const Handle&) = delete;
    ~Handle() { package.PutBack(zip); }
    std::optional<zip_stat_t> Find(const std::string& name) const {
      zip_stat_t info;
      if (zip == nullptr || zip_stat(zip, name.c_str(), 0, &info) != 0) return std::nullopt;
      return info;
    }
    const ArchivePackage& package;
    zip_t* zip;
  };

  zip_t* Take() const {
    {
      std::lock_guard lock(mutex_);
      if (!idle_.empty()) {
        zip_t* zip = idle_.back();
        idle_.pop_back();
        return zip;
      }
    }
    // Reached with the lock released, so that opening the archive doesn't hold up other threads.
    // There are never more handles than were once in use together, because they are kept when put
    // back.
    return zip_open(path_.c_str(), ZIP_RDONLY, nullptr);
  }
  void PutBack(zip_t* zip) const {
    if (zip == nullptr) return;
    std::lock_guard lock(mutex_);
    idle_.push_back(zip);
  }

  static int64_t ReadSome(zip_file_t* file, std::span<uint8_t> buffer) {
    size_t done = 0;
    while (done < buffer.size()) {
      const int64_t got = zip_fread(file, buffer.data() + done, buffer.size() - done);
      if (got < 0) return -1;
      // The end of the entry: the caller gets the shorter count instead of a failure.
      if (got == 0) break;
      done += static_cast<size_t>(got);
    }
    return static_cast<int64_t>(done);
  }

  static bool Skip(zip_file_t* file, int64_t offset) {
    // An offset of 150000 is passed in pieces of 65536, 65536 and 18928 bytes; for 0 the buffer is
    // empty and the loop doesn't run.
    std::vector<uint8_t> passed(static_cast<size_t>(std::min<int64_t>(offset, 64 * 1024)));
    while (offset > 0) {
      const size_t part = std::min(passed.size(), static_cast<size_t>(offset));
      const int64_t got = ReadSome(file, std::span(passed).first(part));
      // An entry that ends before the offset is no failure: the read that follows gets 0 bytes.
      // Only a negative count is one.
      if (got <= 0) return got == 0;
      offset -= got;
    }
    return true;
  }

  const std::filesystem::path path_;
  mutable std::mutex mutex_;
  mutable std::vector<zip_t*> idle_;
};

std::mutex packageMutex;
SharedRef<const Package> current;

SharedRef<const Package> Current() {
  std::lock_guard lock(packageMutex);
  return current;
}

// Names come from lists and settings: none may lead out of the package.
bool IsInside(std::string_view name) {
  // JoinInside is used for its check alone; the joined path is thrown away.
  try {
    JoinInside("package", name);
    return true;
  } catch (const Error&) {
    return false;
  }
}

SharedRef<const Package> Open(const std::filesystem::path& path) {
  if (std::filesystem::is_directory(path)) return std::make_shared<FolderPackage>(path.string());
  return std::make_shared<ArchivePackage>(path);
}

int64_t LengthIn(const Package* package, std::string_view name) {
  return package != nullptr && IsInside(name) ? package->GetLength(std::string(name)) : -1;
}

int64_t ReadFrom(const Package* package, std::string_view name, std::span<uint8_t> buffer,
                 int64_t offset) {
  if (package == nullptr || offset < 0 || !IsInside(name)) return -1;
  try {
    return package->Read(std::string(name), buffer, offset);
  } catch (const Error&) {
    // Callers get one sign of failure, whether the name is missing or the package threw.
    return -1;
  }
}

}  // namespace

SplitPackage::SplitPackage(const std::filesystem::path& package) : package_(Open(package)) {}

int64_t SplitPackage::GetLength(std::string_view name) const {
  return LengthIn(package_.get(), name);
}

int64_t SplitPackage::Read(std::string_view name, std::span<uint8_t> buffer) const {
  return ReadFrom(package_.get(), name, buffer, 0);
}

void PackageReader::SetUp(const std::filesystem::path& package) {
  // Opened before the lock is taken, so a package that can't be opened throws and leaves the
  // current one in use. After the swap `next` holds the old one, which is let go after the lock,
  // being declared before it.
  SharedRef<const Package> next = Open(package);
  std::lock_guard lock(packageMutex);
  current.swap(next);
}

std::string PackageReader::GetRoot() {
  const auto package = Current();
  return package ? package->root : std::string();
}

std::optional<std::string> PackageReader::NameOf(std::string_view address) {
  const auto package = Current();
  if (!package || !address.starts_with(package->root)) return std::nullopt;
  address.remove_prefix(package->root.size());
  // Keeps a root from matching a longer name: with the root /data/app, "/data/app/ui/a" gives
  // "ui/a", but "/data/app2/a" gives nothing.
  if (!address.starts_with('/')) return std::nullopt;
  return std::string(address.substr(1));
}

int64_t PackageReader::GetLength(std::string_view name) {
  // The temporary reference lives until the whole expression is done, so the bare pointer stays
  // valid during the call.
  return LengthIn(Current().get(), name);
}

bool PackageReader::IsCompressed(std::string_view name) {
  const auto package = Current();
  return package && package->IsCompressed(std::string(name));
}

int64_t PackageReader::Read(std::string_view name, std::span<uint8_t> buffer, int64_t offset) {
  return ReadFrom(Current().get(), name, buffer, offset);
}

}  // namespace scenix
