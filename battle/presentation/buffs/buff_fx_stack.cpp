/*
 * Keeps the counts of a buff's levels on one actor, without showing anything itself. The first add
 * of a level makes its entry and later ones raise the count; a removal tells the caller first,
 * then lowers the count and drops the entry at 0. The controller puts the running effect into the
 * entry and takes it out in that callback.
 */
#include "battle/presentation/buffs/buff_fx_stack.h"

#include "battle/presentation/buffs/particle_buff.h"
#include "engine/object/register.h"
#include "pools/game_object_info.h"

namespace Druv::Battle {

BuffFxStack::Data BuffFxStack::Find(int32_t level) const {
  const Data* data = dataList.Find(level);
  return data == nullptr ? nullptr : *data;
}

// A level keeps the template of its first add; one passed later is ignored until the entry has
// gone and is made anew.
void BuffFxStack::AddBuff(int32_t level, scenix::Ref<scenix::SceneObject> prefab) {
  if (level < 0) return;
  if (const Data data = Find(level))
    ++data->count;
  else
    dataList.Set(level, CreateBuffExData(level, prefab));
}

BuffFxStack::Data BuffFxStack::CreateBuffExData(int32_t level,
                                                scenix::Ref<scenix::SceneObject> prefab) const {
  // The missing component is added to the template itself, so later entries find it there and
  // instances copied from it have one too. Without a template the entry is still counted, with
  // priority 0.
  auto config = prefab ? prefab->GetComponent<ParticleBuff>() : nullptr;
  if (prefab && !config) config = prefab->AddComponent<ParticleBuff>();
  // The values follow the order of BuffFxData's fields, so a change there has to be matched here.
  // The count starts at 1 for the add that made the entry.
  return std::make_shared<BuffFxData>(
      BuffFxData{buffId, level, 1, prefab, config ? config->priority : 0, config, nullptr});
}

// The local pointer keeps the entry alive while the callback runs and while it is erased. From a
// count of 2 the entry stays with 1; from 1 it goes.
void BuffFxStack::RemoveBuff(int32_t level, const RemoveFunction& func) {
  const Data data = Find(level);
  if (!data) return;
  if (func) func(data);
  if (--data->count <= 0) dataList.Erase(level);
}

namespace {
const auto kData = scenix::Register<BuffFxData>()
                       .Field<&BuffFxData::buffId>()
                       .Field<&BuffFxData::buffLevel>()
                       .Field<&BuffFxData::count>()
                       .Field<&BuffFxData::prefab>()
                       .Field<&BuffFxData::priority>()
                       .Field<&BuffFxData::buffConfig>()
                       .Field<&BuffFxData::instanceBuff>();
const auto kStack = scenix::Register<BuffFxStack>()
                        .Field<&BuffFxStack::buffId>()
                        .Field<&BuffFxStack::dataList>()
                        .Method<&BuffFxStack::AddBuff>()
                        .Method<&BuffFxStack::CreateBuffExData>()
                        .Method<&BuffFxStack::RemoveBuff>();
}  // namespace

}  // namespace Druv::Battle
