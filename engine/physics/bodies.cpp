/*
 * Works out where a joint's other end lies and what length it starts with, and registers the
 * bodies and joints with their fields. Each base class is registered above those derived from it,
 * as these constants are initialised from top to bottom.
 */
#include "engine/physics/bodies.h"

#include "engine/object/register.h"
#include "engine/scene/transform.h"

namespace scenix {

Vector3 AnyJoint::GetAnchor() const {
  Vector3 anchor = connectedBody ? connectedBody->GetTransform()->GetPosition() : anchor_;
  if (IsFlat()) anchor.z = GetTransform()->GetPosition().z;
  return anchor;
}

void AnyJoint::OnEnable() {
  Listed::OnEnable();
  // Must come before GetAnchor, which returns this place when no body is connected; the length is
  // then 0. A flat joint at (0, 0, 5) with a body at (3, 4, 9) gets the anchor (3, 4, 5) and
  // length 5.
  anchor_ = GetTransform()->GetPosition();
  length_ = glm::distance(anchor_, GetAnchor());
}

namespace {

const auto kAnyBody = Register<AnyBody, Component>()
                          .Field<&AnyBody::velocity>()
                          .Field<&AnyBody::mass>()
                          .Field<&AnyBody::drag>()
                          .Field<&AnyBody::useGravity>()
                          .Field<&AnyBody::isKinematic>()
                          .Method<&AnyBody::AddImpulse>();
const auto kBody = Register<Body, AnyBody>();
const auto kBody2D = Register<Body2D, AnyBody>();
const auto kAnyJoint = Register<AnyJoint, Component>()
                           .Field<&AnyJoint::connectedBody>()
                           .Field<&AnyJoint::breakForce>();
const auto kJoint = Register<Joint, AnyJoint>();
const auto kJoint2D = Register<Joint2D, AnyJoint>();
const auto kJointReceiver = Extend<JointReceiver>().Step<&JointReceiver::OnJointBreak>();

}  // namespace

}  // namespace scenix
