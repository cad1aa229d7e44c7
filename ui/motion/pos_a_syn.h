#pragma once

#include <cstdint>
#include <vector>

#include "engine/draw/camera.h"
#include "engine/ui/canvas.h"

namespace Druv::Script {

// Puts the element `tT` where `goCam` shows `go`, plus `offset`; without a canvas the element is an
// overlay. While `go` is inactive it stays. False when one of the three is gone. Scripts have it as
// Utility.SyncPosUI.
bool SyncPosUI(scenix::Ref<scenix::Transform> go, scenix::Ref<scenix::Camera> goCam,
               scenix::Ref<scenix::UICanvas> cv, scenix::Ref<scenix::UIRectangle> tT,
               const scenix::Vector2& offset);

// Does that after the updates of every frame, for each follower until it fails or is removed.
class PosASyn : public scenix::Component {
 public:
  // Answers the follower's id.
  int32_t SyncPosUI(scenix::Ref<scenix::Transform> go, scenix::Ref<scenix::Camera> goCam,
                    scenix::Ref<scenix::UICanvas> cv, scenix::Ref<scenix::UIRectangle> tT,
                    const scenix::Vector2& offset = {0, 0});
  void RemoveId(int32_t id);

  void Awake() override;
  void LateUpdate() override;

  static inline scenix::Ref<PosASyn> instance;  // the first one

 private:
  struct Follower {
    int32_t id;
    scenix::Delegate<bool()> follow;
  };

  std::vector<Follower> updates;
  static inline int32_t lastId_ = 0;
};

}  // namespace Druv::Script
