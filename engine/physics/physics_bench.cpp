/*
 * Compares casting 100 rays at one gathered set of boxes with gathering the set again for each
 * ray.
 */
#include <random>

#include "benchmark/compare.h"
#include "engine/physics/physics.h"
#include "engine/scene/scene_object.h"

namespace scenix {
namespace {

template <class Cast>
void CastRays(const Cast& cast) {
  // Rays fall straight down from height 50 along the diagonal, from (0, 0) to (99, 99).
  for (int i = 0; i < 100; ++i) bench::Use(cast(Ray{{i, 50, i}, {0, -1, 0}}).has_value());
}

const bench::Row kRays{
    "100 rays at 200 boxes that are gathered once", "gathering them for each ray", 0.6, [] {
      // A fixed seed puts the boxes in the same places at each run.
      std::minstd_rand random(1);
      for (int i = 0; i < 200; ++i) {
        const Ref<SceneObject> box = SceneObject::Create("Box");
        box->GetTransform()->SetPosition({random() % 100, 0, random() % 100});
        box->AddComponent<BoxCollider>();
      }
      return bench::Pair{
          [] {
            // Gathering once is part of this side's work too.
            const RayTargets targets(Layers::kAll);
            CastRays([&](const Ray& ray) { return targets.Cast(ray); });
          },
          [] { CastRays([](const Ray& ray) { return RayTargets(Layers::kAll).Cast(ray); }); }};
    }};

}  // namespace
}  // namespace scenix
