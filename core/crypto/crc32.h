#pragma once

#include <cstdint>
#include <filesystem>
#include <span>

namespace Druv::Common {

// The CRC-32 of zip files. For data that comes in blocks, hand the result for the earlier blocks on
// as `before`. Any thread.
uint32_t Crc32(std::span<const uint8_t> data, uint32_t before = 0) noexcept;

// Reads the whole file. Throws Error with the path and the reason when it can't be read.
uint32_t Crc32OfFile(const std::filesystem::path& path);

}  // namespace Druv::Common
