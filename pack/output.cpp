#include "pack/output.h"

#include <cerrno>
#include <cstdint>
#include <cstring>
#include <fstream>

#include "engine/base/error.h"

namespace scenix::pack {

namespace fs = std::filesystem;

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

}  // namespace scenix::pack
