/*
 * Shows the effects of lasting buffs on their actors' cards and takes them away again. The manager
 * finds or makes a controller for the actor, and the controller a stack for the buff, which counts
 * by level. After each add the controller decides whether the template may be shown, and takes an
 * instance from the pool if so. A removal reaches the effect through the stack's callback, before
 * the count drops. The list of shown names has to keep in step with the instances, as it alone
 * decides whether a template is shown.
 */
#include "battle/presentation/buffs/battle_fx_manager.h"

#include <algorithm>
#include <utility>

#include "battle/playback/actors/battle_actor_node.h"
#include "battle/playback/actors/card.h"
#include "battle/playback/actors/role.h"
#include "battle/playback/player/battle_player.h"
#include "battle/presentation/buffs/particle_buff.h"
#include "battle/presentation/effects/pooled_effect.h"
#include "engine/base/log.h"
#include "engine/base/walk.h"
#include "engine/object/register.h"
#include "pools/game_object_pool.h"

namespace Druv::Battle {

using Base::GameObjectPool;
using Base::PoolType;
using scenix::Ref;
using scenix::SceneObject;

scenix::SharedRef<BuffFxStack> BuffFxController::FindStack(int32_t buffID) const {
  const auto* stack = stacks.Find(buffID);
  return stack == nullptr ? nullptr : *stack;
}

// The template shown is the one the level's entry kept. Adding level 1 with Fire and then with Ice
// gives a count of 2, and the refresh looks at Fire again. A negative level makes no entry, so the
// refresh returns at once.
void BuffFxController::AddBuff(int32_t buffID, int32_t level, Ref<SceneObject> prefab) {
  auto stack = FindStack(buffID);
  if (!stack) {
    stack = stacks.Set(buffID, std::make_shared<BuffFxStack>());
    stack->buffId = buffID;
  }
  stack->AddBuff(level, prefab);
  RefreshBuffFx(buffID, level);
}

// Can be called again for a level that is already counted: it does nothing while the name is
// listed and shows the effect once the name is free.
void BuffFxController::RefreshBuffFx(int32_t buffID, int32_t level) {
  const auto stack = FindStack(buffID);
  const auto data = stack ? stack->Find(level) : nullptr;
  if (!data || !data->prefab || !data->buffConfig) return;
  std::vector<std::string>& shown = playParticleRes[data->buffConfig->m_style];
  // Templates are compared by name within one style. If buff 10 shows Fire, buff 11 with Fire in
  // the same style keeps an entry without an instance.
  if (std::ranges::count(shown, data->prefab->GetName()) != 0) return;
  shown.push_back(data->prefab->GetName());
  if (!data->instanceBuff) data->instanceBuff = PlayFx(data->prefab);
}

// The instance becomes a child of the actor's card and so moves along with it.
BuffFxController::Fx BuffFxController::PlayFx(Ref<SceneObject> prefab) const {
  const auto role = player && prefab ? player->GetRole(nodeId, true) : nullptr;
  const auto card = role ? role->GetCard() : nullptr;
  if (!card) return nullptr;
  const Fx fx = TakeAsNew(prefab, PoolType::BuffFx, card->GetTransform());
  if (!fx || !fx->gameObject) return nullptr;
  // A pooled instance may come from another place, so it starts at the card's origin. Apply then
  // moves it to its binding point, and has to do so before Play, or the first particles would
  // appear at the origin.
  fx->gameObject->GetTransform()->SetLocalPosition(scenix::Vector3(0));
  if (const auto buff = fx->gameObject->GetComponent<ParticleBuff>()) {
    buff->Apply(role->node);
    buff->Play();
  }
  return fx;
}

// The callback sees the count before it drops, so 1 means that the last reference is going. After
// two adds, the first removal sees 2 and leaves the effect alone, and the second sees 1 and hides
// it.
void BuffFxController::RemoveBuff(int32_t buffID, int32_t level) {
  const auto stack = FindStack(buffID);
  if (!stack) return;
  stack->RemoveBuff(level, [&](const BuffFxStack::Data& data) {
    if (data->count < 1) {
      scenix::Log::Error("Buff 释放异常  nodeid = {0}    buffid =  {1} level =  {2}", nodeId,
                         buffID, level);
    }
    if (data->count == 1) Hide(*data);
  });
}

// The effect is released before the template is checked, so it goes even when the template has
// been unloaded. The field is emptied first because this entry is still in its stack, and the
// search below would otherwise take it for another bearer.
void BuffFxController::Hide(BuffFxData& data) {
  StopFx(std::exchange(data.instanceBuff, nullptr));
  if (!data.prefab || !data.buffConfig) return;
  const BuffStyle style = data.buffConfig->m_style;
  const std::string& name = data.prefab->GetName();
  // The name stays while another buff shows the template, or the next would show it a second time.
  for (const auto& [buff, stack] : stacks) {
    // An entry without an instance does not hold the name. With Fire shown by buff 10 and merely
    // counted for 11, removing 11 keeps the name, and removing 10 frees it even if 11 is still
    // counted.
    for (const auto& [level, other] : stack->dataList) {
      if (other && other->instanceBuff && other->buffConfig &&
          other->buffConfig->m_style == style && other->buffConfig->GetName() == name) {
        return;
      }
    }
  }
  // A style whose last name goes is dropped from the map, so no empty lists stay behind.
  std::erase(playParticleRes[style], name);
  if (playParticleRes[style].empty()) playParticleRes.Erase(style);
}

void BuffFxController::StopFx(const Fx& fx) const {
  GameObjectPool::ReleasePrefabPoolGameObject(PoolType::BuffFx, fx);
}

// The stacks are detached before the effects are released, and the counts go with them: a removal
// that comes later finds no stack and does nothing. The actor's id and the player stay, so the
// controller can be used again.
void BuffFxController::Clear() {
  playParticleRes = {};
  for (const auto& [buff, stack] : std::exchange(stacks, {})) {
    for (const auto& [level, data] : scenix::Walk(stack->dataList)) {
      if (data) StopFx(std::exchange(data->instanceBuff, nullptr));
    }
  }
}

scenix::SharedRef<BuffFxController> BattleFxManager::Find(uint32_t id) const {
  const auto* controller = buffFx.Find(id);
  return controller == nullptr ? nullptr : *controller;
}

// The new controller needs the id and the player before its first AddBuff, since PlayFx looks up
// the actor with them. An id without an actor is still counted, but shows nothing.
void BattleFxManager::AddBuffFx(uint32_t id, int32_t buffId, int32_t level,
                                Ref<SceneObject> prefab) {
  auto controller = Find(id);
  if (!controller) {
    controller = buffFx.Set(id, std::make_shared<BuffFxController>());
    controller->nodeId = id;
    controller->player = player;
  }
  controller->AddBuff(buffId, level, prefab);
}

void BattleFxManager::RemoveBuffFx(uint32_t id, int32_t buffId, int32_t level) {
  if (const auto controller = Find(id)) controller->RemoveBuff(buffId, level);
}

void BattleFxManager::ClearBuffFx(uint32_t id) {
  if (const auto controller = Find(id)) controller->Clear();
}

// Empties the controllers but keeps them in the map, ready for the next buff on the same id.
void BattleFxManager::Clear() {
  for (const auto& [id, controller] : scenix::Walk(buffFx)) {
    if (controller) controller->Clear();
  }
}

void BattleFxManager::Reset() {
  Clear();
}

// The actor's controller stays, empty.
void BattleFxManager::NotifyDead(uint32_t id) {
  ClearBuffFx(id);
}

namespace {
// FindStack and Hide are private and cannot be named here.
const auto kController = scenix::Register<BuffFxController>()
                             .Field<&BuffFxController::stacks>()
                             .Field<&BuffFxController::nodeId>()
                             .Field<&BuffFxController::player>()
                             .Field<&BuffFxController::playParticleRes>()
                             .Method<&BuffFxController::AddBuff>()
                             .Method<&BuffFxController::RemoveBuff>()
                             .Method<&BuffFxController::RefreshBuffFx>()
                             .Method<&BuffFxController::PlayFx>()
                             .Method<&BuffFxController::StopFx>()
                             .Method<&BuffFxController::Clear>();
const auto kManager = scenix::Register<BattleFxManager, BattleComponent>()
                          .Field<&BattleFxManager::buffFx>()
                          .Method<&BattleFxManager::AddBuffFx>()
                          .Method<&BattleFxManager::RemoveBuffFx>()
                          .Method<&BattleFxManager::ClearBuffFx>()
                          .Method<&BattleFxManager::Clear>()
                          .Method<&BattleFxManager::Reset>()
                          .Method<&BattleFxManager::NotifyDead>();
}  // namespace

}  // namespace Druv::Battle
