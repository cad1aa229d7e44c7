#pragma once

#include <vector>

#include "engine/frame/parallel.h"
#include "engine/scene/transform.h"

namespace scenix {

// Transforms by slot, counted from 0, for work that moves or reads many of them on all processors.
// A slot may be empty, and is so once its object has ended. Main thread.
class TransformList {
 public:
  TransformList() = default;
  explicit TransformList(int capacity);

  int GetLength() const noexcept { return static_cast<int>(transforms_.size()); }
  void Add(Ref<Transform> transform);
  void Clear() noexcept;

  // These three throw Error for a slot outside the list.
  Ref<Transform> Get(int slot) const;
  void Set(int slot, Ref<Transform> transform);
  void RemoveAtSwapBack(int slot);  // the last one takes its place

  // Calls `work(slot)` for every slot, in any order and at the same time, once `after` is complete.
  // Returns when all is done: the scene is drawn right after such work, and so nothing can end or
  // move an object under it. The work may change the local values of its own slot's transform, or
  // read any transform, but not both.
  template <class Work>
  void ForEach(const Work& work, const JobHandle& after = {}) const {
    ForEachInParallel(GetLength(), work, after);
  }
  // For such work. Null for an empty slot.
  Transform* Find(int slot) const noexcept { return transforms_[static_cast<size_t>(slot)].Get(); }

 private:
  size_t Checked(int slot) const;

  std::vector<Ref<Transform>> transforms_;
};

}  // namespace scenix
