#pragma once

#include <memory>

#include "engine/base/delegate.h"
#include "engine/base/ordered_map.h"
#include "engine/scene/scene_object.h"

namespace GenericObjectPool {
class GameObjectInfo;
}

namespace Druv::Battle {

class ParticleBuff;

// One level of a buff on one actor.
struct BuffFxData {
  int32_t buffId = 0;
  int32_t buffLevel = 0;
  int32_t count = 0;                        // how often it was added and not removed
  scenix::Ref<scenix::SceneObject> prefab;  // of the first time
  int32_t priority = 0;
  scenix::Ref<ParticleBuff> buffConfig;                               // the template's
  scenix::SharedRef<GenericObjectPool::GameObjectInfo> instanceBuff;  // while it is shown
};

// Counts the levels of one buff on one actor.
class BuffFxStack {
 public:
  using Data = scenix::SharedRef<BuffFxData>;
  using RemoveFunction = scenix::Delegate<void(const Data&)>;

  void AddBuff(int32_t level, scenix::Ref<scenix::SceneObject> prefab);  // not a negative level
  // A template without a ParticleBuff gets one.
  Data CreateBuffExData(int32_t level, scenix::Ref<scenix::SceneObject> prefab) const;
  // `func` sees the level's entry, if there is one, before its count drops. At 0 the entry goes.
  void RemoveBuff(int32_t level, const RemoveFunction& func);
  Data Find(int32_t level) const;  // null when there is none

  int32_t buffId = 0;
  scenix::OrderedMap<int32_t, Data> dataList;  // by level
};

}  // namespace Druv::Battle
