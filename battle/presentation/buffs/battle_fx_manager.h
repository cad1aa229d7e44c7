#pragma once

#include <string>
#include <vector>

#include "battle/playback/episodes/buff_style.h"
#include "battle/playback/layout/battle_component.h"
#include "battle/presentation/buffs/buff_fx_stack.h"

namespace Druv::Battle {

// The effects of the buffs that last on one actor. A template is shown once in each style: a second
// buff with the same one is counted, but shows nothing of its own.
class BuffFxController {
 public:
  using Fx = scenix::SharedRef<GenericObjectPool::GameObjectInfo>;

  void AddBuff(int32_t buffID, int32_t level, scenix::Ref<scenix::SceneObject> prefab);
  void RemoveBuff(int32_t buffID, int32_t level);
  void RefreshBuffFx(int32_t buffID, int32_t level);
  Fx PlayFx(scenix::Ref<scenix::SceneObject> prefab) const;  // null when the actor has no card
  void StopFx(const Fx& fx) const;
  void Clear();

  scenix::OrderedMap<int32_t, scenix::SharedRef<BuffFxStack>> stacks;  // by buff
  uint32_t nodeId = 0;                                                 // the actor's id
  scenix::Ref<BattlePlayer> player;
  scenix::OrderedMap<BuffStyle, std::vector<std::string>> playParticleRes;  // templates' names

 private:
  scenix::SharedRef<BuffFxStack> FindStack(int32_t buffID) const;
  void Hide(BuffFxData& data);
};

// The effects of lasting buffs, by actor. An actor's go with its death, all with the battle.
class BattleFxManager : public BattleComponent {
 public:
  void AddBuffFx(uint32_t id, int32_t buffId, int32_t level,
                 scenix::Ref<scenix::SceneObject> prefab);
  void RemoveBuffFx(uint32_t id, int32_t buffId, int32_t level);
  void ClearBuffFx(uint32_t id);

  void Clear() override;
  void Reset() override;
  void NotifyDead(uint32_t id) override;

  scenix::OrderedMap<uint32_t, scenix::SharedRef<BuffFxController>> buffFx;

 private:
  scenix::SharedRef<BuffFxController> Find(uint32_t id) const;
};

}  // namespace Druv::Battle
