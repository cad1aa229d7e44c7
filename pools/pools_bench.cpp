/*
 * Times PrefabObjectPool against plain instantiation, a thousand rounds per call. Both closures
 * capture the same template, so the two sides differ only in how a copy is had and given up.
 */
#include "benchmark/compare.h"
#include "engine/object/object_table.h"
#include "engine/scene/scene_object.h"
#include "pools/prefab_object_pool.h"

namespace Druv::Base {
namespace {

using scenix::SceneObject;

// A small game object: a body with four parts.
scenix::Ref<SceneObject> MakeTemplate() {
  const auto body = SceneObject::Create("Hero");
  for (const char* part : {"head", "arm", "sword", "shadow"}) {
    SceneObject::Create(part)->GetTransform()->SetParent(body->GetTransform());
  }
  return body;
}

const scenix::bench::Row kTaking{
    "taking and returning a pooled object", "making and destroying one", 0.1, [] {
      const auto original = MakeTemplate();
      return scenix::bench::Pair{[original] {
                                   for (int i = 0; i < 1000; ++i) {
                                     // Only the first Get has to instantiate. Release puts the
                                     // copy back on the pool's stack, where the next Get finds it,
                                     // so one copy serves all the rounds.
                                     PrefabObjectPool::Release(PrefabObjectPool::Get(original),
                                                               false);
                                   }
                                 },
                                 [original] {
                                   for (int i = 0; i < 1000; ++i) {
                                     scenix::DestroyImmediate(SceneObject::Instantiate(original));
                                   }
                                   scenix::ObjectTable::EndFrame();
                                 }};
    }};

}  // namespace
}  // namespace Druv::Base
