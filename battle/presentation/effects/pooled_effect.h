#pragma once

#include "engine/scene/scene_object.h"
#include "pools/battle_object_pool.h"

namespace Druv::Battle {

// An object out of the battle pool as a new copy of `prefab` would come, whatever its last user did
// with it: at the template's place and size in the world, under `parent`, and with particles that
// last as long as the template's. Null when the pool gives none. It goes back as all others do.
Base::BattleObjectPool::Info TakeAsNew(scenix::Ref<scenix::SceneObject> prefab, Base::PoolType type,
                                       scenix::Ref<scenix::Transform> parent);

}  // namespace Druv::Battle
