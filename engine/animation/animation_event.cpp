/*
 * Turns an event into calls on the components of an object. Each component's class is searched for
 * a method of the event's name, and the type of its first parameter decides which of the event's
 * values it gets. Each call has its own guard, so an error in one receiver doesn't keep the event
 * from the next.
 */
#include "engine/animation/animation_event.h"

#include <vector>

#include "engine/base/guard.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"

namespace scenix {

namespace {

std::vector<Value> ArgumentsFor(const MethodInfo& method, const AnimationEvent& event) {
  if (method.type->parameters.empty()) return {};
  const TypeInfo& wanted = *method.type->parameters.front().type;
  using Form = TypeInfo::Form;
  if (wanted.form == Form::Text || wanted.form == Form::TextView) return {event.stringParameter};
  if (wanted.form == Form::Float || wanted.form == Form::Double) return {event.floatParameter};
  // Float and double are dealt with above, so this decides for the other numbers.
  if (wanted.IsNumber()) return {event.intParameter};
  return {ToValue(event)};
}

const auto kEvent = Register<AnimationEvent>()
                        .Field<&AnimationEvent::time>()
                        .Field<&AnimationEvent::functionName>()
                        .Field<&AnimationEvent::stringParameter>()
                        .Field<&AnimationEvent::floatParameter>()
                        .Field<&AnimationEvent::intParameter>();

}  // namespace

void AnimationEvent::SendTo(const Ref<SceneObject>& receiver) const {
  if (!receiver) return;
  bool isTaken = false;
  for (const Ref<Component>& each : receiver->GetComponents(ClassOf<Component>())) {
    Object* component = each.Get();
    // A receiver called earlier in this loop may have destroyed this component.
    if (component == nullptr) continue;
    const MethodInfo* method = component->GetClass()->FindMethod(functionName);
    if (method == nullptr) continue;
    // Set before the call, so a method that fails still counts as having taken the event.
    isTaken = true;
    Guard([&] { method->Call(component, ArgumentsFor(*method, *this)); }, component);
  }
  if (!isTaken) {
    Log::Error("no component of {0} takes the animation event {1}", receiver->GetName(),
               functionName);
  }
}

}  // namespace scenix
