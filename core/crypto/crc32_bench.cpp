/*
 * Compares Crc32OfFile with merely reading the same file, so that the difference is the cost of
 * the checksum. The file exists as long as one of the two closures does: they share its owner,
 * whose destructor removes it.
 */
#include <memory>

#include <fmt/core.h>
#include <unistd.h>

#include "benchmark/compare.h"
#include "core/crypto/crc32.h"
#include "engine/base/file.h"

namespace Druv::Common {
namespace {

struct TemporaryFile {
  explicit TemporaryFile(size_t size)
      : path(std::filesystem::temp_directory_path() / fmt::format("crc32_bench-{}", getpid())) {
    scenix::Bytes content(size);
    // Takes bits 24 to 31 of the product, so neighbouring bytes differ: 0, 0x9E, 0x3C for the
    // first three.
    for (size_t i = 0; i < size; ++i) content[i] = static_cast<uint8_t>(i * 2654435761u >> 24);
    scenix::WriteFileAtomic(path, content);
  }
  ~TemporaryFile() { std::filesystem::remove(path); }
  std::filesystem::path path;
};

const scenix::bench::Row kFile{"CRC-32 of a 256 MiB file", "reading it", 2, [] {
                                 const auto file = std::make_shared<TemporaryFile>(256 << 20);
                                 return scenix::bench::Pair{
                                     [file] { scenix::bench::Use(Crc32OfFile(file->path)); },
                                     [file] {
                                       // Reads in blocks of the size that Crc32OfFile uses, to
                                       // keep the reading equal on both sides.
                                       scenix::FileReader reader(file->path);
                                       scenix::Bytes block(256 * 1024);
                                       while (reader.Read(block) > 0)
                                         scenix::bench::Use(block.data());
                                     }};
                               }};

}  // namespace
}  // namespace Druv::Common
