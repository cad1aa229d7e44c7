#pragma once

#include <cstddef>
#include <deque>
#include <optional>
#include <unordered_map>
#include <vector>

#include "engine/scene/scene_object.h"

namespace hxsquadsally {

// Gives each transform a slot in arrays of a fixed length. The slot that was freed first is used
// again first, and a new one only when none was freed.
class SlotTable {
 public:
  using Place = scenix::Ref<scenix::Transform>;

  explicit SlotTable(size_t capacity) : places_(capacity) {}

  // Nothing when all are taken. One that has a slot keeps it.
  std::optional<size_t> Enter(const Place& place);
  void Leave(const Place& place);
  std::optional<size_t> Find(const Place& place) const;

  // Absent for a free slot.
  const Place& operator[](size_t slot) const { return places_[slot]; }
  size_t GetUsedRange() const noexcept { return unused_; }  // no slot from here on was ever taken

 private:
  void FreeEnded();

  std::vector<Place> places_;
  std::unordered_map<Place, size_t> slots_;
  std::deque<size_t> freed_;
  size_t unused_ = 0;
};

// The component in `instance`, made on a new object of its class's name when there is none.
template <class T>
scenix::Ref<T> OnDemand(scenix::Ref<T>& instance) {
  if (!instance) {
    instance = scenix::SceneObject::Create(scenix::ClassOf<T>().GetShortName())
                   ->template AddComponent<T>();
  }
  return instance;
}

}  // namespace hxsquadsally
