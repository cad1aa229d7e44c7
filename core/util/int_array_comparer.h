#pragma once

#include <cstdint>
#include <vector>

namespace Druv::Common {

// Lists of whole numbers as keys. Any thread.
class IntArrayComparer {
 public:
  bool Equals(const std::vector<int32_t>& x, const std::vector<int32_t>& y) const;
  int32_t GetHashCode(const std::vector<int32_t>& obj) const;
};

// Marks a field whose enumeration is a set of flags, for an editor. It does nothing.
class EnumFlagAttribute {};

}  // namespace Druv::Common
