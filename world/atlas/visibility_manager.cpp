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
using Manager = DynamicAtlasVisibilityManager;

namespace {
constexpr float kSmallestRadius = 0.01f;
}

void Manager::OnEnable() {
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

void Manager::OnDisable() {
  hasScheduledJob = false;
  if (Instance.Get() == this) Instance = nullptr;
}

void Manager::OnDestroy() {
  for (const Watched& watched : items) {
    if (watched.item) watched.item->visibilityIndex = -1;
  }
}

bool Manager::Has(Item item) const {
  const int index = item ? item->visibilityIndex : -1;
  return index >= 0 && index < std::ssize(items) && items[index].item == item;
}

bool Manager::IsVisible(Item item) const {
  return Has(item) && items[item->visibilityIndex].isVisible;
}

void Manager::Register(Item item) {
  if (!item || Has(item)) return MarkItemDirty(item);
  item->visibilityIndex = static_cast<int>(items.size());
  items.push_back({item});
  transforms_.Add(item->GetTransform());
  Refresh(item->visibilityIndex);
}

void Manager::Unregister(Item item) {
  if (!Has(item)) return;
  const int index = item->visibilityIndex;
  items[index] = items.back();
  if (items[index].item) items[index].item->visibilityIndex = index;
  items.pop_back();
  transforms_.RemoveAtSwapBack(index);
  dirty_.Erase(item);
  item->visibilityIndex = -1;
}

void Manager::MarkItemDirty(Item item) {
  if (Has(item)) dirty_.Set(item, true);
}

void Manager::MarkAllDirty() {
  for (const Watched& watched : items) MarkItemDirty(watched.item);
}

void Manager::Refresh(int index) {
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

bool Manager::HasMoved(const Watched& watched, const Transform& place) const {
  return scenix::SquaredLength(place.GetPosition() - watched.position) > positionChangeThreshold ||
         glm::distance(place.GetLocalScale(), watched.scale) > scaleChangeThreshold;
}

void Manager::Update() {
  if (!useJobSystem || items.empty() || std::exchange(hasScheduledJob, true)) return;
  lastScheduleFrame = scenix::Time::FrameCount();
  transforms_.ForEach([this](int index) {
    const Transform* place = transforms_.Find(index);
    if (place == nullptr) return;
    Watched& watched = items[index];
    watched.hasMoved |= HasMoved(watched, *place);
    watched.position = place->GetPosition();
    watched.scale = place->GetLocalScale();
  });
}

void Manager::LateUpdate() {
  if (items.empty()) return;
  MarkMoved();
  RefreshDirty();
  TellChanges();
}

void Manager::MarkMoved() {
  if (useJobSystem && (!hasScheduledJob || lastScheduleFrame == scenix::Time::FrameCount())) return;
  hasScheduledJob = false;
  for (Watched& watched : items) {
    const bool wasFound = std::exchange(watched.hasMoved, false);
    if (wasFound ||
        (!useJobSystem && watched.item && HasMoved(watched, *watched.item->GetTransform()))) {
      MarkItemDirty(watched.item);
    }
  }
}

void Manager::RefreshDirty() {
  for (int count = 0; count < maxUpdatesPerFrame && dirty_.Size() > 0; ++count) {
    const Item item = dirty_.begin()->first;
    dirty_.Erase(item);
    if (Has(item)) Refresh(item->visibilityIndex);
  }
}

void Manager::TellChanges() {
  if (!cullCamera) cullCamera = scenix::Camera::GetMain();
  if (!cullCamera) return;
  const scenix::Frustum view = cullCamera->GetFrustum();
  std::vector<std::pair<Item, bool>> changes;  // an item that is told may leave the list
  for (Watched& watched : items) {
    const bool isVisible = view.Intersects(watched.center, watched.radius);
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

static const auto kManager = scenix::Register<Manager, scenix::Component>()
                                 .NoHotfix()
                                 .Constant<&Manager::InitialCapacity>()
                                 .Field<&Manager::Instance>()
                                 .Field<&Manager::cullCamera>()
                                 .Field<&Manager::radiusInflate>()
                                 .Field<&Manager::maxUpdatesPerFrame>()
                                 .Field<&Manager::positionChangeThreshold>()
                                 .Field<&Manager::scaleChangeThreshold>()
                                 .Field<&Manager::useJobSystem>()
                                 .Method<&Manager::Register>()
                                 .Method<&Manager::Unregister>()
                                 .Method<&Manager::MarkItemDirty>()
                                 .Method<&Manager::MarkAllDirty>();

}  // namespace Vendar::DynamicAtlas
