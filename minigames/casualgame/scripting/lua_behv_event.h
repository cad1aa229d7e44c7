#pragma once

#include <string_view>

#include "engine/draw/camera.h"
#include "engine/lua/lua_env.h"
#include "minigames/base/script_table.h"
#include "minigames/casualgame/scripting/lua_behv.h"

namespace CasualGame::lib_Pelvar {

namespace BehvFunc {

// The base of components that hand one family of the engine's messages to the functions of the same
// names in their object's table. They do nothing until the scripts bind them, and pass over a
// function that was missing then. The families are those of input (input_forwarders.cpp) and of the
// scene (scene_forwarders.cpp).
class LuaBehvEvent : public scenix::Component {
 public:
  void Bind(scenix::Ref<LuaBehv> luaBehv);

  void OnLoaded() override;
  void Awake() override;

 protected:
  // Looks its functions up.
  virtual void OnBound() = 0;
  scenix::LuaFunction Find(std::string_view name, bool isWanted = true) const;

  // By value, as the function may bind again.
  template <class... A>
  void Call(scenix::LuaFunction function, const A&... arguments) const {
    if (zerk::IsLive(function)) function.Call(luaComp, arguments...);
  }

  scenix::LuaTable luaComp;
};

}  // namespace BehvFunc

// The base of components that draw for each of the game's cameras, just before it does.
class LuaBehvEvent_ImmediateModeShapeDrawer : public BehvFunc::LuaBehvEvent {
 public:
  bool useCullingMasks = false;  // only for cameras that see its layer

  virtual void DrawShapes(scenix::Ref<scenix::Camera> cam);

  void OnEnable() override;
  void OnDisable() override;

 private:
  void OnCameraPreRender(scenix::Ref<scenix::Camera> cam);
};

}  // namespace CasualGame::lib_Pelvar
