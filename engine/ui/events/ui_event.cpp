/*
 * Raises widget events in two stages: first the calls stored as data, each finding its method by
 * name on its target, then the listeners added at run time. One way of raising guards each stored
 * call separately, the other lets the first failure out to the caller. The templates are defined
 * here, so the explicit instantiations and the registrations below them have to cover the same
 * argument types.
 */
#include "engine/ui/events/ui_event.h"

#include "engine/base/guard.h"
#include "engine/base/walk.h"
#include "engine/object/register.h"
#include "engine/ui/events/pointer_event.h"

namespace scenix {

namespace {

// A target that is gone makes the call do nothing, while a missing method is an error. The name is
// looked up at each raise, so a changed target or method name takes effect at the next one.
void Call(const StoredCall& call, const ValueList& offered) {
  Object* target = call.target.Get();
  if (target == nullptr) return;
  const MethodInfo* method = target->GetClass()->FindMethod(call.method);
  if (method == nullptr) {
    throw Error(Format("an event can't call {0} of {1}: a {2} has no such method", call.method,
                       target->GetName(), target->GetClass()->GetFullName()));
  }
  // Stored arguments win over offered ones. A method without parameters gets the empty stored
  // list, so a bool event can call a method that takes nothing.
  const bool takesOffered = call.arguments.empty() && !method->type->parameters.empty();
  method->Call(method->isStatic ? nullptr : target, takesOffered ? offered : call.arguments);
}

}  // namespace

template <class... A>
void UIEvent<A...>::Invoke(A... arguments) {
  for (const StoredCall& call : Walk(calls)) {
    Guard([&] { Call(call, {ToValue(arguments)...}); }, call.target.Get());
  }
  listeners_(arguments...);
}

template <class... A>
void UIEvent<A...>::InvokeToCaller(A... arguments) {
  // Without a guard, an error in a stored call skips the remaining stored calls and all of the
  // listeners.
  for (const StoredCall& call : Walk(calls)) Call(call, {ToValue(arguments)...});
  listeners_.RaiseToCaller(arguments...);
}

// A new argument type needs a line here, else its Invoke and InvokeToCaller don't link, and one in
// kEvents to get a name for scripts.
template class UIEvent<>;
template class UIEvent<bool>;
template class UIEvent<int>;
template class UIEvent<float>;
template class UIEvent<Vector2>;
template class UIEvent<std::string>;
template class UIEvent<std::string, int>;
template class UIEvent<PointerData>;

namespace {

template <class... A>
bool RegisterEvent(std::string_view name) {
  using E = UIEvent<A...>;
  Register<E>(name)
      .template Field<&E::calls>("calls")
      .template MethodNamed<&E::AddListener>("AddListener")
      .template MethodNamed<&E::RemoveListener>("RemoveListener")
      .template MethodNamed<&E::RemoveAllListeners>("RemoveAllListeners")
      .template MethodNamed<&E::Invoke>("Invoke");
  return true;
}

const auto kCall = Register<StoredCall>()
                       .Field<&StoredCall::target>()
                       .Field<&StoredCall::method>()
                       .Field<&StoredCall::arguments>();
const bool kEvents[] = {RegisterEvent<>("scenix.UIEvent"),
                        RegisterEvent<bool>("scenix.UIBoolEvent"),
                        RegisterEvent<int>("scenix.UIIntEvent"),
                        RegisterEvent<float>("scenix.UIFloatEvent"),
                        RegisterEvent<Vector2>("scenix.UIVectorEvent"),
                        RegisterEvent<std::string>("scenix.UITextEvent"),
                        RegisterEvent<std::string, int>("scenix.UITextAndIntEvent"),
                        RegisterEvent<PointerData>("scenix.UIPointerEvent")};

}  // namespace

}  // namespace scenix
