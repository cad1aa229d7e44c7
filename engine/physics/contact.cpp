#include "engine/physics/contact.h"

#include "engine/object/register.h"
#include "engine/physics/colliders.h"
#include "engine/scene/scene_object.h"

namespace scenix {

std::string_view GetCallbackName(ContactKind kind) noexcept {
  static constexpr std::string_view kNames[] = {
      "OnCollisionEnter",  "OnCollisionExit",   "OnCollisionStay", "OnCollisionEnter2D",
      "OnCollisionExit2D", "OnCollisionStay2D", "OnTriggerEnter",  "OnTriggerExit",
      "OnTriggerStay",     "OnTriggerEnter2D",  "OnTriggerExit2D", "OnTriggerStay2D"};
  return kNames[static_cast<size_t>(kind)];
}

std::string ToText(const ContactPoint& contact) {
  return Format("({0:F2}, {1:F2}, {2:F2})", contact.point.x, contact.point.y, contact.point.z);
}

namespace {

const auto kPoint =
    Register<ContactPoint>().Field<&ContactPoint::point>().Field<&ContactPoint::normal>();
const auto kCollision = Register<Collision>()
                            .Field<&Collision::collider>()
                            .Field<&Collision::sceneObject>()
                            .Field<&Collision::relativeVelocity>()
                            .Field<&Collision::contacts>();

}  // namespace

}  // namespace scenix
