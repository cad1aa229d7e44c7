#pragma once

#include <cstdint>
#include <limits>
#include <optional>
#include <vector>

#include "engine/math/shapes.h"
#include "engine/physics/colliders.h"
#include "engine/scene/layers.h"

namespace scenix {

// Whether a query finds triggers. By default it does.
enum class Triggers { Default, Ignore, Find };

struct RayHit {
  Ref<Collider> collider;
  Vector3 point{0};
  Vector3 normal{0};
  float distance = 0;

  // The collider's. Main thread.
  Ref<SceneObject> GetSceneObject() const;
  Ref<Transform> GetTransform() const;
};

// Questions to the colliders in space, as they stand at the call. A ray's direction may have any
// length but 0; it misses a collider that it begins in. Colliders that rest away from what is asked
// cost next to nothing. Main thread.
class Physics {
 public:
  static constexpr float kEndless = std::numeric_limits<float>::infinity();
  static constexpr Vector3 kEarthGravity{0, -9.81f, 0};
  static inline Vector3 gravity = kEarthGravity;

  // The nearest hit.
  static std::optional<RayHit> Raycast(const Ray& ray, float maxDistance = kEndless,
                                       int32_t layerMask = Layers::kAll,
                                       Triggers triggers = Triggers::Default);
  // All hits from near to far; of two that are equally far, the collider made earlier first.
  static std::vector<RayHit> RaycastAll(const Ray& ray, float maxDistance = kEndless,
                                        int32_t layerMask = Layers::kAll,
                                        Triggers triggers = Triggers::Default);
  static std::optional<RayHit> Linecast(const Vector3& from, const Vector3& to,
                                        int32_t layerMask = Layers::kAll);
  // In the order in which they were made.
  static std::vector<Ref<Collider>> OverlapSphere(const Vector3& center, float radius,
                                                  int32_t layerMask = Layers::kAll);
};

// The colliders of some layers as they stood at one moment, for many rays. Made on the main thread;
// then any number of threads may cast.
class RayTargets {
 public:
  explicit RayTargets(int32_t layerMask, Triggers triggers = Triggers::Default);

  std::optional<RayHit> Cast(const Ray& ray, float maxDistance = Physics::kEndless) const;
  std::vector<RayHit> CastAll(const Ray& ray, float maxDistance = Physics::kEndless) const;

 private:
  struct Target {
    Shape shape;
    Ref<Collider> collider;
  };

  std::vector<Target> targets_;
};

}  // namespace scenix
