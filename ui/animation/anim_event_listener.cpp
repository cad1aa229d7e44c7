/*
 * Connects callbacks to moments of animation clips. AddEvent files a callback in eventsMap under a
 * key made of clip, time and this listener's instance id, and puts an event with that key on the
 * clip. When the clip plays past it, OnAnimEvent looks the key up and invokes the entry; keys of
 * other listeners on a shared clip aren't found and do nothing. Removing changes the map but not
 * the clip. Awake has to find the animator before the first event is added.
 */
#include "ui/animation/anim_event_listener.h"

#include "engine/animation/animation_clip.h"
#include "engine/base/log.h"
#include "engine/base/walk.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"

namespace Druv::Script {

using Self = AnimEventListener;
using scenix::Ref;

Self::AnimEvent::AnimEvent(const Callback& callback) {
  AddListener(callback);
}
void Self::AnimEvent::AddListener(const Callback& callback) {
  m_voidEvent.Add(callback);
}
void Self::AnimEvent::RemoveListener(const Callback& callback) {
  m_voidEvent.Remove(callback);
}
void Self::AnimEvent::RemoveAllListeners() {
  m_voidEvent.Clear();
}
void Self::AnimEvent::Invoke() {
  m_voidEvent();
}

Ref<Self> Self::Get(Ref<scenix::SceneObject> go) {
  if (!go) return nullptr;
  const Ref<Self> listener = go->GetComponent<Self>();
  return listener ? listener : go->AddComponent<Self>();
}

bool Self::AddEvent(const std::string& animName, float time, const Callback& callback) {
  const std::string key = GetAnimEventName(animName, time);
  // A known key has had its event put on the clip, so the callback only joins the entry. This
  // holds after ClearEventsMap too, which keeps the entries.
  if (const auto* known = eventsMap.Find(key)) {
    (*known)->AddListener(callback);
    return true;
  }
  const auto entry = std::make_shared<AnimEvent>(callback);
  // RemoveEvent compares this name, as the key alone can't tell where the clip's name ends.
  entry->animName = animName;
  entry->animEventname = key;
  return AddToClip(animName, key, time, entry);
}

bool Self::AddToClip(const std::string& animName, const std::string& animEventName, float time,
                     const scenix::SharedRef<AnimEvent>& eventParam) {
  if (!eventParam) throw scenix::NullReference("there is no event to add to " + animName);
  for (const Ref<scenix::AnimationClip>& clip : animator->controller->GetClips()) {
    if (clip->GetName() != animName) continue;
    // Set only once the clip is found, so a failed call leaves no entry behind.
    eventsMap.Set(animEventName, eventParam);
    // One that was removed and is added again is still on the clip.
    const auto isSame = [&](const scenix::AnimationEvent& event) {
      return event.time == time && event.stringParameter == animEventName;
    };
    if (std::ranges::none_of(clip->events, isSame))
      clip->AddEvent({time, "OnAnimEvent", animEventName});
    return true;
  }
  scenix::Log::Warning("not found animation clip #{0}# on GameObject #{1}#", animName, GetName());
  return false;
}

// Clip Attack at 0.5 seconds in a listener with the id 12 gives Attack_0.5_12.
std::string Self::GetAnimEventName(const std::string& animName, float time) const {
  return scenix::Format("{0}_{1}_{2}", animName, time, GetInstanceId());
}

void Self::RemoveIf(const std::function<bool(const std::string&, const AnimEvent&)>& goes) {
  for (const auto& [key, entry] : scenix::Walk(eventsMap)) {
    if (!goes(key, *entry)) continue;
    // Emptied first, because OnAnimEvent may hold a copy of the entry, which outlives the erasing
    // and would keep its callbacks.
    entry->RemoveAllListeners();
    eventsMap.Erase(key);
  }
}

void Self::RemoveEvent(const std::string& animName) {
  RemoveIf([&](const std::string&, const AnimEvent& entry) { return entry.animName == animName; });
}

void Self::RemoveEvent(const std::string& animName, float time) {
  const std::string moment = scenix::Format("{0}_{1}", animName, time);
  RemoveIf([&](const std::string& key, const AnimEvent& entry) {
    // For Attack at 0.5 the closing _ keeps out Attack_0.55_12, and the second test keeps out the
    // entries of a clip that is itself named Attack_0.5.
    return key.starts_with(moment + "_") && entry.animName != moment;
  });
}

void Self::ClearEventsMap() {
  for (const auto& [key, entry] : scenix::Walk(eventsMap)) entry->RemoveAllListeners();
}

void Self::Print() const {
  for (const auto& [key, entry] : scenix::Walk(eventsMap)) scenix::Log::Info("eventName:{0}", key);
}

void Self::OnAnimEvent(const scenix::SharedRef<scenix::AnimationEvent>& animEvent) {
  if (!animEvent) return;
  // The copy outlasts a callback that removes its own event.
  if (const auto* entry = eventsMap.Find(animEvent->stringParameter))
    std::shared_ptr(*entry)->Invoke();
}

void Self::Awake() {
  animator = GetSceneObject()->GetComponent<scenix::Animator>();
}

void Self::OnDestroy() {
  // An entry can be held elsewhere too, so its callbacks are dropped here rather than left to the
  // end of the map.
  ClearEventsMap();
}

namespace {

using Entry = Self::AnimEvent;
const auto kEntry = scenix::Register<Entry>()
                        .Constructor<Self::Callback>()
                        .Field<&Entry::animName>()
                        .Field<&Entry::animEventname>()
                        .Method<&Entry::AddListener>()
                        .Method<&Entry::RemoveListener>()
                        .Method<&Entry::RemoveAllListeners>()
                        .Method<&Entry::Invoke>();
// OnAnimEvent must be registered under the very name that AddToClip writes into the clip's events.
const auto kListener =
    scenix::Register<Self, scenix::Component>()
        .Method<&Self::Get>()
        .Method<&Self::AddEvent>()
        .MethodNamed<&Self::AddToClip>("_AddEvent")
        .Method<&Self::GetAnimEventName>()
        .Method<scenix::Overload<void(const std::string&)>(&Self::RemoveEvent)>()
        .Method<scenix::Overload<void(const std::string&, float)>(&Self::RemoveEvent)>()
        .Method<&Self::ClearEventsMap>()
        .Method<&Self::Print>()
        .Method<&Self::OnAnimEvent>();

}  // namespace

}  // namespace Druv::Script
