#pragma once

#include <memory>
#include <memory_resource>
#include <utility>

namespace scenix {

// Memory for small objects of which each frame visits thousands. The common heap scatters them over
// its holes once the game has run for a while, a page for each; here those of one size lie side by
// side. What is freed is used again and never given back. Any thread.
std::pmr::memory_resource& DenseMemory();

template <class T, class... A>
std::shared_ptr<T> MakeDense(A&&... arguments) {
  return std::allocate_shared<T>(std::pmr::polymorphic_allocator<T>(&DenseMemory()),
                                 std::forward<A>(arguments)...);
}

}  // namespace scenix
