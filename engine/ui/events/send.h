#pragma once

#include "engine/base/guard.h"
#include "engine/ui/element.h"
#include "engine/ui/events/pointer_event.h"

namespace scenix {

// Tells the active and enabled handlers on one object. An error that leaves one is logged. False
// when there is none, or no object.
//
//   SendEvent(button, &ClickHandler::OnPointerClick, std::make_shared<PointerEvent>());
template <class Handler>
bool SendEvent(const Ref<SceneObject>& object, void (Handler::*method)(const PointerData&),
               const PointerData& event) {
  const SceneObject* target = object.Get();
  if (target == nullptr) return false;
  bool any = false;
  ForEachEnabled<Handler>(*target, [&](Handler& handler) {
    any = true;
    Guard([&] { (handler.*method)(event); }, target);
  });
  return any;
}

// The nearest object from this one upward that has such a handler.
template <class Handler>
Ref<SceneObject> FindHandler(Ref<SceneObject> object) {
  for (; object; object = object->GetParent()) {
    bool any = false;
    ForEachEnabled<Handler>(*object, [&](Handler&) { any = true; });
    if (any) return object;
  }
  return nullptr;
}

}  // namespace scenix
