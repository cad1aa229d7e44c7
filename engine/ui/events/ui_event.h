#pragma once

#include <memory>
#include <string>
#include <vector>

#include "engine/base/event.h"
#include "engine/object/value.h"

namespace scenix {

// A listener that is stored with a scene or template: a method of an object, by name. It gets its
// `arguments` when it has any, else those of the event if it takes them.
struct StoredCall {
  Ref<Object> target;
  std::string method;
  ValueList arguments;
};

// An event of a widget, as an object that scripts can hold, listen to, raise and replace. A
// listener that fails is logged, and the others go on.
template <class... A>
class UIEvent {
 public:
  void AddListener(const Delegate<void(A...)>& listener) { listeners_.Add(listener); }
  void RemoveListener(const Delegate<void(A...)>& listener) { listeners_.Remove(listener); }
  void RemoveAllListeners() { listeners_.Clear(); }  // the stored calls stay

  // The stored calls first.
  void Invoke(A... arguments);
  // Here a failing listener ends the call, and its failure reaches the caller.
  void InvokeToCaller(A... arguments);

  std::vector<StoredCall> calls;

 private:
  Event<A...> listeners_;
};

// How widgets hold their events; register the field with Stored(). ui_event.cpp lists the
// argument types that there are.
//
//   WidgetEvent<bool> onValueChanged = MakeEvent<bool>();
template <class... A>
using WidgetEvent = SharedRef<UIEvent<A...>>;

template <class... A>
WidgetEvent<A...> MakeEvent() {
  return std::make_shared<UIEvent<A...>>();
}

// Scripts can take an event away, also while it is raised.
template <class... A>
void Raise(WidgetEvent<A...> event, std::type_identity_t<A>... arguments) {
  if (event != nullptr) event->Invoke(std::move(arguments)...);
}

template <class... A>
void RaiseToCaller(WidgetEvent<A...> event, std::type_identity_t<A>... arguments) {
  if (event != nullptr) event->InvokeToCaller(std::move(arguments)...);
}

}  // namespace scenix
