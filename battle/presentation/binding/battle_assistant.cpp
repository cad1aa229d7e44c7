/*
 * Passes each action that is announced for binding on to the shared BattleTracksBinding, which
 * ties the tracks of its timeline to the battle. OnEnable subscribes to the event and OnDestroy
 * unsubscribes, so a disabled assistant still hears it.
 */
#include "battle/presentation/binding/battle_assistant.h"

#include "battle/playback/episodes/episode_action.h"
#include "battle/playback/player/battle_event.h"
#include "battle/playback/player/battle_player.h"
#include "engine/object/register.h"

namespace Druv::Battle {

namespace {

// Builds the delegate anew for each call. Remove relies on two delegates for the same assistant
// being equal.
auto HandlerOf(scenix::Ref<BattleAssistant> assistant) {
  return scenix::Bind<&BattleAssistant::OnActionBind>(assistant);
}

}  // namespace

void BattleAssistant::Awake() {
  player = GetSceneObject()->GetComponent<BattlePlayer>();
}

void BattleAssistant::OnEnable() {
  // Removing first keeps a second enabling from adding the handler twice, which would bind every
  // action twice.
  BattleEvent::OnRoundActionBind.Remove(HandlerOf(this));
  BattleEvent::OnRoundActionBind.Add(HandlerOf(this));
}

void BattleAssistant::OnDestroy() {
  BattleEvent::OnRoundActionBind.Remove(HandlerOf(this));
}

void BattleAssistant::OnActionBind(scenix::Ref<scenix::Director> director,
                                   scenix::Ref<scenix::Timeline> timeline,
                                   const scenix::SharedRef<EpisodeAction>& e) {
  // The binding is static and so shared by all assistants. It gets all it needs from the
  // arguments.
  trackbinding->BindAll(director, timeline, e);
}

static const auto kBattleAssistant = scenix::Register<BattleAssistant, scenix::Component>()
                                         .Field<&BattleAssistant::trackbinding>()
                                         .Field<&BattleAssistant::player>()
                                         .Method<&BattleAssistant::Awake>()
                                         .Method<&BattleAssistant::OnEnable>()
                                         .Method<&BattleAssistant::OnActionBind>();

}  // namespace Druv::Battle
