#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/math/math.h"
#include "engine/object/ref.h"
#include "engine/object/replaceable.h"

namespace scenix {

class AnyCollider;
class SceneObject;

// A contact begins, ends, or lasts for another physics step.
enum class ContactKind : uint8_t {
  CollisionEnter,
  CollisionExit,
  CollisionStay,
  CollisionEnter2D,
  CollisionExit2D,
  CollisionStay2D,
  TriggerEnter,
  TriggerExit,
  TriggerStay,
  TriggerEnter2D,
  TriggerExit2D,
  TriggerStay2D,
};

inline constexpr size_t kContactKinds = static_cast<size_t>(ContactKind::TriggerStay2D) + 1;

// The name of the callback that scripts have for it: "OnTriggerEnter2D".
std::string_view GetCallbackName(ContactKind kind) noexcept;
constexpr bool IsTrigger(ContactKind kind) noexcept {
  return kind >= ContactKind::TriggerEnter;
}
constexpr bool IsStay(ContactKind kind) noexcept {
  return static_cast<int>(kind) % 3 == static_cast<int>(ContactKind::CollisionStay);
}

struct ContactPoint {
  Vector3 point{0};
  Vector3 normal{0};  // away from the other collider
};
std::string ToText(const ContactPoint& contact);

// A collision, as one of its two objects sees it.
struct Collision {
  Ref<AnyCollider> collider;     // the other one,
  Ref<SceneObject> sceneObject;  // and its object
  Vector3 relativeVelocity{0};
  std::vector<ContactPoint> contacts;  // none at the end of a collision
};

struct Contact {
  ContactKind kind;
  Ref<AnyCollider> other;
  SharedRef<Collision> collision;  // null for a trigger
};

// For components that want to know of contacts. Two colliders have one when at least one belongs to
// a body and either is a trigger or a body gives way. The components on the object of each collider
// and on that of its body are told, also disabled ones, at the end of the physics step; they may
// change and end what they like. A collider that ends leaves without a word. One that is switched
// off ends its contacts, also when it is back by the next step; there it begins new ones.
class ContactReceiver {
 public:
  // Calls OnContact by way of the callback of the contact's kind, which scripts can replace for a
  // class under its name (GetCallbackName).
  void Tell(const Contact& contact);

  virtual void OnContact(const Contact& contact) = 0;
  // Asked first. Lasting contacts come in every step, so they must be asked for.
  virtual bool Hears(ContactKind kind) const { return !IsStay(kind); }

 protected:
  ~ContactReceiver() = default;

 private:
  template <ContactKind Kind>
  SCENIX_REPLACEABLE void OnCollision(const SharedRef<Collision>& collision);
  template <ContactKind Kind>
  SCENIX_REPLACEABLE void OnTrigger(Ref<AnyCollider> other);

  static const bool kSteps;
};

}  // namespace scenix
