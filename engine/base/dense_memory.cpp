#include "engine/base/dense_memory.h"

namespace scenix {

std::pmr::memory_resource& DenseMemory() {
#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
  return *std::pmr::new_delete_resource();  // they must see each object come and go
#else
  // It outlives the static objects that hold some of it.
  static auto& pools = *new std::pmr::synchronized_pool_resource;
  return pools;
#endif
}

}  // namespace scenix
