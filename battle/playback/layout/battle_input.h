#pragma once

#include <vector>

#include "engine/base/delegate.h"
#include "engine/math/math.h"
#include "engine/scene/component.h"

namespace Druv::Battle {

class BattleComponentHub;

// Offers a tap on the battle to its handlers, the last registered first, until one takes it.
class BattleInput : public scenix::Component {
 public:
  using ClickHandler = scenix::Delegate<bool(scenix::Vector2 screenPosition)>;

  void Update() override;
  void UpdateTouch();  // a tap is the end of the only touch
  void ExcuteOnClick(scenix::Vector2 position);

  // Both may be called by a handler.
  void RegisterOnClickHandler(const ClickHandler& handler);
  void DeregisterOnClickHandler(const ClickHandler& handler);

  static inline bool s_EnableInput = true;

  scenix::Ref<BattleComponentHub> hub;
  std::vector<ClickHandler> clickHandlers;
};

}  // namespace Druv::Battle
