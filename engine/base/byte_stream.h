#pragma once

#include <cstdint>
#include <cstring>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>

#include "engine/base/bytes.h"
#include "engine/base/error.h"

namespace scenix {

// Numbers and texts one after the other, as stored formats hold them: numbers little-endian, a text
// as its length in two bytes and its UTF-8.

class ByteWriter {
 public:
  template <class T>
  requires std::is_arithmetic_v<T>
  void Number(T value) { Raw(&value, sizeof(value)); }

  void Text(std::string_view text) {
    if (text.size() > UINT16_MAX) throw Error("text too long to store: " + std::string(text));
    Number(static_cast<uint16_t>(text.size()));
    Raw(text.data(), text.size());
  }

  void Raw(const void* data, size_t size) {
    const auto* begin = static_cast<const uint8_t*>(data);
    bytes_.insert(bytes_.end(), begin, begin + size);
  }

  const Bytes& GetBytes() const noexcept { return bytes_; }
  Bytes Take() noexcept { return std::move(bytes_); }

 private:
  Bytes bytes_;
};

// Reads what ByteWriter wrote, from bytes that may be damaged: throws Error at their end.
class ByteParser {
 public:
  explicit ByteParser(std::span<const uint8_t> bytes) noexcept : rest_(bytes) {}

  template <class T>
  requires std::is_arithmetic_v<T> T Number() {
    T value;
    std::memcpy(&value, Raw(sizeof(T)).data(), sizeof(T));
    return value;
  }

  std::string_view Text() {
    const std::span<const uint8_t> text = Raw(Number<uint16_t>());
    return {reinterpret_cast<const char*>(text.data()), text.size()};
  }

  std::span<const uint8_t> Raw(size_t size) {
    if (size > rest_.size()) throw Error("it ends too early");
    const std::span<const uint8_t> taken = rest_.first(size);
    rest_ = rest_.subspan(size);
    return taken;
  }

  bool AtEnd() const noexcept { return rest_.empty(); }

 private:
  std::span<const uint8_t> rest_;
};

}  // namespace scenix
