#pragma once

#include <optional>
#include <string>

#include "engine/object/value.h"
#include "engine/scene/component.h"

namespace scenix {
class UIRectangle;
}

namespace global {

// Fits the rectangle of its object to the phone: a box of a fixed size in the middle when the
// mini-game's scripts say that the screen folds, else all of its parent. Without those scripts it
// changes nothing.
class ScreenSafeAera : public scenix::Component {
 public:
  static inline scenix::Ref<ScreenSafeAera> Instance;  // the one made last
  scenix::Ref<scenix::UIRectangle> s_rt;

  // Calls a function of a module in the mini-game's environment. Nothing when there is no
  // environment; throws Error when there is no such function.
  std::optional<scenix::ValueList> CallFun(const std::string& luaName, const std::string& luaFunc);

  void OnScreenSizeChanged(const scenix::Value& eventName, const scenix::Value& newSize,
                           const scenix::Value& oldSize);
  void RTFSetHalfScreen();
  void RTFSetFullScreen();

  void Awake() override;
  void Start() override;
  void OnDestroy() override;
};

}  // namespace global
