#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string_view>

#include "engine/base/bytes.h"
#include "engine/object/shared_ref.h"

namespace scenix {

// Bytes that are read in pieces, from anywhere in them and by several threads at once. A file is
// open only while it is read, so that thousands of sources can exist.
class ByteSource {
 public:
  // `address`: a path, a "file://" address or the address of a packaged file. The source begins at
  // byte `offset` of the file. Throws Error when there is no such file or it is shorter.
  static SharedRef<const ByteSource> Open(std::string_view address, uint64_t offset = 0);
  static SharedRef<const ByteSource> FromMemory(Bytes content);

  virtual ~ByteSource() = default;
  virtual uint64_t GetSize() const noexcept = 0;
  // Fills the whole buffer. Throws Error when it can't.
  virtual void Read(uint64_t offset, std::span<uint8_t> buffer) const = 0;
};

}  // namespace scenix
