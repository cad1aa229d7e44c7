#pragma once

#include <memory>
#include <vector>

#include "engine/base/ordered_map.h"
#include "engine/object/class.h"
#include "engine/object/ref.h"

namespace Druv::Battle {

class BattlePlayer;
class Episode;
class Role;

// The roles and episodes of one player, used again from battle to battle. One that comes back has
// been cleared by its owner, and keeps the fields that this left. Main thread.
class Factory {
 public:
  scenix::SharedRef<Role> CreateRole(scenix::Ref<BattlePlayer> player);
  void Destroy(const scenix::SharedRef<Role>& role);

  // Throws Error for a class that is no episode.
  scenix::SharedRef<Episode> CreateEpisode(const scenix::Class& type,
                                           scenix::Ref<BattlePlayer> player);
  template <class T>
  scenix::SharedRef<T> Create(scenix::Ref<BattlePlayer> player) {
    return std::static_pointer_cast<T>(CreateEpisode(scenix::ClassOf<T>(), player));
  }
  void DestroyEpisode(const scenix::SharedRef<Episode>& episode);

  // The episodes of exactly this class that wait; the last one is taken first.
  const std::vector<scenix::SharedRef<Episode>>& GetPool(const scenix::Class& type);

  std::vector<scenix::SharedRef<Role>> rolePool;
  scenix::OrderedMap<const scenix::Class*, std::vector<scenix::SharedRef<Episode>>> pools;
};

}  // namespace Druv::Battle
