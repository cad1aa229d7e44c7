#pragma once

#include <cstddef>
#include <cstdint>

namespace scenix {

// What RequireStackRoom keeps free: enough for every call that doesn't look.
constexpr size_t kSpareStack = 256 << 10;

// Whether this thread has that many bytes of stack left.
bool HasStackRoom(size_t bytes) noexcept;

namespace detail {
// Where the spare part of this thread's stack begins; unknown until somebody asks.
inline thread_local constinit uintptr_t spareStackBegin = UINTPTR_MAX;
}  // namespace detail

// Whether more than the spare stack is left, in no time. May be false once in each thread though
// there is.
inline bool IsStackRoomy() noexcept {
  return reinterpret_cast<uintptr_t>(__builtin_frame_address(0)) >= detail::spareStackBegin;
}

}  // namespace scenix
