/*
 * Ties event forwarders to the table of one script, and drawers to the cameras. Bind takes the
 * table first and only then calls OnBound, because the lookups made there through Find read it. A
 * drawer listens to the cameras from OnEnable to OnDisable, and a camera that passes its filter
 * leads to DrawShapes, which draws nothing unless a derived class replaces it.
 */
#include "minigames/casualgame/scripting/lua_behv_event.h"

#include "engine/object/register.h"
#include "engine/scene/scene_object.h"
#include "minigames/base/script_table.h"

namespace CasualGame::lib_Pelvar {

using namespace scenix;
using BehvFunc::LuaBehvEvent;
using ShapeDrawer = LuaBehvEvent_ImmediateModeShapeDrawer;

void LuaBehvEvent::Bind(Ref<LuaBehv> luaBehv) {
  luaComp = luaBehv->luaComp;
  OnBound();
}

LuaFunction LuaBehvEvent::Find(std::string_view name, bool isWanted) const {
  return isWanted ? zerk::FindFunction(luaComp, name) : LuaFunction();
}

void LuaBehvEvent::OnLoaded() {
  LuaBehv::Beside(*this);
}

void LuaBehvEvent::Awake() {
  LuaBehv::Beside(*this);
}

void ShapeDrawer::DrawShapes(Ref<Camera>) {}

void ShapeDrawer::OnEnable() {
  Camera::BeforeRender().Add(scenix::Bind<&ShapeDrawer::OnCameraPreRender>(Ref<ShapeDrawer>(this)));
}

void ShapeDrawer::OnDisable() {
  // Remove gets a binding built anew, so its method and object must match those that OnEnable
  // added.
  Camera::BeforeRender().Remove(
      scenix::Bind<&ShapeDrawer::OnCameraPreRender>(Ref<ShapeDrawer>(this)));
}

void ShapeDrawer::OnCameraPreRender(Ref<Camera> cam) {
  if (cam->kind == CameraKind::Preview || cam->kind == CameraKind::Reflection) return;
  if (!useCullingMasks || cam->SeesLayer(GetSceneObject()->GetLayer())) DrawShapes(cam);
}

namespace {

const auto kEvent = Register<LuaBehvEvent, Component>().Method<&LuaBehvEvent::Bind>();
const auto kDrawer = Register<ShapeDrawer, LuaBehvEvent>()
                         .Field<&ShapeDrawer::useCullingMasks>()
                         .Method<&ShapeDrawer::DrawShapes>();

}  // namespace

}  // namespace CasualGame::lib_Pelvar
