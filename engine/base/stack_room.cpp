#include "engine/base/stack_room.h"

#include <algorithm>

#include <pthread.h>

namespace scenix {

namespace {

uintptr_t FindStackEnd() noexcept {
  pthread_attr_t attributes;
  if (pthread_getattr_np(pthread_self(), &attributes) != 0) return 0;
  void* end = nullptr;
  size_t size = 0;
  pthread_attr_getstack(&attributes, &end, &size);
  pthread_attr_destroy(&attributes);
#ifdef __SANITIZE_THREAD__
  // It keeps a list of the calls that are open, which is full long before the stack is.
  constexpr size_t kFollowed = 1 << 20;
  const auto here = reinterpret_cast<uintptr_t>(__builtin_frame_address(0));
  return std::max(reinterpret_cast<uintptr_t>(end), here - kFollowed);
#else
  return reinterpret_cast<uintptr_t>(end);
#endif
}

}  // namespace

bool HasStackRoom(size_t bytes) noexcept {
  if (detail::spareStackBegin == UINTPTR_MAX)
    detail::spareStackBegin = FindStackEnd() + kSpareStack;
  const auto here = reinterpret_cast<uintptr_t>(__builtin_frame_address(0));
  return here >= detail::spareStackBegin - kSpareStack + bytes;
}

}  // namespace scenix
