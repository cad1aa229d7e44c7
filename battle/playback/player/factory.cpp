/*
 * Keeps what a battle hands back and gives it out again before it makes anything new. Roles share
 * one stack, while episodes have a stack for each class, because a pooled object can only serve
 * again as its own class. An object that is handed back loses its player, and creation sets the
 * new one.
 */
#include "battle/playback/player/factory.h"

#include "battle/playback/actors/role.h"
#include "battle/playback/player/battle_player.h"
#include "engine/object/register.h"

namespace Druv::Battle {

using namespace scenix;

namespace {

template <class T>
T Pop(std::vector<T>& stack) {
  // The stack must not be empty; both callers check that first.
  T top = std::move(stack.back());
  stack.pop_back();
  return top;
}

}  // namespace

SharedRef<Role> Factory::CreateRole(Ref<BattlePlayer> player) {
  const auto role = rolePool.empty() ? std::make_shared<Role>(player) : Pop(rolePool);
  // Needed for a pooled role, whose player Destroy set to null.
  role->player = player;
  return role;
}

void Factory::Destroy(const SharedRef<Role>& role) {
  role->player = nullptr;
  rolePool.push_back(role);
}

SharedRef<Episode> Factory::CreateEpisode(const Class& type, Ref<BattlePlayer> player) {
  Episodes& pool = pools[&type];
  const auto episode =
      pool.empty() ? FromValue<SharedRef<Episode>>(type.CreateShared()) : Pop(pool);
  episode->player = player;
  episode->isPooled_ = false;
  return episode;
}

void Factory::DestroyEpisode(const SharedRef<Episode>& episode) {
  Episode& returned = *episode;
  returned.player = nullptr;
  // Scripts may have put one step into two places. It must not come out twice.
  if (std::exchange(returned.isPooled_, true)) return;
  // The key is the object's actual class, not Episode, so CreateEpisode finds it under the same
  // type.
  pools[Class::OfObject(typeid(returned))].push_back(episode);
}

const Episodes& Factory::GetPool(const Class& type) {
  return pools[&type];
}

namespace {
const auto kFactory = Register<Factory>()
                          .Method<&Factory::CreateRole>()
                          .Method<&Factory::Destroy>()
                          .Method<&Factory::CreateEpisode>()
                          .Method<&Factory::DestroyEpisode>()
                          .Method<&Factory::GetPool>()
                          .Field<&Factory::rolePool>()
                          .Field<&Factory::pools>();
}  // namespace

}  // namespace Druv::Battle
