/*
 * Steers what the camera keeps in frame by writing weights and radii into the members of a target
 * group. Add makes something a member, and the focus methods go through SetFocuse to SetWeight,
 * which overwrites that member. A focus lasts until another call writes the values, so Recover has
 * to follow it. Stop ends a battle's use of the group by emptying it down to its center.
 */
#include "battle/presentation/stage/lensrig_controller.h"

#include "battle/playback/actors/battle_actor_node.h"
#include "engine/base/log.h"
#include "engine/object/register.h"
#include "engine/rig/camera_rig.h"

namespace Druv::Battle {

using scenix::TargetGroup;

void LensrigController::Add(Node node) {
  if (node) Add(node->GetTransform(), defualt->radius);
}

void LensrigController::Add(Target _node, float _radius) {
  if (targetGroup) targetGroup->AddMember(_node, defualt->weight, _radius);
}

void LensrigController::SetWeight(Target _target, float _weight, float _radius) {
  if (!targetGroup || targetGroup->IsEmpty())
    return scenix::Log::Error("LensrigTargetGroup目标组为空");
  // Index 0 is a member too; only a negative one means that the target was not found.
  if (const int index = targetGroup->FindMember(_target); index >= 0) {
    targetGroup->members[static_cast<size_t>(index)] = {_target, _weight, _radius};
  }
}

// A null node ends here, so even an empty group is not reported then.
void LensrigController::SetFocuse(Node node, const FoucesInfo& _info) {
  if (node) SetWeight(node->GetTransform(), _info.weight, _info.radius);
}

// With the defaults the attacker's weight stays at 1 and only the radius grows, from 0.5 to 2; the
// defender and the skill gain weight as well.
void LensrigController::AttackFouces(Node node) {
  SetFocuse(node, *attacker);
}

void LensrigController::DefendFouces(Node node) {
  SetFocuse(node, *defender);
}

void LensrigController::SkillFouces(Node node) {
  SetFocuse(node, *skill);
}

// Also resets a radius that was passed to Add, and the member "Center".
void LensrigController::Recover() {
  if (!targetGroup) return;
  for (TargetGroup::Member& member : targetGroup->members) {
    member.weight = defualt->weight;
    member.radius = defualt->radius;
  }
}

void LensrigController::Stop() {
  if (!targetGroup) return;
  // Members whose target is gone are removed too, and that test has to come before the name is
  // read.
  std::erase_if(targetGroup->members, [](const TargetGroup::Member& member) {
    return !member.target || member.target->GetName() != "Center";
  });
  scenix::Log::Info("清理LensrigTargetGroup");
}

namespace {
using Rig = LensrigController;
const auto kFoucesInfo = scenix::Register<FoucesInfo>()
                             .Constructor<float, float>()
                             .Field<&FoucesInfo::weight>()
                             .Field<&FoucesInfo::radius>();
const auto kRig = scenix::Register<Rig, scenix::Component>()
                      .Field<&Rig::defualt>()
                      .Stored()
                      .Field<&Rig::attacker>()
                      .Stored()
                      .Field<&Rig::defender>()
                      .Stored()
                      .Field<&Rig::skill>()
                      .Stored()
                      .Field<&Rig::targetGroup>()
                      .Field<&Rig::lineRate>()
                      .Field<&Rig::impluseSource>()
                      .Method<scenix::Overload<void(Rig::Node)>(&Rig::Add)>()
                      .Method<scenix::Overload<void(Rig::Target, float)>(&Rig::Add)>()
                      .Method<&Rig::SetWeight>()
                      .Method<&Rig::SetFocuse>()
                      .Method<&Rig::AttackFouces>()
                      .Method<&Rig::DefendFouces>()
                      .Method<&Rig::SkillFouces>()
                      .Method<&Rig::Recover>()
                      .Method<&Rig::Stop>();
}  // namespace

}  // namespace Druv::Battle
