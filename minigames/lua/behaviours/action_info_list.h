#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "engine/animation/animation_event.h"
#include "engine/base/event.h"
#include "engine/base/ordered_map.h"
#include "engine/object/method_shape.h"
#include "engine/physics/contact.h"
#include "engine/scene/component.h"

namespace scenix {
class MeshFilter;
}

namespace global {

struct OrganComponentData {
  std::string componentType = "Unknown";
  std::string tips;
  std::string data;
};

// Marks an object as something that contacts can be told by, and hands the events of its animations
// to a script.
class OrganBaseComponent : public scenix::Component {
 public:
  std::vector<OrganComponentData> componentSet;  // the first one gives it its type
  scenix::Delegate<void(const scenix::AnimationEvent&)> NotifyLuaEventHandler;

  void NotifyLuaEvent(const scenix::AnimationEvent& animationEvent);
};

// Animates an object by showing one mesh after the other, and tells a script of its contacts in
// space. The script chooses what is played.
class ActionInfoList : public scenix::Component, public scenix::ContactReceiver {
 public:
  using Frames = std::vector<scenix::Ref<scenix::Object>>;
  using SceneObjectRef = scenix::Ref<scenix::SceneObject>;
  using Organ = scenix::Ref<OrganBaseComponent>;
  using CollisionData = scenix::SharedRef<scenix::Collision>;
  using ColliderRef = scenix::Ref<scenix::AnyCollider>;
  // The event's name, the two objects, the other's organ, and the collision or the other collider.
  using MemberEvent = scenix::Event<const std::string&, SceneObjectRef, SceneObjectRef, Organ,
                                    CollisionData, ColliderRef>;
  using MemberEventHandler = MemberEvent::Listener;

  struct ActionInfo {
    std::string name;
    Frames frameList;
  };

  // Where the lists of a group are. The first of them to update in a frame moves it on.
  struct ActionFrameInfo {
    float groupId = 0;
    int32_t frameCount = 0;  // the frame of its last step
    int32_t frameIndex = 0;
    float spaceTime = 0;
  };

  std::vector<ActionInfo> actionList;
  MemberEvent OnMemberEvent;
  bool isPlayInBehv = false;
  std::optional<Frames> playingFrames;
  scenix::Ref<scenix::MeshFilter> filter;  // the object's own unless it is set
  float perFrameTime = 0;
  float spaceTime = 0;  // since the last step
  int32_t frameIndex = 0;
  static inline scenix::OrderedMap<int32_t, scenix::SharedRef<ActionFrameInfo>> staticActionInfoSet;
  int32_t groupId = -1;
  bool enableGroupAction = false;
  bool isTriggerCollide = true;
  bool isTriggerCollideByHasOrganBase = false;
  std::vector<std::string> excludeTriggerOrganTypes;

  static void AddGroupId(int32_t groupId);
  static void ClearGroup();
  // Adds the frame's time, and moves the index by the whole steps in it; the rest is dropped. Past
  // the last mesh comes the first. Gives the index as it was.
  int32_t UpdateFrameIndex(scenix::InOut<float> spaceTime, scenix::InOut<int32_t> currentFrameIndex,
                           float perFrameTime) const;

  void RegisterMemberEventHandler(MemberEventHandler handler);
  void UnRegisterMemberEventHandler(MemberEventHandler handler);
  void OnMemberCollisionEnter(SceneObjectRef runner, SceneObjectRef target, Organ targetOrgan,
                              CollisionData otherCollision, ColliderRef otherCollider);
  void OnMemberCollisionExit(SceneObjectRef runner, SceneObjectRef target, Organ targetOrgan,
                             CollisionData otherCollision, ColliderRef otherCollider);
  void OnMemberTriggerEnter(SceneObjectRef runner, SceneObjectRef target, Organ targetOrgan,
                            CollisionData otherCollision, ColliderRef otherCollider);
  bool IsNeedTrigerCollide(const std::string& componentType) const;
  bool IsNeedTrigerComponent(Organ component) const;

  void Update() override;
  bool Hears(scenix::ContactKind kind) const override;
  void OnContact(const scenix::Contact& contact) override;

 private:
  void FollowGroup(ActionFrameInfo& group);
};

}  // namespace global
