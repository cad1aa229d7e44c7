#pragma once

#include <cstdint>
#include <filesystem>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "engine/object/shared_ref.h"

namespace scenix {

class Package;

// A further package that is installed beside the application's own, and read as that one is. Any
// thread.
class SplitPackage {
 public:
  explicit SplitPackage(const std::filesystem::path& package);  // throws Error

  int64_t GetLength(std::string_view name) const;
  int64_t Read(std::string_view name, std::span<uint8_t> buffer) const;

 private:
  SharedRef<const Package> package_;
};

// The files that ship with the application: a folder, or one zip archive as on the phone. SetUp
// comes once, before anything is read. Everything else is safe from any thread, also from several
// at once.
class PackageReader {
 public:
  // Throws Error when `package` is neither a folder nor an archive.
  static void SetUp(const std::filesystem::path& package);

  // What the address of every packaged file begins with, without a trailing "/": the folder's path,
  // or "jar:file:///games/client.zip!" for an archive. Empty before SetUp.
  static std::string GetRoot();
  // The name in the package of an address below the root: "AssetBundles/Android/files.txt".
  static std::optional<std::string> NameOf(std::string_view address);

  // Size of a file in bytes; below 1 when there is no such file.
  static int64_t GetLength(std::string_view name);

  // Fills `buffer` with the file's bytes from `offset` on and tells how many there were; -1 when
  // there is no such file or it can't be read.
  static int64_t Read(std::string_view name, std::span<uint8_t> buffer, int64_t offset = 0);

  // Whether the file is compressed: each read of it then begins at its beginning.
  static bool IsCompressed(std::string_view name);
};

}  // namespace scenix
