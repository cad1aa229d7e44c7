#pragma once

#include <cstdint>
#include <memory>

#include "engine/scene/component.h"

namespace scenix {
enum class ScreenMatch;
}

namespace Druv::Battle {

class BattleComponentHub;
class BattlePlayer;
class Role;

// A manager of the battle layout. It joins the hub above it, which tells it how the battle goes.
// Each battle has a layout of its own. One that keeps its left team goes on with that team's
// layout.
class BattleComponent : public scenix::Component {
 public:
  void Awake() override;  // one that overrides it calls this first

  virtual void InitializeAfterLoad();  // everything is loaded
  virtual void Clear();
  virtual void UpdateScaler(scenix::ScreenMatch mode);  // for the scripts
  virtual void Reset();                                 // before a replay
  virtual void LayoutLoaded();
  virtual void NotifyDead(uint32_t id);
  virtual void NotifyRevive(const scenix::SharedRef<Role>& role);
  virtual void NotifyBattleBegin();
  virtual void NotifyBattleEnd();  // also at a stop or skip, so perhaps more than once

  scenix::Ref<BattleComponentHub> hub;  // absent outside of a layout
  scenix::Ref<BattlePlayer> player;     // only of the managers that the hub has a field for

 protected:
  // Has the hub adapt the canvas on this object to the screen.
  void JoinScalers();
};

}  // namespace Druv::Battle
