#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace scenix {

// The names of the 32 layers that scene objects stand on. A mask has bit n set for layer n.
class Layers {
 public:
  static constexpr int kCount = 32;
  static constexpr int32_t kAll = -1;

  static int Find(std::string_view name) noexcept;  // -1 when no layer has the name
  static std::string GetName(int layer);            // empty for a layer without one

  // Of one layer; a name that no layer has gives the empty mask.
  static int32_t Mask(std::string_view name) noexcept;
  static constexpr int32_t Bit(int layer) noexcept {
    return static_cast<int32_t>(1u << (static_cast<unsigned>(layer) % kCount));
  }
};

}  // namespace scenix
