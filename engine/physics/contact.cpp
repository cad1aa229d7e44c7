/*
 * Carries each contact from Tell to the receiver's OnContact by way of a separate callback for its
 * kind, so that scripts can replace one kind without touching the others. The callbacks take only
 * what a script needs, a Collision or the other collider, and put the Contact together again from
 * that. The same twelve kinds appear in the enum, the names, the switch and the steps, which have
 * to agree.
 */
#include "engine/physics/contact.h"

#include "engine/object/register.h"
#include "engine/physics/colliders.h"
#include "engine/scene/scene_object.h"

namespace scenix {

std::string_view GetCallbackName(ContactKind kind) noexcept {
  // Indexed by the kind's value, so the order must be that of the enum: TriggerEnter2D is 9 and
  // gives "OnTriggerEnter2D". IsStay and IsTrigger rely on that order too.
  static constexpr std::string_view kNames[] = {
      "OnCollisionEnter",  "OnCollisionExit",   "OnCollisionStay", "OnCollisionEnter2D",
      "OnCollisionExit2D", "OnCollisionStay2D", "OnTriggerEnter",  "OnTriggerExit",
      "OnTriggerStay",     "OnTriggerEnter2D",  "OnTriggerExit2D", "OnTriggerStay2D"};
  return kNames[static_cast<size_t>(kind)];
}

// Shows the point with two decimals and leaves out the normal.
std::string ToText(const ContactPoint& contact) {
  return Format("({0:F2}, {1:F2}, {2:F2})", contact.point.x, contact.point.y, contact.point.z);
}

template <ContactKind Kind>
void ContactReceiver::OnCollision(const SharedRef<Collision>& collision) {
  // The other collider is read from the collision, so `collision` must not be null here, and the
  // `other` of the Contact given to Tell is not used.
  OnContact({Kind, collision->collider, collision});
}

template <ContactKind Kind>
void ContactReceiver::OnTrigger(Ref<AnyCollider> other) {
  // A trigger has no collision details, so receivers must check the kind or the pointer before
  // they read them.
  OnContact({Kind, other, nullptr});
}

// Chooses the instance for a kind known only at run time: collision kinds hand on the Collision,
// trigger kinds the other collider. It doesn't ask Hears, so that is up to the caller.
void ContactReceiver::Tell(const Contact& contact) {
  using enum ContactKind;
  switch (contact.kind) {
    case CollisionEnter:
      return OnCollision<CollisionEnter>(contact.collision);
    case CollisionExit:
      return OnCollision<CollisionExit>(contact.collision);
    case CollisionStay:
      return OnCollision<CollisionStay>(contact.collision);
    case CollisionEnter2D:
      return OnCollision<CollisionEnter2D>(contact.collision);
    case CollisionExit2D:
      return OnCollision<CollisionExit2D>(contact.collision);
    case CollisionStay2D:
      return OnCollision<CollisionStay2D>(contact.collision);
    case TriggerEnter:
      return OnTrigger<TriggerEnter>(contact.other);
    case TriggerExit:
      return OnTrigger<TriggerExit>(contact.other);
    case TriggerStay:
      return OnTrigger<TriggerStay>(contact.other);
    case TriggerEnter2D:
      return OnTrigger<TriggerEnter2D>(contact.other);
    case TriggerExit2D:
      return OnTrigger<TriggerExit2D>(contact.other);
    case TriggerStay2D:
      return OnTrigger<TriggerStay2D>(contact.other);
  }
}

// Binds each instance to its name while static objects are set up. A name that differs from
// GetCallbackName would leave the two out of step, and the explicit list also makes the compiler
// create every instance of the templates.
const bool ContactReceiver::kSteps = [] {
  using enum ContactKind;
  using Self = ContactReceiver;
  return static_cast<bool>(Extend<Self>()
                               .Step<&Self::OnCollision<CollisionEnter>>("OnCollisionEnter")
                               .Step<&Self::OnCollision<CollisionExit>>("OnCollisionExit")
                               .Step<&Self::OnCollision<CollisionStay>>("OnCollisionStay")
                               .Step<&Self::OnCollision<CollisionEnter2D>>("OnCollisionEnter2D")
                               .Step<&Self::OnCollision<CollisionExit2D>>("OnCollisionExit2D")
                               .Step<&Self::OnCollision<CollisionStay2D>>("OnCollisionStay2D")
                               .Step<&Self::OnTrigger<TriggerEnter>>("OnTriggerEnter")
                               .Step<&Self::OnTrigger<TriggerExit>>("OnTriggerExit")
                               .Step<&Self::OnTrigger<TriggerStay>>("OnTriggerStay")
                               .Step<&Self::OnTrigger<TriggerEnter2D>>("OnTriggerEnter2D")
                               .Step<&Self::OnTrigger<TriggerExit2D>>("OnTriggerExit2D")
                               .Step<&Self::OnTrigger<TriggerStay2D>>("OnTriggerStay2D"));
}();

namespace {

const auto kPoint =
    Register<ContactPoint>().Field<&ContactPoint::point>().Field<&ContactPoint::normal>();
// Makes the parts of a collision known by their members. Contact itself is not registered here, in
// keeping with callbacks that receive a Collision or a collider instead.
const auto kCollision = Register<Collision>()
                            .Field<&Collision::collider>()
                            .Field<&Collision::sceneObject>()
                            .Field<&Collision::relativeVelocity>()
                            .Field<&Collision::contacts>();

}  // namespace

}  // namespace scenix
