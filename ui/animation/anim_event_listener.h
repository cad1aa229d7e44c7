#pragma once

#include <functional>
#include <memory>
#include <string>

#include "engine/animation/animation_event.h"
#include "engine/animation/animator.h"
#include "engine/base/event.h"
#include "engine/base/ordered_map.h"

namespace Druv::Script {

// Calls back when its object's animator plays past a time of a clip. Clips are shared and keep the
// events that are added to them, so each listener marks its own and answers only to those.
class AnimEventListener : public scenix::Component {
 public:
  using Callback = scenix::Delegate<void()>;

  // The callbacks of one time of one clip. They may be added and removed from any thread.
  class AnimEvent {
   public:
    explicit AnimEvent(const Callback& callback);
    void AddListener(const Callback& callback);
    void RemoveListener(const Callback& callback);
    void RemoveAllListeners();
    void Invoke();

    std::string animName;
    std::string animEventname;

   private:
    scenix::Event<> m_voidEvent;
  };

  // The object's listener, added when it has none; absent without an object.
  static scenix::Ref<AnimEventListener> Get(scenix::Ref<scenix::SceneObject> go);

  // False, with a warning, when the animator has no such clip. `time` is in seconds.
  bool AddEvent(const std::string& animName, float time, const Callback& callback);
  bool AddToClip(const std::string& animName, const std::string& animEventName, float time,
                 const scenix::SharedRef<AnimEvent>& eventParam);
  std::string GetAnimEventName(const std::string& animName, float time) const;
  void RemoveEvent(const std::string& animName);
  void RemoveEvent(const std::string& animName, float time);
  void ClearEventsMap();  // the entries stay, without callbacks
  void Print() const;

  void OnAnimEvent(
      const scenix::SharedRef<scenix::AnimationEvent>& animEvent);  // clips call it by name

  void Awake() override;
  void OnDestroy() override;

 private:
  void RemoveIf(const std::function<bool(const std::string& key, const AnimEvent&)>& goes);

  scenix::Ref<scenix::Animator> animator;
  scenix::OrderedMap<std::string, scenix::SharedRef<AnimEvent>> eventsMap;
};

}  // namespace Druv::Script
