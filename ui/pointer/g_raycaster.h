#pragma once

#include "engine/ui/events/raycaster.h"

namespace Druv::UI {

// The raycaster on the game's canvases: the engine's, with a switch that silences them all.
class GRaycaster : public scenix::UIGraphicRaycaster {
 public:
  enum class BlockingObjects { None, TwoD, ThreeD, All };
  using Graphics = std::vector<scenix::Ref<scenix::UIGraphic>>;
  static constexpr int kNoEventMaskSet = -1;

  static inline bool BlockAll = false;

  void Raycast(const scenix::PointerData& eventData,
               std::vector<scenix::RaycastResult>& resultAppendList) override;
  // Appends those of `foundGraphics` that the point hits, front-most first.
  static void Raycast(const scenix::Ref<scenix::UICanvas>& canvas,
                      const scenix::Ref<scenix::Camera>& eventCamera,
                      const scenix::Vector2& pointerPosition, const Graphics& foundGraphics,
                      Graphics& results);
  scenix::Ref<scenix::UICanvas> GetCanvas() override;

  void AddShaderChannel(int value);
  void DeductShaderChannel(int value);  // flips the bits: one that is off goes on

  // Screens store these two; no physical object ever takes a hit away.
  BlockingObjects m_BlockingObjects = BlockingObjects::None;
  int m_BlockingMask = kNoEventMaskSet;
  scenix::Ref<scenix::UICanvas> m_Canvas;  // absent: the one on its object
};

}  // namespace Druv::UI
