/*
 * Plays a list of meshes as a frame animation and passes physics contacts on to registered
 * handlers. Update advances either the component's own clock or, when grouping is enabled and the
 * group exists, a clock kept per group id so that its members show the same frame index. Contacts
 * take a separate path: Hears selects the kinds, OnContact filters by the organ found on the other
 * object, and one shared event carries the result with its kind as a name. The registrations at
 * the end expose fields and methods by name.
 */
#include "minigames/lua/behaviours/action_info_list.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/draw/renderer.h"
#include "engine/frame/time.h"
#include "engine/math/scalar.h"
#include "engine/object/register.h"
#include "engine/physics/colliders.h"
#include "engine/scene/scene_object.h"

namespace global {

using namespace scenix;

namespace {

Ref<Mesh> MeshAt(const ActionInfoList::Frames& frames, int32_t index) {
  // An index outside the list and an entry that is no mesh both give null, so callers may pass any
  // index but can end up showing nothing.
  if (index < 0 || index >= std::ssize(frames)) return nullptr;
  return dynamic_cast<Mesh*>(frames[static_cast<size_t>(index)].Get());
}

}  // namespace

void OrganBaseComponent::NotifyLuaEvent(const AnimationEvent& animationEvent) {
  // Without a handler the event is dropped silently.
  if (NotifyLuaEventHandler) NotifyLuaEventHandler(animationEvent);
}

void ActionInfoList::AddGroupId(int32_t groupId) {
  // A group that exists keeps its clock, so a member joining later does not restart the animation
  // for the others.
  if (staticActionInfoSet.Contains(groupId)) return;
  staticActionInfoSet.Set(groupId, std::make_shared<ActionFrameInfo>());
}

void ActionInfoList::ClearGroup() {
  // Members still set to a group no longer find it and go on with their own clock from the frame
  // they last showed.
  staticActionInfoSet.Clear();
}

int32_t ActionInfoList::UpdateFrameIndex(InOut<float> spaceTime, InOut<int32_t> currentFrameIndex,
                                         float perFrameTime) const {
  // The parameters hide the fields of the same name, so the caller decides whose clock moves; only
  // the length of playingFrames comes from this object. The old index is returned so that the
  // caller can detect a change.
  const int32_t before = currentFrameIndex.value;
  spaceTime.value += Time::Delta();
  const float quotient = spaceTime.value / perFrameTime;
  // A frame time of zero makes the quotient infinite or NaN, which counts as no step. The time
  // then keeps adding up and the index stays.
  const int64_t steps = std::isfinite(quotient) ? FloorToInt(quotient) : 0;
  if (steps <= 0) return before;
  // The remainder is dropped: with 0.1 per frame, 0.13 gives one step and the extra 0.03 is lost,
  // so playback can run slower than the frame time suggests.
  spaceTime.value = 0;
  const int64_t count = playingFrames ? std::ssize(*playingFrames) : 0;
  if (before < count) {
    // Passing the end restarts at 0 and does not carry the excess over: with 4 frames, index 2
    // plus 5 steps gives 0, not 3. An index already past the end, as after a switch to a shorter
    // list, is left as it is.
    currentFrameIndex.value = static_cast<int32_t>(before + steps < count ? before + steps : 0);
  }
  return before;
}

void ActionInfoList::Update() {
  if (!isPlayInBehv || !playingFrames) return;
  if (!filter) filter = GetSceneObject()->GetComponent<MeshFilter>();
  // An id without an entry in the set falls through to the component's own clock below.
  if (const auto* group = enableGroupAction ? staticActionInfoSet.Find(groupId) : nullptr) {
    return FollowGroup(**group);
  }
  const int32_t before = UpdateFrameIndex({spaceTime}, {frameIndex}, perFrameTime);
  // The mesh is set only on a change, so the frame at the starting index is not applied here, and
  // a list of one frame, which wraps from 0 to 0, never touches the filter.
  if (frameIndex != before) filter->SetMesh(MeshAt(*playingFrames, frameIndex));
}

void ActionInfoList::FollowGroup(ActionFrameInfo& group) {
  // Only the first member to get here in a frame moves the clock. If the group last ran in frame
  // 41 and it is now 42, the first caller sees 41 and advances, and the next sees 42 and skips.
  // That first caller's frame time and list length set the pace for the whole group.
  if (std::exchange(group.frameCount, Time::FrameCount()) != Time::FrameCount()) {
    UpdateFrameIndex({group.spaceTime}, {group.frameIndex}, perFrameTime);
  }
  // Each member compares the group's index with the one it last showed, so it catches up even when
  // another member moved the clock. A member with 3 frames gets a null mesh when the group stands
  // at 5.
  if (std::exchange(frameIndex, group.frameIndex) != group.frameIndex) {
    filter->sharedMesh = MeshAt(*playingFrames, frameIndex);
  }
}

void ActionInfoList::RegisterMemberEventHandler(MemberEventHandler handler) {
  OnMemberEvent.Add(std::move(handler));
}

void ActionInfoList::UnRegisterMemberEventHandler(MemberEventHandler handler) {
  OnMemberEvent.Remove(handler);
}

void ActionInfoList::OnMemberCollisionEnter(SceneObjectRef runner, SceneObjectRef target,
                                            Organ targetOrgan, CollisionData otherCollision,
                                            ColliderRef otherCollider) {
  // All three kinds go through the same event, and handlers tell them apart by this first
  // argument.
  OnMemberEvent.RaiseToCaller("OnCollisionEnter", runner, target, targetOrgan, otherCollision,
                              otherCollider);
}

void ActionInfoList::OnMemberCollisionExit(SceneObjectRef runner, SceneObjectRef target,
                                           Organ targetOrgan, CollisionData otherCollision,
                                           ColliderRef otherCollider) {
  OnMemberEvent.RaiseToCaller("OnCollisionExit", runner, target, targetOrgan, otherCollision,
                              otherCollider);
}

void ActionInfoList::OnMemberTriggerEnter(SceneObjectRef runner, SceneObjectRef target,
                                          Organ targetOrgan, CollisionData otherCollision,
                                          ColliderRef otherCollider) {
  OnMemberEvent.RaiseToCaller("OnTriggerEnter", runner, target, targetOrgan, otherCollision,
                              otherCollider);
}

bool ActionInfoList::IsNeedTrigerCollide(const std::string& componentType) const {
  // The list names the types to leave out, so an empty list lets every type through.
  return std::ranges::count(excludeTriggerOrganTypes, componentType) == 0;
}

bool ActionInfoList::IsNeedTrigerComponent(Organ component) const {
  // Only the first entry of the component set decides. A missing organ or an empty set has no type
  // to exclude and passes.
  return !component || component->componentSet.empty() ||
         IsNeedTrigerCollide(component->componentSet.front().componentType);
}

bool ActionInfoList::Hears(ContactKind kind) const {
  return isTriggerCollide &&
         (kind == ContactKind::CollisionEnter || kind == ContactKind::CollisionExit ||
          kind == ContactKind::TriggerEnter);
}

void ActionInfoList::OnContact(const Contact& contact) {
  const SceneObjectRef target = contact.other->GetSceneObject();
  // The search goes up the hierarchy, so a collider on a child object counts for the organ above
  // it. Without an organ the contact is still reported, unless isTriggerCollideByHasOrganBase
  // requires one.
  const Organ organ = target->GetComponentInParent<OrganBaseComponent>();
  if ((isTriggerCollideByHasOrganBase && !organ) || !IsNeedTrigerComponent(organ)) return;
  // Triggers carry the collider and no collision data, collisions the reverse, so handlers must
  // expect null in one of the two. The last branch treats every remaining kind as an exit; a kind
  // added to Hears needs its own branch here.
  if (contact.kind == ContactKind::TriggerEnter)
    OnMemberTriggerEnter(GetSceneObject(), target, organ, nullptr, contact.other);
  else if (contact.kind == ContactKind::CollisionEnter)
    OnMemberCollisionEnter(GetSceneObject(), target, organ, contact.collision, nullptr);
  else
    OnMemberCollisionExit(GetSceneObject(), target, organ, contact.collision, nullptr);
}

namespace {

using List = ActionInfoList;

const auto kData = Register<OrganComponentData>()
                       .Field<&OrganComponentData::componentType>()
                       .Field<&OrganComponentData::tips>()
                       .Field<&OrganComponentData::data>();

const auto kOrgan = Register<OrganBaseComponent, Component>()
                        .Field<&OrganBaseComponent::componentSet>()
                        .Field<&OrganBaseComponent::NotifyLuaEventHandler>()
                        .Method<&OrganBaseComponent::NotifyLuaEvent>();

const auto kAction = Register<List::ActionInfo>()
                         .Field<&List::ActionInfo::name>()
                         .Field<&List::ActionInfo::frameList>();

const auto kGroup = Register<List::ActionFrameInfo>()
                        .Field<&List::ActionFrameInfo::groupId>()
                        .Field<&List::ActionFrameInfo::frameCount>()
                        .Field<&List::ActionFrameInfo::frameIndex>()
                        .Field<&List::ActionFrameInfo::spaceTime>();

// A new field or method that is to be reachable by name has to be added to this list. Hears,
// OnContact and FollowGroup are not in it.
const auto kList = Register<List, Component>()
                       .Field<&List::actionList>()
                       .Field<&List::OnMemberEvent>()
                       .Field<&List::isPlayInBehv>()
                       .Field<&List::playingFrames>()
                       .Field<&List::filter>()
                       .Field<&List::perFrameTime>()
                       .Field<&List::spaceTime>()
                       .Field<&List::frameIndex>()
                       .Field<&List::staticActionInfoSet>()
                       .Field<&List::groupId>()
                       .Field<&List::enableGroupAction>()
                       .Field<&List::isTriggerCollide>()
                       .Field<&List::isTriggerCollideByHasOrganBase>()
                       .Field<&List::excludeTriggerOrganTypes>()
                       .Method<&List::AddGroupId>()
                       .Method<&List::ClearGroup>()
                       .Method<&List::UpdateFrameIndex>()
                       .Method<&List::RegisterMemberEventHandler>()
                       .Method<&List::UnRegisterMemberEventHandler>()
                       .Method<&List::OnMemberCollisionEnter>()
                       .Method<&List::OnMemberCollisionExit>()
                       .Method<&List::OnMemberTriggerEnter>()
                       .Method<&List::IsNeedTrigerCollide>()
                       .Method<&List::IsNeedTrigerComponent>()
                       .Method<&List::Update>();

}  // namespace

}  // namespace global
