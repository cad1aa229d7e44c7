#include "minigames/lua/screen_safe_area.h"

#include "engine/object/register.h"
#include "engine/ui/rectangle.h"
#include "minigames/base/script_table.h"
#include "minigames/lua/lua_vm_manager.h"

namespace global {

using namespace scenix;

namespace {

constexpr Vector2 kBoxSize{720, 1280};
constexpr char kSafeAreaModule[] = "zerk_screen_safearea";

}  // namespace

std::optional<ValueList> ScreenSafeAera::CallFun(const std::string& luaName,
                                                 const std::string& luaFunc) {
  const auto manager = zerk::MiniGameBase::LuaVmManager::Instance();
  LuaEnv* environment = manager ? Druv::Script::LuaEnvHandle::Of(manager->GetLuaEnv()) : nullptr;
  if (environment == nullptr) return std::nullopt;
  const LuaFunction function =
      zerk::FindFunction(zerk::RequireTable(*environment, luaName), luaFunc);
  if (!function) throw Error(Format("the module {0} has no function {1}", luaName, luaFunc));
  return function.CallAll({});
}

void ScreenSafeAera::OnScreenSizeChanged(const Value&, const Value&, const Value&) {
  const auto answer = CallFun("screen_util", "IsFoldableScreen");
  if (!answer || answer->empty()) return;
  if (answer->front().ToBool() || answer->front().ToDouble() != 0)
    RTFSetHalfScreen();
  else
    RTFSetFullScreen();
}

void ScreenSafeAera::RTFSetHalfScreen() {
  s_rt->SetAnchors(Vector2(0.5f), Vector2(0.5f));
  s_rt->SetSizeDelta(kBoxSize);
}

void ScreenSafeAera::RTFSetFullScreen() {
  const Vector2 position = s_rt->GetAnchoredPosition();
  s_rt->SetAnchors({0, 0}, {1, 1});
  s_rt->SetOffsetMin({0, 0});
  s_rt->SetOffsetMax({0, 0});
  s_rt->SetAnchoredPosition(position);
}

void ScreenSafeAera::Awake() {
  Instance = this;
}

void ScreenSafeAera::Start() {
  s_rt = UIRectangle::Of(this);
  CallFun(kSafeAreaModule, "Init");
  OnScreenSizeChanged({}, {}, {});
}

void ScreenSafeAera::OnDestroy() {
  CallFun(kSafeAreaModule, "Dispose");
}

namespace {
const auto kSafeArea = Register<ScreenSafeAera, Component>()
                           .Field<&ScreenSafeAera::Instance>()
                           .Field<&ScreenSafeAera::s_rt>()
                           .Method<&ScreenSafeAera::CallFun>()
                           .Method<&ScreenSafeAera::OnScreenSizeChanged>()
                           .Method<&ScreenSafeAera::RTFSetHalfScreen>()
                           .Method<&ScreenSafeAera::RTFSetFullScreen>();
}

}  // namespace global
