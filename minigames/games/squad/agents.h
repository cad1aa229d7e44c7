#pragma once

#include "engine/lua/lua_env.h"
#include "engine/scene/component.h"

namespace hxsquadsally {

// Calls one function of a script in each frame, with the frame's scaled length.
class BehvAgent : public scenix::Component {
 public:
  static scenix::Ref<BehvAgent> Instance();

  void BindLua(const scenix::LuaTable& t);  // its "Update"
  void Destroy();                           // the next use makes another

  void Update() override;

 private:
  static inline scenix::Ref<BehvAgent> instance_;
  scenix::Delegate<void(float)> UpdateFunc;
};

// Returns its object to the casual game's pool some game time after each activation, if that has a
// LuaBehv and hasn't gone back meanwhile.
class AutoRecyclePoolHepler : public scenix::Component {
 public:
  float m_autoRecycleTime = 1;

  void Awake() override;
  void OnEnable() override;

 private:
  scenix::RoutineHandle m_autoRcycleTimer;
  scenix::Ref<scenix::Component> _luaComp;
};

}  // namespace hxsquadsally
