#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>

#include "battle/playback/player/answering_event.h"
#include "engine/base/guard.h"
#include "engine/object/ref.h"

namespace scenix {
class Director;
class Timeline;
}  // namespace scenix

namespace Druv::Battle {

class BattleActorNode;
class BattleHud;
class EpisodeAction;
class Role;

// All that battles tell the scripts. The events are shared by every player, and handlers stay from
// battle to battle. Raise them with RaiseGuarded: a failing handler must not end the battle. Main
// thread.
class BattleEvent {
 public:
  template <class... A>
  using Event = scenix::Event<A...>;
  template <class... A>
  using Handler = scenix::Delegate<void(A...)>;
  using Text = const std::string&;
  using BubbleTextEvent = AnsweringEvent<std::optional<std::string>, int32_t>;

  using LoadingEventHandler = Handler<>;
  using LoadingProgressEventHandler = Handler<float>;
  using BattleEventHandler = Handler<Text>;
  using RoundEventHandler = Handler<int32_t>;
  using WeaponPowerEventHandler = Handler<Text>;
  using RequireBubbleTextHandler = BubbleTextEvent::Handler;
  using ClickNodeHandler = Handler<scenix::Ref<BattleActorNode>>;
  using BattleBossHpChangeInfo = Handler<int32_t, double, double>;
  using BattleHpChangeInfo = Handler<int32_t, uint32_t, uint32_t>;
  using BattleRoleDeadInfo = Handler<uint32_t>;
  using BattleLuaCallBack = Handler<Text, scenix::Ref<scenix::Object>>;
  using BattleBuffChangeCallback = Handler<uint32_t, int32_t, int32_t, bool>;
  using BattleRolePropChangedHandler = Handler<uint32_t, double, double, double, double>;
  using BattleRoleLoaded = Handler<const scenix::SharedRef<Role>&>;

  static inline Event<> OnLoadingBegin;
  static inline Event<> OnLoadingCompleted;
  static inline Event<float> OnLoadingProgressChanged;

  // "BattleBegin", "BattleEnd" or "BattleSkip".
  static inline Event<Text> OnBattleEvent;
  static inline Event<int32_t> OnRoundBegin;
  // An action's timeline is about to play on the director, and its tracks have to be bound.
  static inline Event<scenix::Ref<scenix::Director>, scenix::Ref<scenix::Timeline>,
                      const scenix::SharedRef<EpisodeAction>&>
      OnRoundActionBind;
  static inline Event<Text> OnWeaponPowerChange;      // "value#id"
  static inline BubbleTextEvent OnRequireBubbleText;  // the text of a static bubble by its id

  static inline Event<int32_t> OnBattleDialog;        // the text key of a cut-scene's page
  static inline Event<int32_t> OnBattleSuspend;       // the caster
  static inline Event<int32_t> OnClickBattleSuspend;  // the caster
  static inline Event<int32_t> OnBubbleShow;          // the sound

  static inline Event<int32_t, double, double> OnBattleBossHpChange;  // change, value, maximum
  static inline Event<int32_t, uint32_t, uint32_t> OnBattleHpChange;  // damage, source, target
  static inline Event<uint32_t> OnRoleDeadInfo;
  static inline Event<Text, scenix::Ref<scenix::Object>> OnBattleLuaCallBack;
  // Role, buff, level, and whether it is added.
  static inline Event<uint32_t, int32_t, int32_t, bool> OnBattleBuffChangeCallback;
  static inline Event<scenix::Ref<BattleHud>> OnBattleMpMaxCallback;
  // Role, property, and its three values.
  static inline Event<uint32_t, double, double, double, double> OnBattleRolePropChanged;
  static inline Event<const scenix::SharedRef<Role>&> OnBattleRoleLoaded;

  // The client never raises these.
  static inline Event<Text> OnBattleBegin;
  static inline Event<Text> OnBattleEnd;
  static inline Event<Text> OnBattleSkip;
  static inline Event<int32_t> OnRoundEnd;
  static inline Event<int32_t> OnBattleNarration;
  static inline Event<scenix::Ref<BattleActorNode>> OnClickNodeHandler;

  // Drops every handler, for a restart.
  static void ClearAll();
};

}  // namespace Druv::Battle
