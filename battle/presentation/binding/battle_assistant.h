#pragma once

#include <memory>

#include "battle/presentation/binding/battle_tracks_binding.h"

namespace Druv::Battle {

class BattlePlayer;

// Beside the battle player: binds the timeline of each action that is about to play, from its first
// enabling to its end.
class BattleAssistant : public scenix::Component {
 public:
  void Awake() override;
  void OnEnable() override;
  void OnDestroy() override;

  void OnActionBind(scenix::Ref<scenix::Director> director, scenix::Ref<scenix::Timeline> timeline,
                    const scenix::SharedRef<EpisodeAction>& e);

  static inline const auto trackbinding = std::make_shared<BattleTracksBinding>();

  scenix::Ref<BattlePlayer> player;
};

}  // namespace Druv::Battle
