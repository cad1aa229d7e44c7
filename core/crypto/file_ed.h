#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "engine/base/bytes.h"

namespace Druv::Common {

// Reads whole files through one buffer that all reads share, so that reading many files at start-up
// allocates next to nothing. Main thread only.
//
// A missing file gives nothing; one that can't be read throws Error.
class FileEd {
 public:
  static constexpr uint32_t MIN_BUFF_SIZE = 0x100000;  // what the buffer grows by

  // The shared buffer, of at least `size` bytes. What it holds is left over from earlier reads.
  static scenix::Bytes& GetBytes(int32_t size);

  // The shared buffer with the file in its first `size` bytes, until the next read.
  static const std::optional<scenix::Bytes>& ReadAllBytes(const std::string& path, int32_t& size);
  // A byte-order mark stays in the text.
  static std::optional<std::string> ReadAllText(const std::string& path);

  // Puts in the place of every byte the XOR of the key's first byte and all bytes up to this one.
  // Both do the same: the second doesn't undo the first. `iv` is not used.
  static scenix::Bytes Encryptor(scenix::Bytes bs, std::string_view key, std::string_view iv);
  static scenix::Bytes Decryptor(scenix::Bytes bs, std::string_view key, std::string_view iv);

  static void Print(std::string_view s);

 private:
  static inline std::optional<scenix::Bytes> fileBuff;
};

}  // namespace Druv::Common
