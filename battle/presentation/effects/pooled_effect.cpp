/*
 * Takes an object from the pool and overwrites what an earlier user may have changed, copying the
 * particles' duration and the placement from the template.
 */
#include "battle/presentation/effects/pooled_effect.h"

#include "battle/presentation/effects/transform_snapshot.h"
#include "engine/effects/particle_system.h"
#include "pools/game_object_pool.h"

namespace Druv::Battle {

using namespace scenix;

Base::BattleObjectPool::Info TakeAsNew(Ref<SceneObject> prefab, Base::PoolType type,
                                       Ref<Transform> parent) {
  const auto taken = Base::GameObjectPool::GetPrefabPoolGameObject(prefab, type, nullptr, false);
  if (!taken || !taken->gameObject || !prefab) return taken;

  const auto particles = taken->gameObject->GetComponent<ParticleSystem>();
  const auto authored = prefab->GetComponent<ParticleSystem>();
  if (particles && authored) particles->duration = authored->duration;

  const auto place = taken->gameObject->GetTransform();
  TransformSnapshot::Of(*prefab->GetTransform()).Restore(*place);
  // Parenting comes last, so that the place just restored is the one kept in the world under the
  // new parent.
  if (parent) place->SetParent(parent, true);
  return taken;
}

}  // namespace Druv::Battle
