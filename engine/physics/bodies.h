#pragma once

#include "engine/math/math.h"
#include "engine/physics/listed.h"

namespace scenix {

// Makes an object take part in the physics steps, with the colliders on it and below it. Bodies
// slide and are held up; they neither turn nor bounce.
class AnyBody : public Listed<AnyBody> {
 public:
  Vector3 velocity{0};
  float mass = 1;
  float drag = 0;  // the share of the velocity that is lost in a second
  bool useGravity = true;
  bool isKinematic = false;  // only its transform moves it

  void AddImpulse(const Vector3& impulse) noexcept { velocity += impulse * GetInverseMass(); }
  // 0 for one that nothing moves.
  float GetInverseMass() const noexcept { return isKinematic || mass <= 0 ? 0 : 1 / mass; }

  virtual bool IsFlat() const noexcept = 0;
};

class Body : public AnyBody {
 public:
  bool IsFlat() const noexcept override { return false; }
};

// Keeps its z.
class Body2D : public AnyBody {
 public:
  bool IsFlat() const noexcept override { return true; }
};

// Holds the body of its object at the distance from another body that it had when the joint was
// enabled; without another body, at the place that it had. Beyond `breakForce` it breaks: the
// receivers on its object are told, and it ends.
class AnyJoint : public Listed<AnyJoint> {
 public:
  Ref<AnyBody> connectedBody;
  float breakForce = 0;  // 0: it never does

  // Where its other end is now.
  Vector3 GetAnchor() const;
  float GetLength() const noexcept { return length_; }

  virtual bool IsFlat() const noexcept = 0;
  void OnEnable() override;

 private:
  Vector3 anchor_{0};
  float length_ = 0;
};

class Joint : public AnyJoint {
 public:
  bool IsFlat() const noexcept override { return false; }
};

class Joint2D : public AnyJoint {
 public:
  bool IsFlat() const noexcept override { return true; }
};

// For components that want to know when a joint of their object breaks.
class JointReceiver {
 public:
  virtual void OnJointBreak(const Ref<AnyJoint>& joint, float force) = 0;

 protected:
  ~JointReceiver() = default;
};

}  // namespace scenix
