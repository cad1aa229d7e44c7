/*
 * Answers rays and spheres against the colliders in space, either live or from a gathered set.
 * Live questions let the collider index pick candidates by their boxes, then filter them and test
 * the exact shape. `RayTargets` filters once when it is made and keeps the shapes, so its casts
 * only walk a list. Both go through `Beam` and `IsHitBefore`, which gives them the same reach and
 * the same order of hits.
 */
#include "engine/physics/physics.h"

#include <algorithm>

#include "engine/object/register.h"
#include "engine/physics/collider_index.h"
#include "engine/scene/scene_object.h"

namespace scenix {

namespace {

// `Default` and `Find` act alike here; only `Ignore` turns triggers away.
bool IsAskedFor(const AnyCollider& collider, int32_t layerMask, Triggers triggers) {
  return !(collider.isTrigger && triggers == Triggers::Ignore) &&
         (layerMask & Layers::Bit(collider.GetSceneObject()->GetLayer())) != 0;
}

bool IsHitBefore(const RayHit& a, const RayHit& b) {
  // The index visits in no order, so equal distances need the second key for a repeatable answer.
  return a.distance != b.distance ? a.distance < b.distance : a.collider < b.collider;
}

void KeepNearer(std::optional<RayHit>& nearest, const std::optional<RayHit>& hit) {
  if (hit && (!nearest || IsHitBefore(*hit, *nearest))) nearest = hit;
}

// A ray with a direction of unit length, and an end.
class Beam {
 public:
  Beam(const Ray& ray, float maxDistance) : ray_(ray), reach_(maxDistance) {
    // With unit length, distances along the ray are in world units: a direction of (0, 0, 3)
    // reaches no further than (0, 0, 1). Without a direction the reach becomes -1, which no
    // distance from 0 up can meet.
    if (const float length = glm::length(ray.direction); length > 0)
      ray_.direction /= length;
    else
      reach_ = -1;
  }

  std::optional<RayHit> Hit(const Ref<Collider>& collider, const Shape& shape) const {
    const auto hit = CastRay(shape, ray_.origin, ray_.direction);
    // Written as a negation so that a NaN distance is a miss too.
    if (!hit || !(hit->distance <= reach_)) return std::nullopt;
    return RayHit{collider, ray_.GetPoint(hit->distance), hit->normal, hit->distance};
  }

  // Of the colliders as they stand, in no order.
  template <class Visit>
  void VisitHits(int32_t layerMask, Triggers triggers, const Visit& visit) const {
    ColliderIndex::Get().Search(
        [this](const Bounds& box) {
          // Only a coarse test to pass over whole boxes; the shape itself decides in `Hit`.
          const std::optional<float> distance = box.Raycast(ray_);
          return distance && *distance <= reach_;
        },
        [&](const Collider& collider, const Shape& shape) {
          // Filtering before the cast spares unwanted colliders the shape test.
          if (!IsAskedFor(collider, layerMask, triggers)) return;
          if (const auto hit = Hit(&collider, shape)) visit(*hit);
        });
  }

 private:
  Ray ray_;
  float reach_;
};

}  // namespace

Ref<SceneObject> RayHit::GetSceneObject() const {
  return collider ? collider->GetSceneObject() : nullptr;
}

Ref<Transform> RayHit::GetTransform() const {
  return collider ? collider->GetTransform() : nullptr;
}

RayTargets::RayTargets(int32_t layerMask, Triggers triggers) {
  for (const auto& [id, any] : AnyCollider::Running()) {
    // Flat colliders must be sorted out before the cast below, which holds only for those in
    // space.
    if (any->IsFlat() || !IsAskedFor(*any, layerMask, triggers)) continue;
    const auto* collider = static_cast<const Collider*>(any);
    // The shape is taken now, so later moves of the collider don't change what the rays meet.
    targets_.push_back({collider->GetShape(), collider});
  }
}

std::optional<RayHit> RayTargets::Cast(const Ray& ray, float maxDistance) const {
  std::optional<RayHit> nearest;
  const Beam beam(ray, maxDistance);
  // Unlike the live question this tests each target, which pays when many rays share one
  // gathering.
  for (const Target& target : targets_)
    KeepNearer(nearest, beam.Hit(target.collider, target.shape));
  return nearest;
}

std::vector<RayHit> RayTargets::CastAll(const Ray& ray, float maxDistance) const {
  std::vector<RayHit> hits;
  const Beam beam(ray, maxDistance);
  for (const Target& target : targets_) {
    if (const auto hit = beam.Hit(target.collider, target.shape)) hits.push_back(*hit);
  }
  std::sort(hits.begin(), hits.end(), IsHitBefore);
  return hits;
}

std::optional<RayHit> Physics::Raycast(const Ray& ray, float maxDistance, int32_t layerMask,
                                       Triggers triggers) {
  std::optional<RayHit> nearest;
  // The index may offer a further hit first, so all are compared rather than stopping at one.
  Beam(ray, maxDistance).VisitHits(layerMask, triggers, [&](const RayHit& hit) {
    KeepNearer(nearest, hit);
  });
  return nearest;
}

std::vector<RayHit> Physics::RaycastAll(const Ray& ray, float maxDistance, int32_t layerMask,
                                        Triggers triggers) {
  std::vector<RayHit> hits;
  Beam(ray, maxDistance).VisitHits(layerMask, triggers, [&](const RayHit& hit) {
    hits.push_back(hit);
  });
  std::sort(hits.begin(), hits.end(), IsHitBefore);
  return hits;
}

std::optional<RayHit> Physics::Linecast(const Vector3& from, const Vector3& to, int32_t layerMask) {
  // `Beam` brings the direction to unit length, and the distance becomes the reach. Two equal
  // points give no direction and so no hit.
  return Raycast(Ray{from, to - from}, glm::distance(from, to), layerMask);
}

std::vector<Ref<Collider>> Physics::OverlapSphere(const Vector3& center, float radius,
                                                  int32_t layerMask) {
  std::vector<Ref<Collider>> found;
  // The box only picks candidates. For radius 1 its corners lie about 1.73 from the centre, so the
  // distance is checked again below.
  const Bounds around = BoxTree::Padded({center, Vector3(radius)});
  ColliderIndex::Get().Search([&](const Bounds& box) { return box.Intersects(around); },
                              [&](const Collider& collider, const Shape& shape) {
                                // A collider that is touched at exactly `radius` counts, and so do
                                // triggers.
                                if (glm::distance(shape.ClosestPoint(center), center) <= radius &&
                                    IsAskedFor(collider, layerMask, Triggers::Default)) {
                                  found.emplace_back(&collider);
                                }
                              });
  // The index has no order of its own; sorting makes the result repeatable.
  std::sort(found.begin(), found.end());
  return found;
}

namespace {

const bool kTriggers =
    RegisterEnum<Triggers, Triggers::Default, Triggers::Ignore, Triggers::Find>();

const auto kHit = Register<RayHit>()
                      .Field<&RayHit::collider>()
                      .Field<&RayHit::point>()
                      .Field<&RayHit::normal>()
                      .Field<&RayHit::distance>()
                      .Property<&RayHit::GetSceneObject>("sceneObject")
                      .Property<&RayHit::GetTransform>("transform");

// The values given here stand for trailing arguments. They repeat the defaults in the header,
// since a pointer to a function carries none, so the two must be changed together.
const auto kPhysics =
    Register<Physics>()
        .Field<&Physics::gravity>()
        .Method<&Physics::Raycast>(Physics::kEndless, Layers::kAll, Triggers::Default)
        .Method<&Physics::RaycastAll>(Physics::kEndless, Layers::kAll, Triggers::Default)
        .Method<&Physics::Linecast>(Layers::kAll)
        .Method<&Physics::OverlapSphere>(Layers::kAll);

}  // namespace

}  // namespace scenix
