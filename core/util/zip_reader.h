#pragma once

#include <cstdint>
#include <filesystem>
#include <memory>
#include <string>

struct zip;

namespace Druv::Common {

// The entries of a zip archive, in their order. One thread at a time. Failures throw Error with the
// archive's path and the reason.
class ZipReader {
 public:
  explicit ZipReader(const std::string& path);

  size_t GetCount() const;
  // With "/" between its folders, and at the end of a folder's own entry. It comes from outside:
  // see JoinInside.
  std::string GetName(size_t entry) const;
  // Makes or overwrites the file; its folder must be there. The entry's checksum is tested.
  void Extract(size_t entry, const std::filesystem::path& file) const;

 private:
  [[noreturn]] void Fail(const std::string& reason) const;

  std::string path_;
  std::unique_ptr<zip, void (*)(zip*)> archive_;
};

}  // namespace Druv::Common
