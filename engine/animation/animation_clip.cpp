/*
 * Applies curves to the fields of objects and sends timed events. Play samples the channels at the
 * end of its time step and then collects, sorts and sends the events of that step, so receivers
 * find the new pose. Sample resolves the class and field names into a table that the objects
 * playing the clip share, but looks up the object and component anew in each call.
 */
#include "engine/animation/animation_clip.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "engine/animation/applied_handler.h"
#include "engine/base/log.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"

namespace scenix {

namespace {

using Form = TypeInfo::Form;

constexpr std::string_view kActive = "active";
// A flag has no values in between, so a curve turns it on from here upward: 0.5 is on, 0.49 is
// off.
constexpr float kFlagThreshold = 0.5f;

// What passes here goes to Move, which handles one bool or at most four floats. A form added here
// must fit that.
bool CanMove(const FieldInfo& field) {
  if (field.isStatic || field.isReadOnly) return false;
  const Form form = field.type->form;
  return form == Form::Bool || form == Form::Float || form == Form::Vector2 ||
         form == Form::Vector3 || form == Form::Vector4 || form == Form::Color;
}

// These two go past Value, which would allocate for each vector in each frame.
void Read(const FieldInfo& field, Object* object, void* value) {
  // A getter may fill `value` or return another place. Only the second needs the copy.
  const void* from =
      field.address != nullptr ? field.address(object) : field.getter(object, nullptr, value);
  if (from != value) std::memcpy(value, from, field.type->size);
}

void Write(const FieldInfo& field, Object* object, void* value) {
  if (field.address != nullptr)
    std::memcpy(field.address(object), value, field.type->size);
  else
    field.setter(object, &value, nullptr);
}

void Move(const FieldInfo& field, Object* object, const std::vector<Curve>& curves, float time) {
  if (field.type->form == Form::Bool) {
    bool flag = curves.front().Evaluate(time) >= kFlagThreshold;
    return Write(field, object, &flag);
  }
  float numbers[4];
  // The write replaces the whole value, so the old one is read first. With the curves {{},
  // falling}, a position (7, 0, 9) keeps its 7 and 9 and gets a new y.
  Read(field, object, numbers);
  for (size_t i = 0; i < std::min(curves.size(), std::size(numbers)); ++i) {
    if (!curves[i].keys.empty()) numbers[i] = curves[i].Evaluate(time);
  }
  Write(field, object, numbers);
}

const auto kChannel = Register<AnimationChannel>()
                          .Field<&AnimationChannel::path>()
                          .Field<&AnimationChannel::component>()
                          .Field<&AnimationChannel::property>()
                          .Field<&AnimationChannel::curves>();
const auto kAnimationClip = Register<AnimationClip, DataAsset>()
                                .Field<&AnimationClip::channels>()
                                .Field<&AnimationClip::events>()
                                .Field<&AnimationClip::loop>()
                                .Field<&AnimationClip::duration>()
                                .Property<&AnimationClip::GetLength>("length")
                                .Method<&AnimationClip::AddEvent>()
                                .Method<&AnimationClip::Sample>();

}  // namespace

float AnimationClip::GetLength() const {
  if (duration > 0) return duration;
  float length = 0;
  for (const AnimationChannel& channel : channels) {
    for (const Curve& curve : channel.curves) length = std::max(length, curve.GetEndTime());
  }
  for (const AnimationEvent& event : events) length = std::max(length, event.time);
  return length;
}

AnimationClip::Target AnimationClip::Resolve(const AnimationChannel& channel) const {
  // The object's flag isn't a field, so its target stays empty and Sample recognises it by the
  // property's name.
  if (channel.property == kActive) return {};
  const Class* type =
      channel.component.empty() ? &ClassOf<Transform>() : Class::Find(channel.component);
  const FieldInfo* field = type == nullptr ? nullptr : type->FindField(channel.property);
  if (field != nullptr && CanMove(*field)) return {type, field};
  Log::Error("the clip {0} can't move \"{1}\" of \"{2}\"", GetName(), channel.property,
             channel.component);
  return {};
}

void AnimationClip::Sample(const Ref<SceneObject>& root, float time) const {
  // Resolving happens when the counts differ, not in each frame, so a wrong name isn't logged
  // again with every sample.
  if (targets_.size() != channels.size()) {
    targets_.clear();
    for (const AnimationChannel& channel : channels) targets_.push_back(Resolve(channel));
  }
  // The root is tested in each round because a setter, a handler or SetActive can run code that
  // destroys it.
  for (size_t i = 0; i < channels.size() && root; ++i) {
    const AnimationChannel& channel = channels[i];
    const Ref<Transform> place = root->GetTransform()->Find(channel.path);
    if (!place || channel.curves.empty()) continue;
    const auto [type, field] = targets_[i];
    if (field != nullptr && channel.component.empty()) {
      Move(*field, place.Get(), channel.curves, time);
    } else if (field != nullptr) {
      const Ref<Component> component = place->GetSceneObject()->GetComponent(*type);
      if (component) Move(*field, component.Get(), channel.curves, time);
      // A dynamic_cast of null is null, so a missing component passes. A handler is told after
      // each channel that names its component.
      if (auto* handler = dynamic_cast<AnimationAppliedHandler*>(component.Get())) {
        handler->OnDidApplyAnimationProperties();
      }
    } else if (channel.property == kActive) {
      place->GetSceneObject()->SetActive(channel.curves.front().Evaluate(time) >= kFlagThreshold);
    }
  }
}

void AnimationClip::Play(const Ref<SceneObject>& root, double from, double to) const {
  const double length = GetLength();
  // A loop without length would divide by zero below, so it is treated as a clip that doesn't
  // loop.
  const bool loops = loop && length > 0;
  Sample(root, static_cast<float>(loops ? std::fmod(to, length) : std::min(to, length)));

  // Collected first: a receiver may add events.
  std::vector<std::pair<double, AnimationEvent>> due;
  for (const AnimationEvent& event : events) {
    double time = std::min<double>(event.time, length);
    // Moves the event to its first pass that isn't before `from`. With length 2, an event at 0.5
    // and `from` 3, ceil(2.5 / 2) is 2 and the time becomes 4.5.
    if (loops) time += std::max(0.0, std::ceil((from - time) / length)) * length;
    const bool isAtEnd = !loops && time == length && length > 0;
    // At the end the borders change places: with length 1, the step from 0.75 to 1 sends an event
    // at 1, and a step from 1 to 1.25 doesn't send it again.
    if (isAtEnd ? from < time && time <= to : from <= time && time < to) {
      due.emplace_back(time, event);
    }
  }
  // The sort is stable, so events of the same time go out in the order of the list.
  std::ranges::stable_sort(due, {}, [](const auto& each) { return each.first; });
  for (const auto& [time, event] : due) event.SendTo(root);
}

}  // namespace scenix
