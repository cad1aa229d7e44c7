#pragma once

#include <cstddef>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "engine/physics/box_tree.h"
#include "engine/physics/colliders.h"

namespace scenix {

// The shapes of the running colliders in space, kept from one question to the next, so that a
// question costs next to nothing for a collider that rests somewhere else. Only those that have
// moved or changed are looked at anew. One that is at no finite place is never found. Main thread.
class ColliderIndex {
 public:
  static ColliderIndex& Get();

  void Change(const Collider& collider);  // it has begun to run, or has another form
  void Leave(const Collider& collider);

  // Calls `visit(collider, shape)` for at least those whose boxes `reaches` holds for, in no order;
  // see BoxTree::Search.
  template <class Reaches, class Visit>
  void Search(const Reaches& reaches, const Visit& visit) {
    Refresh();
    const auto visitEntry = [&](size_t number) {
      const Entry& entry = entries_[number];
      if (entry.collider != nullptr) visit(*entry.collider, entry.shape);
    };
    tree_.Search(reaches, visitEntry);
    for (size_t number = inTree_; number < entries_.size(); ++number) {
      if (reaches(entries_[number].box)) visitEntry(number);
    }
  }

 private:
  struct Entry {
    Bounds box;
    const Collider* collider;  // null: it has left this entry
    Shape shape;
  };

  void Refresh();
  void Enter(const Collider& collider);
  void Vacate(const Collider& collider);
  void Rebuild();

  // The first ones are in the tree. Those that came or moved since it was built follow, and each
  // question tests them all.
  std::vector<Entry> entries_;
  size_t inTree_ = 0;
  BoxTree tree_;
  size_t looseTests_ = 0;  // since the tree was built
  std::unordered_map<const Collider*, size_t> numbers_;
  std::unordered_set<const Collider*> changed_;
};

}  // namespace scenix
