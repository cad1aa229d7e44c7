#include "engine/base/limits.h"

#include <fmt/core.h>

#include "engine/base/error.h"
#include "engine/base/stack_room.h"

namespace scenix {

namespace {

constexpr int kMostEntries = 4;  // of one node, one inside the other

}  // namespace

size_t CheckedCount(int64_t count, std::string_view what, int64_t most) {
  if (count < 0 || count > most) {
    throw Error(fmt::format("{} {}: there can be 0 to {}", count, what, most));
  }
  return static_cast<size_t>(count);
}

void RequireStackRoom(std::string_view what) {
  if (!HasStackRoom(kSpareStack)) throw Error(fmt::format("stack overflow in {}", what));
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
