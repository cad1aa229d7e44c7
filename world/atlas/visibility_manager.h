#pragma once

#include <vector>

#include "engine/base/ordered_map.h"
#include "engine/scene/transform_list.h"

namespace scenix {
class Camera;
}

namespace Vendar::DynamicAtlas {

class DynamicAtlasSpriteItem;

// Tells sprite items, after each frame's updates, that they have come into a camera's view or left
// it. Each item counts as a sphere, which follows it with a delay of a few frames. The atlas's
// manager makes and ends it. Main thread.
class DynamicAtlasVisibilityManager : public scenix::Component {
 public:
  using Item = scenix::Ref<DynamicAtlasSpriteItem>;

  static constexpr int InitialCapacity = 512;

  void OnEnable() override;  // a second one destroys itself
  void Update() override;
  void LateUpdate() override;
  void OnDisable() override;  // it keeps its items
  void OnDestroy() override;

  void Register(Item item);    // one that is there already is marked dirty
  void Unregister(Item item);  // the last one takes its index
  void MarkItemDirty(Item item);
  void MarkAllDirty();
  bool IsVisible(Item item) const;  // as it was last told

  static inline scenix::Ref<DynamicAtlasVisibilityManager> Instance;  // while it is enabled

  scenix::Ref<scenix::Camera> cullCamera;  // the main one unless it is set
  float radiusInflate = 1.2f;
  int maxUpdatesPerFrame = 32;              // of spheres; those that wait longest come first
  float positionChangeThreshold = 0.0001f;  // the square of a distance
  float scaleChangeThreshold = 0.001f;
  // Looks for moves on all processors and in every other frame, since the last look. Else in each
  // frame and since the sphere was made, so that slow drift counts too.
  bool useJobSystem = true;

 private:
  struct Watched {
    Item item;
    scenix::Vector3 center{0};
    float radius = 0;
    scenix::Vector3 position{0};  // these two: as last seen
    scenix::Vector3 scale{1};
    bool hasMoved = false;
    bool isVisible = false;
  };

  bool Has(Item item) const;
  void Refresh(int index);
  bool HasMoved(const Watched& watched, const scenix::Transform& place) const;
  void MarkMoved();
  void RefreshDirty();
  void TellChanges();

  std::vector<Watched> items;  // by `visibilityIndex`, as the next
  scenix::TransformList transforms_{InitialCapacity};
  scenix::OrderedMap<Item, bool> dirty_;
  bool hasScheduledJob = false;  // its findings are taken in the next frame
  int lastScheduleFrame = -1;
};

}  // namespace Vendar::DynamicAtlas
