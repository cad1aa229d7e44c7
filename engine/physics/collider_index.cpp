/*
 * Keeps one live entry, a padded box with a shape, for each running collider that is at a finite
 * place. Enabling and resizing only note the collider in changed_; the next search first runs
 * Refresh, which enters those and the ones whose transforms moved. Entries below inTree_ are found
 * through the tree, the later ones are tested one by one until a rebuild takes them in.
 */
#include "engine/physics/collider_index.h"

#include <utility>

#include "engine/scene/scene_object.h"

namespace scenix {

namespace {

// Building the tree costs about as much as this many tests of each box.
constexpr size_t kTestsPerBuild = 64;

}  // namespace

// Never ended: colliders may outlive static objects.
ColliderIndex& ColliderIndex::Get() {
  static ColliderIndex& index = *new ColliderIndex;
  return index;
}

void ColliderIndex::Change(const Collider& collider) {
  changed_.insert(&collider);
}

// Also drops a pending note, or the next Refresh would enter a collider that has stopped running.
void ColliderIndex::Leave(const Collider& collider) {
  changed_.erase(&collider);
  Vacate(collider);
}

void ColliderIndex::Refresh() {
  for (const Transform* moved : Transform::TakeMoved()) {
    for (const Ref<Component>& each : moved->GetSceneObject()->GetComponents(ClassOf<Collider>())) {
      if (each->IsActiveAndEnabled()) Enter(static_cast<const Collider&>(*each));
    }
  }
  if (!changed_.empty()) {
    for (const Collider* collider : std::exchange(changed_, {})) Enter(*collider);
  }
  // With 100 colliders, 10 of them loose, each search adds 10, and the 641st passes 6400 and
  // rebuilds. The second test limits how many abandoned entries pile up.
  looseTests_ += entries_.size() - inTree_;
  if (looseTests_ > kTestsPerBuild * numbers_.size() || entries_.size() > 2 * numbers_.size()) {
    Rebuild();
  }
}

void ColliderIndex::Enter(const Collider& collider) {
  collider.GetTransform()->Watch();
  const Shape shape = collider.GetShape();
  const Entry entry{BoxTree::Padded({shape.center, shape.GetExtents()}), &collider, shape};
  if (!BoxTree::IsFinite(entry.box)) return Vacate(collider);
  size_t& number = numbers_.try_emplace(&collider, entries_.size()).first->second;
  // The tree holds its own boxes, so a moved collider abandons its entry there and takes a new
  // number at the end. A loose one is overwritten in place.
  if (number < inTree_) entries_[std::exchange(number, entries_.size())].collider = nullptr;
  if (number == entries_.size())
    entries_.push_back(entry);
  else
    entries_[number] = entry;
}

void ColliderIndex::Vacate(const Collider& collider) {
  if (const auto known = numbers_.extract(&collider)) entries_[known.mapped()].collider = nullptr;
}

void ColliderIndex::Rebuild() {
  std::erase_if(entries_, [](const Entry& entry) { return entry.collider == nullptr; });
  std::vector<Bounds> boxes;
  boxes.reserve(entries_.size());
  for (const Entry& entry : entries_) {
    numbers_[entry.collider] = boxes.size();
    boxes.push_back(entry.box);
  }
  tree_ = BoxTree(boxes);
  inTree_ = entries_.size();
  looseTests_ = 0;
}

}  // namespace scenix
