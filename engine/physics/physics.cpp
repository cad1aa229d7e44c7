#include "engine/physics/physics.h"

#include <algorithm>

#include "engine/object/register.h"
#include "engine/scene/scene_object.h"

namespace scenix {

Ref<SceneObject> RayHit::GetSceneObject() const {
  return collider ? collider->GetSceneObject() : nullptr;
}

Ref<Transform> RayHit::GetTransform() const {
  return collider ? collider->GetTransform() : nullptr;
}

RayTargets::RayTargets(int32_t layerMask, Triggers triggers) {
  for (const auto& [id, any] : AnyCollider::Running()) {
    if (any->IsFlat() || (any->isTrigger && triggers == Triggers::Ignore)) continue;
    if ((layerMask & Layers::Bit(any->GetSceneObject()->GetLayer())) == 0) continue;
    const auto* collider = static_cast<const Collider*>(any);
    targets_.push_back({collider->GetShape(), collider});
  }
}

template <class Visit>
void RayTargets::VisitHits(const Ray& ray, float maxDistance, const Visit& visit) const {
  const float length = glm::length(ray.direction);
  if (!(length > 0)) return;
  const Vector3 direction = ray.direction / length;
  for (const Target& target : targets_) {
    const auto hit = CastRay(target.shape, ray.origin, direction);
    if (!hit || !(hit->distance <= maxDistance)) continue;
    visit(RayHit{target.collider, ray.origin + direction * hit->distance, hit->normal,
                 hit->distance});
  }
}

std::optional<RayHit> RayTargets::Cast(const Ray& ray, float maxDistance) const {
  std::optional<RayHit> nearest;
  VisitHits(ray, maxDistance, [&](const RayHit& hit) {
    if (!nearest || hit.distance < nearest->distance) nearest = hit;
  });
  return nearest;
}

std::vector<RayHit> RayTargets::CastAll(const Ray& ray, float maxDistance) const {
  std::vector<RayHit> hits;
  VisitHits(ray, maxDistance, [&](const RayHit& hit) { hits.push_back(hit); });
  std::stable_sort(hits.begin(), hits.end(),
                   [](const RayHit& a, const RayHit& b) { return a.distance < b.distance; });
  return hits;
}

std::optional<RayHit> Physics::Raycast(const Ray& ray, float maxDistance, int32_t layerMask,
                                       Triggers triggers) {
  return RayTargets(layerMask, triggers).Cast(ray, maxDistance);
}

std::vector<RayHit> Physics::RaycastAll(const Ray& ray, float maxDistance, int32_t layerMask,
                                        Triggers triggers) {
  return RayTargets(layerMask, triggers).CastAll(ray, maxDistance);
}

std::optional<RayHit> Physics::Linecast(const Vector3& from, const Vector3& to, int32_t layerMask) {
  return Raycast(Ray{from, to - from}, glm::distance(from, to), layerMask);
}

std::vector<Ref<Collider>> Physics::OverlapSphere(const Vector3& center, float radius,
                                                  int32_t layerMask) {
  std::vector<Ref<Collider>> found;
  const RayTargets all(layerMask);
  for (const auto& [shape, collider] : all.targets_) {
    if (glm::distance(shape.ClosestPoint(center), center) <= radius) found.push_back(collider);
  }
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

const auto kPhysics =
    Register<Physics>()
        .Field<&Physics::gravity>()
        .Method<&Physics::Raycast>(Physics::kEndless, Layers::kAll, Triggers::Default)
        .Method<&Physics::RaycastAll>(Physics::kEndless, Layers::kAll, Triggers::Default)
        .Method<&Physics::Linecast>(Layers::kAll)
        .Method<&Physics::OverlapSphere>(Layers::kAll);

}  // namespace

}  // namespace scenix
