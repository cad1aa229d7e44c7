#pragma once

#include <cstddef>
#include <cstdint>
#include <string_view>

namespace scenix {

// What stands between a script's mistake and the end of the process. All of these throw Error that
// names `what`. Any thread.

// More of one thing than any phone has memory or time for.
constexpr int64_t kMostThings = 1 << 20;
constexpr int64_t kMostBytesAtOnce = 1 << 28;

// A number of things to make, or of steps to take: from 0 to `most`.
size_t CheckedCount(int64_t count, std::string_view what, int64_t most = kMostThings);

// For recursion whose depth others decide: throws while there is still stack to report it.
void RequireStackRoom(std::string_view what);

// Marks a node while a walk is inside of it, in a tree that scripts put together. A node may be
// entered again a few times, as callbacks do; more often means that it contains itself.
class Inside {
 public:
  Inside(const void* node, std::string_view what);
  ~Inside() { innermost_ = outer_; }
  Inside(const Inside&) = delete;
  Inside& operator=(const Inside&) = delete;

 private:
  static thread_local const Inside* innermost_;

  const void* node_;
  const Inside* outer_;
};

}  // namespace scenix
