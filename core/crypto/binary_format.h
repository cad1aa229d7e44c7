#pragma once

#include <cstdint>

#include "engine/object/value.h"

namespace global {

// Plain values as bytes: numbers, texts, bytes, and lists and maps of them. A class with a binary
// form of its own goes through a map of its fields, so that bytes from outside never choose what is
// made. Any thread.
class BinaryFormat {
 public:
  // Throws Error for no value, and for one that holds an object or a callback, or that holds
  // itself.
  static scenix::Bytes Serialize(const scenix::Value& Urobject);

  // Reads from the `size` bytes at `index`, cut at the end; what follows the value is passed over.
  // None, after one log line, when they don't hold a value.
  static scenix::Value Deserialize(const scenix::Bytes& bytes, int32_t index, int32_t size);
};

}  // namespace global
