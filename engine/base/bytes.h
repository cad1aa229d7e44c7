#pragma once

#include <cstdint>
#include <vector>

namespace scenix {

// Binary content, told apart from text everywhere: by type, by scripts and in overloads.
using Bytes = std::vector<uint8_t>;

}  // namespace scenix
