/*
 * Keeps transforms in a vector and lets scripts reach them by a signed slot number. Get, Set and
 * RemoveAtSwapBack pass their slot through Checked before they touch the vector, so a bad slot
 * throws and leaves the list as it was.
 */
#include "engine/scene/transform_list.h"

#include <algorithm>

#include "engine/base/format.h"
#include "engine/base/limits.h"
#include "engine/object/register.h"

namespace scenix {

// A negative capacity counts as 0. This reserves room only; the length stays 0.
TransformList::TransformList(int capacity) {
  transforms_.reserve(CheckedCount(std::max(capacity, 0), "transforms in a list"));
}

void TransformList::Add(Ref<Transform> transform) {
  transforms_.push_back(transform);
}

void TransformList::Clear() noexcept {
  transforms_.clear();
}

Ref<Transform> TransformList::Get(int slot) const {
  return transforms_[Checked(slot)];
}

void TransformList::Set(int slot, Ref<Transform> transform) {
  transforms_[Checked(slot)] = transform;
}

// Takes the same time for any slot but changes the order: removing slot 1 of a, b, c, d leaves a,
// d, c. For the last slot the copy changes nothing.
void TransformList::RemoveAtSwapBack(int slot) {
  const size_t index = Checked(slot);
  transforms_[index] = transforms_.back();
  transforms_.pop_back();
}

size_t TransformList::Checked(int slot) const {
  if (slot < 0 || slot >= GetLength()) {
    throw Error(Format("no slot {0} in a list of {1} transforms", slot, GetLength()));
  }
  return static_cast<size_t>(slot);
}

namespace {
const auto kList = Register<TransformList>()
                       .Constructor<int>()
                       .Property<&TransformList::GetLength>("length")
                       .Method<&TransformList::Add>()
                       .Method<&TransformList::Clear>()
                       .Method<&TransformList::Get>()
                       .Method<&TransformList::Set>()
                       .Method<&TransformList::RemoveAtSwapBack>();
}

}  // namespace scenix
