#pragma once

#include <cstdint>
#include <vector>

#include "engine/scene/transform_list.h"
#include "world/batching/hud_view.h"
#include "world/batching/store/chunk.h"

namespace Entities {

class TransEntityChunk final : public Chunk {
 public:
  struct Follower {
    scenix::Vector3 position{0};
    scenix::Vector3 scale{1};
    scenix::Vector2 screenOffset{0};  // pixels
    bool isOnCanvas = false;
    bool isDirty = false;
  };

  TransEntityChunk() noexcept : Chunk(64) {}

  scenix::TransformList transformAccessArray;
  std::vector<Follower> followers;

 private:
  void RemoveAtSwapBack(int index) override;
  void SetCapacity(int newCapacity) override;
};

// Keeps transforms at places of the world that scripts give, facing the camera and at one size on
// the screen. After all other LateUpdates it writes those that changed, or all when the camera has
// moved. Scripts know a transform by its code; one that isn't live changes nothing, and disabling
// the component ends them all. `chunk` is ignored everywhere.
class TransformaccessMgr : public scenix::Component {
 public:
  static inline scenix::Ref<TransformaccessMgr> Instance;  // while one is enabled

  float hubOrthSize = HudView::kUsualOrthographicSize;  // half the height that others are made for
  float canvasHeight = HudView::kUsualCanvasHeight;     // the height that elements of a canvas are

  void OnEnable() override;
  void OnDisable() override;
  void LateUpdate() override;

  // 0, and an error in the log, when there are 10000 already.
  uint32_t AddTransform(scenix::Ref<scenix::Transform> transform, int chunk);
  bool Removed(uint32_t entityCode, int chunk);

  void SetPosition(int64_t entityCode, float x, float y, float z, int chunk);
  void SetPositionAddScreenOffset(int64_t entityCode, float x, float y, float z, float xoffset,
                                  float yoffset, int chunk);
  void SetScale(int64_t entityCode, float x, float y, float z, int chunk);

 private:
  static constexpr int kCodeUnit = 10'000;  // a code is version * kCodeUnit + index

  static Entity Decode(int64_t code);
  TransEntityChunk::Follower* Change(int64_t entityCode);
  void Place(int slot) noexcept;

  EntityIndexer indexer_{UINT32_MAX / kCodeUnit};
  TransEntityChunk chunk_;
  HudView view_;
};

}  // namespace Entities
