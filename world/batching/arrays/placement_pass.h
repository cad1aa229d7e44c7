#pragma once

#include <memory>
#include <span>
#include <vector>

#include "engine/lua/array_loan.h"
#include "engine/scene/transform_list.h"
#include "world/batching/hud_view.h"

namespace scenix {
class UICanvas;
class UIRectangle;
}  // namespace scenix

namespace Entities {

class CullingPass;

// Writes the transforms that show the scripts' entities: of objects in the world when they are
// dirty; of HUD items, which face the camera at one size on the screen, also when the camera has
// moved. What is out of its range of levels is put far away. Main thread.
class PlacementPass {
 public:
  struct Arrays {  // LuaEntityTransformUpdate::PinLuaTable tells of them
    scenix::PinnedArray positions;
    scenix::PinnedArray stateMasks;
    scenix::PinnedArray scales;
    scenix::PinnedArray offsetWords;
    scenix::PinnedArray parents;
    scenix::PinnedArray indexer;
    scenix::PinnedArray engineEntities = {};  // these two for Objects::TurnedOrEntities
    scenix::PinnedArray yaws = {};
    scenix::SharedRef<scenix::TransformList> transforms;
  };

  // The second kind is turned by its yaw, and may be an entity of the engine and no transform.
  enum class Objects { Plain, TurnedOrEntities };

  // Where an entity of the engine is to be.
  struct EntityPose {
    uint64_t entity = 0;  // 0: none
    scenix::Vector3 position{};
    scenix::Quaternion rotation{};
    float scale = 0;
  };

  explicit PlacementPass(Objects objects = Objects::Plain) noexcept : objects_(objects) {}

  void Pin(Arrays arrays);
  bool IsPinned() const noexcept { return arrays_.positions.Capacity() > 0; }

  // Puts the canvas above `canvasRect` into the world, at its origin.
  void TakeCanvas(scenix::Ref<scenix::Camera> hudCamera, scenix::Ref<scenix::Component> canvasRect);
  // Keeps that canvas in the shape of the screen, and seen through `camera`.
  void FitCanvas(scenix::Ref<scenix::Camera> camera);

  // Waits for `after`, and returns when all is placed. Gives one pose for each transform, until the
  // next call; none for Objects::Plain.
  std::span<const EntityPose> PlaceAll(const scenix::Camera& camera, const CullingPass& culling,
                                       const scenix::JobHandle& after);

  float hudOrthSize = HudView::kUsualOrthographicSize;
  float canvasHeight = HudView::kUsualCanvasHeight;
  scenix::Vector2 referenceResolution{720, 1280};

 private:
  struct Job;

  Objects objects_;
  Arrays arrays_;
  HudView view_;
  std::vector<EntityPose> poses_;
  scenix::Ref<scenix::UICanvas> canvas_;
  scenix::Ref<scenix::UIRectangle> canvasRect_;
  float screenScale_ = 0;  // that the canvas was last fitted to
};

}  // namespace Entities
