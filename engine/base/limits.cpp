#include "engine/base/limits.h"

#include <algorithm>

#include <fmt/core.h>
#include <pthread.h>

#include "engine/base/error.h"

namespace scenix {

namespace {

constexpr uintptr_t kSpareStack = 256 << 10;
constexpr int kMostEntries = 4;  // of one node, one inside the other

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

size_t CheckedCount(int64_t count, std::string_view what, int64_t most) {
  if (count < 0 || count > most) {
    throw Error(fmt::format("{} {}: there can be 0 to {}", count, what, most));
  }
  return static_cast<size_t>(count);
}

void RequireStackRoom(std::string_view what) {
  thread_local const uintptr_t end = FindStackEnd();
  if (reinterpret_cast<uintptr_t>(__builtin_frame_address(0)) - end < kSpareStack) {
    throw Error(fmt::format("stack overflow in {}", what));
  }
}

thread_local const Inside* Inside::innermost_ = nullptr;

Inside::Inside(const void* node, std::string_view what) : node_(node), outer_(innermost_) {
  int entries = 1;
  for (const Inside* outer = outer_; outer != nullptr; outer = outer->outer_) {
    entries += outer->node_ == node;
  }
  // A walk that goes on after errors would else try every way around the circle.
  thread_local bool isCircle = false;
  isCircle = entries > kMostEntries || (isCircle && outer_ != nullptr);
  if (isCircle) throw Error(fmt::format("{} contains itself", what));
  innermost_ = this;
}

}  // namespace scenix
