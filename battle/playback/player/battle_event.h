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
  template <class Function>
  using Event = scenix::EventOf<Function>;
  template <class Function>
  using Handler = scenix::Delegate<Function>;
  using Text = const std::string&;
  using BubbleTextEvent = AnsweringEvent<std::optional<std::string>, int32_t>;

  using LoadingEventHandler = Handler<void()>;
  using LoadingProgressEventHandler = Handler<void(float progress)>;
  using BattleEventHandler = Handler<void(Text name)>;
  using RoundEventHandler = Handler<void(int32_t round)>;
  using WeaponPowerEventHandler = Handler<void(Text valueAndId)>;
  using RequireBubbleTextHandler = Handler<std::optional<std::string>(int32_t bubbleId)>;
  using ClickNodeHandler = Handler<void(scenix::Ref<BattleActorNode> node)>;
  using BattleBossHpChangeInfo = Handler<void(int32_t change, double hp, double maximum)>;
  using BattleHpChangeInfo = Handler<void(int32_t damage, uint32_t sourceId, uint32_t targetId)>;
  using BattleRoleDeadInfo = Handler<void(uint32_t roleId)>;
  using BattleLuaCallBack = Handler<void(Text message, scenix::Ref<scenix::Object> boundObject)>;
  using BattleBuffChangeCallback =
      Handler<void(uint32_t roleId, int32_t buffId, int32_t level, bool isAdded)>;
  using BattleRolePropChangedHandler =
      Handler<void(uint32_t roleId, double propId, double prop1, double prop2, double prop3)>;
  using BattleRoleLoaded = Handler<void(const scenix::SharedRef<Role>& role)>;

  static inline Event<LoadingEventHandler> OnLoadingBegin;
  static inline Event<LoadingEventHandler> OnLoadingCompleted;
  static inline Event<LoadingProgressEventHandler> OnLoadingProgressChanged;  // from 0 to 1

  // "BattleBegin", "BattleEnd" or "BattleSkip".
  static inline Event<BattleEventHandler> OnBattleEvent;
  static inline Event<RoundEventHandler> OnRoundBegin;
  // An action's timeline is about to play on the director, and its tracks have to be bound.
  static inline Event<void(scenix::Ref<scenix::Director> director,
                           scenix::Ref<scenix::Timeline> timeline,
                           const scenix::SharedRef<EpisodeAction>& action)>
      OnRoundActionBind;
  static inline Event<WeaponPowerEventHandler> OnWeaponPowerChange;  // "value#id"
  static inline BubbleTextEvent OnRequireBubbleText;  // the text of a static bubble by its id

  static inline Event<void(int32_t textKey)> OnBattleDialog;  // a page of a cut-scene
  static inline Event<void(int32_t casterId)> OnBattleSuspend;
  static inline Event<void(int32_t casterId)> OnClickBattleSuspend;
  static inline Event<void(int32_t soundId)> OnBubbleShow;

  static inline Event<BattleBossHpChangeInfo> OnBattleBossHpChange;
  static inline Event<BattleHpChangeInfo> OnBattleHpChange;
  static inline Event<BattleRoleDeadInfo> OnRoleDeadInfo;
  // From a skill's timeline, "param#caster#target,target"; "removeBuff#role#buff" when a buff ends.
  static inline Event<BattleLuaCallBack> OnBattleLuaCallBack;
  static inline Event<BattleBuffChangeCallback> OnBattleBuffChangeCallback;
  static inline Event<void(scenix::Ref<BattleHud> hud)> OnBattleMpMaxCallback;
  static inline Event<BattleRolePropChangedHandler> OnBattleRolePropChanged;
  static inline Event<BattleRoleLoaded> OnBattleRoleLoaded;

  // The client never raises these.
  static inline Event<BattleEventHandler> OnBattleBegin;
  static inline Event<BattleEventHandler> OnBattleEnd;
  static inline Event<BattleEventHandler> OnBattleSkip;
  static inline Event<RoundEventHandler> OnRoundEnd;
  static inline Event<void(int32_t textKey)> OnBattleNarration;
  static inline Event<ClickNodeHandler> OnClickNodeHandler;

  // Drops every handler, for a restart.
  static void ClearAll();
};

}  // namespace Druv::Battle
