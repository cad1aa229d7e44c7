#pragma once

#include <cstddef>

namespace scenix {

// What RequireStackRoom keeps free: enough for every call that doesn't look.
constexpr size_t kSpareStack = 256 << 10;

// Whether this thread has that many bytes of stack left.
bool HasStackRoom(size_t bytes = kSpareStack) noexcept;

}  // namespace scenix
