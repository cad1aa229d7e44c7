#pragma once

#include <optional>
#include <vector>

#include "engine/scene/transform.h"

namespace scenix {

// What a camera keeps in frame. A member's weight draws the middle towards it, and its radius is
// the room that it wants around itself.
class TargetGroup : public Component {
 public:
  struct Member {
    Ref<Transform> target;
    float weight = 1;
    float radius = 0;
  };
  struct Sphere {
    Vector3 center;
    float radius;
  };

  std::vector<Member> members;

  void AddMember(Ref<Transform> target, float weight, float radius);
  void RemoveMember(Ref<Transform> target);     // its first entry
  int FindMember(Ref<Transform> target) const;  // its index, or -1
  bool IsEmpty() const noexcept { return members.empty(); }

  // Around the members that exist and have weight; none without any.
  std::optional<Sphere> GetSphere() const;
};

}  // namespace scenix
