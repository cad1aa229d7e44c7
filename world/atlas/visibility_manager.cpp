/*
 * Finds out which registered sprite items are in the camera's view, and asks those that come in to
 * load and those that leave to release. Update looks for moved transforms; LateUpdate turns the
 * finds into dirty items, rebuilds some of their spheres, and tests every sphere against the view.
 * The lists of items and of transforms share one index, which each item also stores, so whatever
 * adds or removes an entry must change all three together.
 */
#include "world/atlas/visibility_manager.h"

#include <algorithm>
#include <utility>

#include "engine/base/log.h"
#include "engine/draw/camera.h"
#include "engine/frame/time.h"
#include "engine/math/vectors.h"
#include "engine/object/register.h"
#include "world/atlas/sprite_item.h"

namespace Vendar::DynamicAtlas {

using scenix::Transform;
using Visibility = DynamicAtlasVisibilityManager;

namespace {
constexpr float kSmallestRadius = 0.01f;
}

// Items survive a disable and may have moved meanwhile, hence all are marked. A duplicate returns
// before it touches Instance, and OnDisable compares first, so the one in charge stays.
void Visibility::OnEnable() {
  if (Instance && Instance.Get() != this) {
    scenix::Log::Warning(
        "[DynamicAtlasVisibilityManager] Multiple instances detected. This should not happen if "
        "managed by DynamicAtlasManager. Destroying duplicate.");
    return scenix::Destroy(this);
  }
  Instance = this;
  items.reserve(InitialCapacity);
  MarkAllDirty();
}

void Visibility::OnDisable() {
  hasScheduledJob = false;
  if (Instance.Get() == this) Instance = nullptr;
}

void Visibility::OnDestroy() {
  for (const Watched& watched : items) {
    if (watched.item) watched.item->visibilityIndex = -1;
  }
}

bool Visibility::Has(Item item) const {
  const int index = item ? item->visibilityIndex : -1;
  // An index alone proves nothing, as it may stem from another manager's list; the entry must hold
  // this very item.
  return index >= 0 && index < std::ssize(items) && items[index].item == item;
}

bool Visibility::IsVisible(Item item) const {
  return Has(item) && items[item->visibilityIndex].isVisible;
}

void Visibility::Register(Item item) {
  if (!item || Has(item)) return MarkItemDirty(item);
  // A new entry starts as not visible, so an item in view is told to load at the next LateUpdate
  // that has a camera, and one outside hears nothing.
  item->visibilityIndex = static_cast<int>(items.size());
  items.push_back({item});
  transforms_.Add(item->GetTransform());
  Refresh(item->visibilityIndex);
}

void Visibility::Unregister(Item item) {
  if (!Has(item)) return;
  const int index = item->visibilityIndex;
  // Of A, B and C, removing A moves C to index 0. If the item is itself the last, it gets its old
  // index back here, so the reset to -1 has to come at the end.
  items[index] = items.back();
  if (items[index].item) items[index].item->visibilityIndex = index;
  items.pop_back();
  transforms_.RemoveAtSwapBack(index);
  dirty_.Erase(item);
  item->visibilityIndex = -1;
}

void Visibility::MarkItemDirty(Item item) {
  if (Has(item)) dirty_.Set(item, true);
}

void Visibility::MarkAllDirty() {
  for (size_t i = 0; i < items.size(); ++i) MarkItemDirty(items[i].item);
}

void Visibility::Refresh(int index) {
  Watched& watched = items[index];
  const Transform& place = *watched.item->GetTransform();
  watched.center = watched.position = place.GetPosition();
  watched.scale = place.GetLocalScale();
  watched.radius = kSmallestRadius;
  if (const auto renderer = watched.item->SpriteRenderer()) {
    const scenix::Bounds bounds = renderer->GetBounds();
    watched.center = bounds.center;
    watched.radius = std::max(glm::length(bounds.extents) + radiusInflate, kSmallestRadius);
  }
}

bool Visibility::HasMoved(const Watched& watched, const Transform& place) const {
  return scenix::SquaredLength(place.GetPosition() - watched.position) > positionChangeThreshold ||
         glm::distance(place.GetLocalScale(), watched.scale) > scaleChangeThreshold;
}

void Visibility::Update() {
  if (!useJobSystem || items.empty() || std::exchange(hasScheduledJob, true)) return;
  lastScheduleFrame = scenix::Time::FrameCount();
  transforms_.ForEach([this](int index) {
    const Transform* place = transforms_.Find(index);
    if (place == nullptr) return;
    Watched& watched = items[index];
    // An earlier find must survive, because the next two lines already replace the place it was
    // measured from.
    watched.hasMoved |= HasMoved(watched, *place);
    watched.position = place->GetPosition();
    watched.scale = place->GetLocalScale();
  });
}

void Visibility::LateUpdate() {
  if (items.empty()) return;
  MarkMoved();
  RefreshDirty();
  TellChanges();
}

void Visibility::MarkMoved() {
  // A look in frame 10 is passed over by that frame's LateUpdate and taken in frame 11, whose
  // Update found the flag still set; frame 12 looks again.
  if (useJobSystem && (!hasScheduledJob || lastScheduleFrame == scenix::Time::FrameCount())) return;
  hasScheduledJob = false;
  for (size_t i = 0; i < items.size(); ++i) {
    Watched& watched = items[i];
    const bool wasFound = std::exchange(watched.hasMoved, false);
    if (wasFound ||
        (!useJobSystem && watched.item && HasMoved(watched, *watched.item->GetTransform()))) {
      MarkItemDirty(watched.item);
    }
  }
}

void Visibility::RefreshDirty() {
  // With 100 dirty items and a limit of 32 this takes four frames; until its turn an item is
  // tested with its old sphere.
  for (int count = 0; count < maxUpdatesPerFrame && dirty_.Size() > 0; ++count) {
    const Item item = dirty_.begin()->first;
    dirty_.Erase(item);
    if (Has(item)) Refresh(item->visibilityIndex);
  }
}

void Visibility::TellChanges() {
  if (!cullCamera) cullCamera = scenix::Camera::GetMain();
  if (!cullCamera) return;
  const scenix::Frustum view = cullCamera->GetFrustum();
  std::vector<std::pair<Item, bool>> changes;  // an item that is told may leave the list
  for (Watched& watched : items) {
    const bool isVisible = view.Intersects(watched.center, watched.radius);
    // The new state is stored before anyone is told, so an item that asks IsVisible during the
    // call gets it.
    if (std::exchange(watched.isVisible, isVisible) != isVisible)
      changes.emplace_back(watched.item, isVisible);
  }
  for (const auto& [item, isVisible] : changes) {
    if (!item) continue;
    if (isVisible)
      item->RequestLoadIfNeeded();
    else
      item->ReleaseIfConfigured();
  }
}

static const auto kDynamicAtlasVisibilityManager =
    scenix::Register<Visibility, scenix::Component>()
        .NoHotfix()
        .Constant<&Visibility::InitialCapacity>()
        .Field<&Visibility::Instance>()
        .Field<&Visibility::cullCamera>()
        .Field<&Visibility::radiusInflate>()
        .Field<&Visibility::maxUpdatesPerFrame>()
        .Field<&Visibility::positionChangeThreshold>()
        .Field<&Visibility::scaleChangeThreshold>()
        .Field<&Visibility::useJobSystem>()
        .Method<&Visibility::Register>()
        .Method<&Visibility::Unregister>()
        .Method<&Visibility::MarkItemDirty>()
        .Method<&Visibility::MarkAllDirty>();

}  // namespace Vendar::DynamicAtlas
