/*
 * Keeps a list of weighted members and reduces it to one sphere that a camera can frame. The list
 * may hold members whose target has ended or whose weight is zero; they keep their index and are
 * passed over when the sphere is computed. The registrations at the end enter the fields and the
 * editing methods with the class.
 */
#include "engine/rig/target_group.h"

#include <algorithm>

#include "engine/object/register.h"

namespace scenix {

void TargetGroup::AddMember(Ref<Transform> target, float weight, float radius) {
  members.push_back({target, weight, radius});
}

void TargetGroup::RemoveMember(Ref<Transform> target) {
  if (const int index = FindMember(target); index >= 0) members.erase(members.begin() + index);
}

int TargetGroup::FindMember(Ref<Transform> target) const {
  for (size_t i = 0; i < members.size(); ++i) {
    if (members[i].target == target) return static_cast<int>(i);
  }
  return -1;
}

// Takes two passes, because each reach is measured from the finished centre. Members at x = -4 and
// 4 with weights 1 and 3 and radius 1 give the centre 2 and the radius max(6 + 1, 2 + 1) = 7.
std::optional<TargetGroup::Sphere> TargetGroup::GetSphere() const {
  // Both passes must leave out the same members, else the sphere would make room for one that had
  // no say in its centre.
  const auto counts = [](const Member& member) { return member.target && member.weight > 0; };
  Vector3 sum{0};
  float weights = 0;
  for (const Member& member : members) {
    if (!counts(member)) continue;
    sum += member.target->GetPosition() * member.weight;
    weights += member.weight;
  }
  // Only positive weights were added, so zero means that no member counted, and the division below
  // would have no meaning.
  if (weights == 0) return std::nullopt;
  Sphere sphere{sum / weights, 0};
  for (const Member& member : members) {
    if (!counts(member)) continue;
    // The weight moves the centre but doesn't scale the reach: a light member is still wholly
    // inside.
    const float reach = glm::distance(member.target->GetPosition(), sphere.center) + member.radius;
    sphere.radius = std::max(sphere.radius, reach);
  }
  return sphere;
}

namespace {
using Member = TargetGroup::Member;
const auto kMember =
    Register<Member>().Field<&Member::target>().Field<&Member::weight>().Field<&Member::radius>();
const auto kGroup = Register<TargetGroup, Component>()
                        .Field<&TargetGroup::members>()
                        .Property<&TargetGroup::IsEmpty>()
                        .Method<&TargetGroup::AddMember>()
                        .Method<&TargetGroup::RemoveMember>()
                        .Method<&TargetGroup::FindMember>();
}  // namespace

}  // namespace scenix
