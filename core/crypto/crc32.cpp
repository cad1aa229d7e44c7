/*
 * Computes CRC-32 with ISA-L, for bytes in memory or for a file read block by block, where the
 * result of one block is the start value of the next.
 */
#include "core/crypto/crc32.h"

#include <isa-l/crc.h>

#include "engine/base/file.h"

namespace Druv::Common {

uint32_t Crc32(std::span<const uint8_t> data, uint32_t before) noexcept {
  return crc32_gzip_refl(before, data.data(), data.size());
}

uint32_t Crc32OfFile(const std::filesystem::path& path) {
  constexpr size_t kBlock = 256 * 1024;  // small enough to stay in the processor's cache
  scenix::FileReader file(path);
  const auto block = std::make_unique_for_overwrite<uint8_t[]>(kBlock);
  uint32_t crc = 0;
  // A read of 0 bytes ends the loop, so an empty file gives 0.
  while (const size_t size = file.Read({block.get(), kBlock}))
    crc = Crc32({block.get(), size}, crc);
  return crc;
}

}  // namespace Druv::Common
