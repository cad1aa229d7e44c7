#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "battle/playback/episodes/episode.h"
#include "battle/playback/player/battle_event.h"
#include "battle/playback/player/role_id_set.h"
#include "battle/playback/player/run.h"
#include "engine/base/ordered_map.h"
#include "engine/math/math.h"
#include "engine/scene/component.h"

namespace scenix {
class UICanvas;
}

namespace Druv::Battle {

class BattleBackgroundDirectory;
class BattleBackgroundLoader;
class BattleComponentHub;
class BattleLayoutDirectory;
class BattleLayoutLoader;
class BattleRandom;
class EpisodeDim;
class EpisodeMultiSegmentFloatText;
class Factory;
class LensrigController;
class LightController;
enum class DimOperation : int32_t;

// The canvas of the game's screens that lies below the bars of a battle.
constexpr std::string_view kBelowHudCanvas = "UIRoot/CanvasBelowHUD";

// The groups of the LightController: while a battle plays, and for all else.
constexpr int32_t kBattleLights = 1;
constexpr int32_t kScreenLights = 2;

// When a step of the main list is expected to play, in seconds from the battle's start.
struct BattleReportTimeData {
  int32_t reportIndex = 0;
  double startTime = 0;  // rounded to two decimals
  double endTime = 0;
};

// Replays a battle that the server has fought. The scripts describe it call by call in the order of
// its report, then load and play it, and learn what happens through BattleEvent:
//
//   player:BattleBegin(stageType)
//   player:InitializeRandom(seed)
//   player:RegisterActor(id, position, model)
//   player:BeginSkill(id, {target}, timeline, reportIndex)
//   player:AppendHud(target, -30, 0, 0, segment, id, 30)
//   player:EndSkill()
//   player:Load()          -- Play() at OnLoadingCompleted, ClearBattle() before the next battle
//
// Handlers of the events may call anything here, Stop and ClearBattle included. Main thread.
class BattlePlayer : public scenix::Component {
 public:
  using Text = const std::string&;
  using Colors = const std::vector<scenix::Color>&;
  using Step = scenix::SharedRef<Episode>;
  using Roles = scenix::OrderedMap<uint32_t, scenix::SharedRef<Role>>;
  using BoundObject = scenix::Ref<scenix::Object>;
  using InternalEventHandler =
      scenix::Delegate<void(Text param, const Step& ep, BoundObject bindObject)>;

  BattlePlayer();

  void Awake() override;
  void LateUpdate() override;
  void OnDestroy() override;
  void InitializeDimPlane();

  // ---- The stage and the cast (battle_cast.cpp) ----

  // A layout by its path, or the one of `layoutDirectory` that fits the occupied positions best; an
  // `id` from 1 on asks for that boss layout. The background is set afterwards.
  void BattleBegin(Text mapres);
  void BattleBegin(int32_t stageType);
  void BattleBegin(int32_t id, int32_t stageType);
  void SetLayout(Text path, int32_t id);
  void SetBackground(Text path, float Yoffset);
  void SetLayoutOccupiedPosition(int32_t pos);
  void InitializeRandom(int32_t seed);
  void EnableSimpleShadow(bool enable);  // for roles registered afterwards
  void SetUseMeshSimplify(bool v);
  bool GetUseMeshSimplify() const;
  void SetNeedSaveTimeDataDic(bool value);
  void SetBubbleFontSize(int32_t size);
  void SetSpeedUp(bool flag);
  void SetMaskEnable(bool enable);
  bool GetEnableInterruptSkillBySelf() const;
  void SetEnableInterruptSkillBySelf(bool enable);

  // These throw Error for an id that is registered already.
  void RegisterActor(uint32_t id, int32_t pos, Text res);
  void RegisterWeapon(uint32_t id);
  void RegisterSummoned(uint32_t id, uint32_t master, Text res);
  // These do nothing for an id that is not an actor's.
  void SetActorHudData(uint32_t id, int32_t hp, int32_t mp, int32_t maxhp, int32_t maxmp,
                       int32_t level, Text faction, bool isLargeHp, int32_t hpLayer, bool isBoss);
  void SetActorBossHpData(uint32_t id, double hpStart, double hpEnd);
  void SetActorBubbleData(uint32_t id, Text heroName, int32_t starLv, Text info1, Text info2,
                          int32_t campID, Text words);

  scenix::SharedRef<Role> GetRole(uint32_t id, bool warn) const;  // weapons and summons first
  scenix::SharedRef<Role> GetWeapon(uint32_t id, bool warn) const;
  scenix::SharedRef<Role> GetSummonByPos(int32_t pos) const;
  std::vector<scenix::SharedRef<Role>> GetCast() const;  // the actors, then weapons and summons
  int32_t RandomRange(int32_t min, int32_t max);

  // ---- The steps (battle_steps.cpp) ----

  // Each of these adds a step to the prelude, the postlude or the main list and makes it the
  // current action, which gets the sub-steps that follow.
  void SetupPrelude(Text path);
  void SetupPreludeCutscene(Text resrouce);
  void SetupContainer(const scenix::Delegate<void()>& action);
  void SetupPostlude(Text path);
  void SetupPostludeCutscene(Text resrouce);
  void RoundStart(int32_t round, int32_t reportIndex, float minDuring);
  void RoundEnd(int32_t reportIndex);
  void BeginSkill(uint32_t casterID, const RoleIds& targets, Text resource, int32_t reportIndex);
  void BeginSkill(uint32_t casterID, Text resource, int32_t reportIndex);
  void SetupSuspend(uint32_t casterID, Text resource);
  void SetupSuspendNew(uint32_t casterID, Text resource, const scenix::Delegate<bool()>& function);
  void SetupCutscene(Text resrouce);
  void EndSkill();

  // These add a step to the main list and leave the current action as it is.
  void InsertHightLight(uint32_t casterID, bool enable);
  void WeaponPowerChange(uint32_t casterID, uint32_t masterId, int32_t value, int32_t segment);
  void WeaponPowerChangeBySegment(uint32_t casterID, uint32_t masterId, int32_t value,
                                  int32_t segment);
  void AppendEpisode(const Step& episode);

  void InsertSkillDetail(uint32_t casterID, Text name, Colors keyColor, Text imageName);
  void InsertNormalSkillDetail(uint32_t casterID, Text res, Text name, Colors keyColor,
                               Text imageName);
  // Scripts still call these; they have no effect.
  void InsertOutsideSkill(uint32_t casterID, Text name, Colors keyColor, Text imageName);
  void Reset(uint32_t casterID, Text resrouce);
  void BattleEnd();

  // ---- The sub-steps of the current action; nothing without one (battle_sub_steps.cpp) ----

  void AppendSegmentTarget(const RoleIds& targets);
  void AppendSegmentTargetNew(const RoleIds& targets, const RoleIds& allHitTargets);
  // A reaction whose resource has "die" in its name is also played by the target's summon.
  scenix::SharedRef<EpisodeAction> AppendAction(uint32_t target, Text res, int32_t segment);
  void AppendCountDamage(uint32_t target, uint32_t from, int32_t dmg, int32_t segment);
  void AppendHud(uint32_t target, int32_t deltaHp, int32_t deltaMp, int32_t deltaSP,
                 int32_t segment, uint32_t from, int32_t dmg);
  // With a negative segment it starts together with the action.
  void AppendTalkingBubble(uint32_t target, Text text, int32_t segment, int32_t soundID);
  void AppendFloatText(uint32_t target, Text style, Text text, float delay, float offsetX,
                       float offsetY, int32_t segment, Text colors);
  scenix::SharedRef<EpisodeMultiSegmentFloatText> AppendMultiSegmentFloatText();
  void AppendMultiSegmentFloatTextInfo(
      uint32_t target, Text style, Text text, float delay, float offsetX, float offsetY,
      const scenix::SharedRef<EpisodeMultiSegmentFloatText>& multiFloatText, int32_t segment,
      Text multiStyle);
  void AppendWinningStreak(uint32_t casterID, uint32_t targetId, Text assetPath, float delay,
                           float offsetX, float offsetY, int32_t segment);
  scenix::SharedRef<EpisodeDim> AppendDimEffect(uint32_t casterID, const RoleIds& targetIdList,
                                                DimOperation operation, int32_t segment);
  Step AppendReviveEpisode(uint32_t casterID, const RoleIds& targetIdList, int32_t segment);
  void AppendAddBuff(uint32_t casterID, int32_t buffID, Text icon, int32_t segment);
  void AppendRemoveBuff(uint32_t casterID, int32_t buffID, int32_t segment);
  void AppendAddBuffArray(uint32_t casterID, int32_t buffID, Text icon, int32_t segment);
  void AppendRemoveBuffArray(uint32_t casterID, int32_t buffID, Text icon, int32_t segment);
  void AppendModifyMaxHp(uint32_t casterID, double maxhp, int32_t segment);
  void AppendModifyHp(uint32_t casterID, double hp, int32_t segment);
  void AppendBuffFx(uint32_t casterID, Text res, int32_t segment);
  void AppendAddSustainedBuffFx(uint32_t casterID, int32_t buffId, int32_t buffLevel, Text res,
                                int32_t segment, int32_t buffFlag);
  void AppendRemoveSustainedBuffFx(uint32_t casterId, int32_t buffId, int32_t buffLevel,
                                   int32_t segment);
  void AppendRolePropChange(uint32_t casterID, int32_t segment, double propId, double prop1,
                            double prop2, double prop3);

  // ---- Loading (battle_loading.cpp) ----

  // Loads the layout, then all else side by side. A resource that can't be had is logged, and the
  // battle does without it; without its layout, loading ends with an error and never completes.
  void Load();
  scenix::Routine LoadWork();
  void Unload();

  // ---- Playing and clearing (battle_play.cpp) ----

  void Play();
  void Replay();  // from where loading left it, whatever still plays
  void Stop();    // with "BattleSkip"
  void SkipToPostlude();
  void Close();
  scenix::Routine PlayWork();
  scenix::Routine PlayPostlude();
  Step GetPlayingEpisode() const;
  Step GetCurrentAction() const;
  void SetCurrentAction(const Step& action);

  void ClearBattle();
  // Keeps the stage and the team at the positions 0 to 5 for a further battle.
  void ClearBattleRightPals();
  void UnloadEpisodes(const Episodes& steps);
  void ClearEpisodes(scenix::InOut<Episodes> steps);

  // ---- What timelines raise; unknown names are ignored (timeline_events.cpp) ----

  void OnEventEpisode(Text eventName, Text param, const Step& ep, BoundObject bindObject);
  void OnHitHandler(Text param, const Step& ep, BoundObject bindObject);
  void OnDieHandler(Text param, const Step& ep, BoundObject bindObject);
  void OnNextHandler(Text param, const Step& ep, BoundObject bindObject);
  void OnRevive(Text param, const Step& ep, BoundObject bindObject);
  void OnSummoned(Text param, const Step& ep, BoundObject bindObject);
  void OnChangeBody(Text param, const Step& ep, BoundObject bindObject);
  void OnHideBody(Text param, const Step& ep, BoundObject bindObject);
  void OnLuaCallbackHandler(Text param, const Step& ep, BoundObject bindObject);
  void OnShowSkillInfo(Text param, const Step& ep, BoundObject bindObject);
  void OnShowNormalSkillInfo(Text param, const Step& ep, BoundObject bindObject);
  void OnStartDie(Text param, const Step& ep, BoundObject bindObject);
  void OnSummonBorn(Text param, const Step& ep, BoundObject bindObject);

  // ---- To the scripts (battle_event.cpp) ----

  void FireRoundStart(int32_t round);
  void FireWeaponPowerChanged(int32_t value, uint32_t sid);
  void RolePropChanged(uint32_t caster, double propId, double prop1, double prop2, double prop3);
  void RoleLoaded(const scenix::SharedRef<Role>& role);

  // ---- The scripts' handlers; one that is added twice is called twice (battle_handlers.cpp) ----

  void RegisterLoadingBeginHandler(const BattleEvent::LoadingEventHandler& handler);
  void UnRegisterLoadingBeginHandler(const BattleEvent::LoadingEventHandler& handler);
  void RegisterLoadingCompleteHandler(const BattleEvent::LoadingEventHandler& handler);
  void UnRegisterLoadingCompleteHandler(const BattleEvent::LoadingEventHandler& handler);
  void RegisterLoadingProgressChangedHandler(
      const BattleEvent::LoadingProgressEventHandler& handler);
  void UnRegisterLoadingProgressChangedHandler(
      const BattleEvent::LoadingProgressEventHandler& handler);
  void RegisterBattleEventHandler(const BattleEvent::BattleEventHandler& handler);
  void UnRegisterBattleEventHandler(const BattleEvent::BattleEventHandler& handler);
  void RegisterRoundEventHandler(const BattleEvent::RoundEventHandler& handler);
  void UnRegisterRoundEventHandler(const BattleEvent::RoundEventHandler& handler);
  void RegisterWeaponPowerEventHandler(const BattleEvent::WeaponPowerEventHandler& handler);
  void UnRegisterWeaponPowerEventHandler(const BattleEvent::WeaponPowerEventHandler& handler);
  void RegisterRequireBubbleTextHandler(const BattleEvent::RequireBubbleTextHandler& handler);
  void UnRegisterRequireBubbleTextHandler(const BattleEvent::RequireBubbleTextHandler& handler);
  void RegisterClickNodeHandlerr(const BattleEvent::ClickNodeHandler& handler);
  void UnRegisterClickNodeHandler(const BattleEvent::ClickNodeHandler& handler);
  // In spite of their names, these two are about the boss bar.
  void RegisterOnHitHandler(const BattleEvent::BattleBossHpChangeInfo& handler);
  void UnRegisterOnHitHandler(const BattleEvent::BattleBossHpChangeInfo& handler);
  void RegisterOnHpChangedHandler(const BattleEvent::BattleHpChangeInfo& handler);
  void UnRegisterOnHpChangedHandler(const BattleEvent::BattleHpChangeInfo& handler);
  void RegisterOnRoleDeadHandler(const BattleEvent::BattleRoleDeadInfo& handler);
  void UnRegisterOnRoleDeadHandler(const BattleEvent::BattleRoleDeadInfo& handler);
  void RegisterOnLuaCallbackHandler(const BattleEvent::BattleLuaCallBack& handler);
  void UnRegisterOnLuaCallbackHandler(const BattleEvent::BattleLuaCallBack& handler);
  void RegisterRolePropChangedHandler(const BattleEvent::BattleRolePropChangedHandler& handler);
  void UnRegisterRolePropChangedHandler(const BattleEvent::BattleRolePropChangedHandler& handler);
  void RegisterRoleLoadedHandler(const BattleEvent::BattleRoleLoaded& handler);
  void UnRegisterRoleLoadedHandler(const BattleEvent::BattleRoleLoaded& handler);
  void RegisterOnBattleBuffChangeCallbackHandler(
      const BattleEvent::BattleBuffChangeCallback& handler);
  void UnRegisterOnBattleBuffChangeCallbackHandler(
      const BattleEvent::BattleBuffChangeCallback& handler);

  // ---- Predicted times; 0 for what has no entry (battle_times.cpp) ----

  void ExecuteBattleDuration();  // for `battleStageType`, from the loaded steps
  double GetBattlePredictTime(int32_t stageType) const;
  double GetTimeByTargetReportIndex(int32_t stageType, int32_t reportIndex) const;
  int32_t GetReportIndexByTime(int32_t stageType, double targetTime) const;
  void ClearMultipleBattleDatas();
  void WriteRealTimeData(Text res, double duration, double start, double end, Text typeName,
                         int32_t reportIndex);
  double GetBttaleTime() const;  // game seconds since `startTime`

  static inline std::vector<scenix::Ref<BattlePlayer>> activeList;
  static inline scenix::Ref<BattlePlayer> Instance;  // the last one made, until any is closed

  // Set in the scene or by the scripts; each may be absent.
  scenix::Ref<LensrigController> lensrigController;
  scenix::Ref<LightController> lightController;
  scenix::Ref<BattleLayoutDirectory> layoutDirectory;
  scenix::Ref<BattleBackgroundDirectory> backgroundDirectory;
  scenix::Ref<scenix::UICanvas> UICanvas;  // seen through the battle camera during a battle
  scenix::Ref<scenix::SceneObject> mask;   // hidden when a battle begins

  scenix::Ref<scenix::Director> eventDirector;  // plays preludes and postludes
  scenix::Ref<BattleComponentHub> hub;          // of the layout, while it is loaded
  const scenix::SharedRef<BattleEvent> battleEvent;
  const scenix::SharedRef<Factory> factory;
  const scenix::SharedRef<BattleLayoutLoader> layoutLoader;
  const scenix::SharedRef<BattleBackgroundLoader> backgroundLoader;
  const scenix::SharedRef<RoleIdSet> lightTargetsSet;  // whom the dim plane keeps lit
  scenix::SharedRef<BattleRandom> random;
  scenix::OrderedMap<std::string, InternalEventHandler> internalHandlers;

  Roles roles;
  Roles weapons;  // and summons
  Episodes prelude;
  Episodes episodes;
  Episodes postlude;
  Episodes resetEpisodes;  // the scripts' own
  LoadingTasks loadingTask;
  LoadingTasks concurrent;  // slots of the tasks that are started and not yet counted

  Step currentAction;  // while playing: the skill that started last
  Step playingAction;  // the step that is waited for
  bool canPlayNext = false;
  scenix::RoutineHandle PlayRoutine;
  int32_t CurrentRound = 0;

  int32_t fontSize = 26;  // of the introduction bubbles
  bool bInterruptSkillBySelf = false;
  bool isMaxSpeed = false;
  bool isSimpleShadow = false;
  bool useMeshSimplify = false;

  int32_t battleStageType = 0;
  bool needSaveTimeDataDic = false;
  double predictTimeOfBattle = 0;  // the scripts' own
  double realTimeOfBattle = 0;     // game seconds spent on preludes, rounds and skills
  double startTime = 0;
  scenix::OrderedMap<int32_t, std::vector<BattleReportTimeData>> reportTimeDataDic;
  scenix::OrderedMap<int32_t, double> battlePredictTimes;
  std::string realTimeDataOutPut;

 private:
  void EnterInternalHandlers();
  void Interrupt();
  void StopSteps();
  void EndRoutines();
  void RemoveRightPals(Roles& team);

  Runs loads_;
  Runs plays_;
  bool hasPlayed_ = false;
  bool isClearing_ = false;
};

}  // namespace Druv::Battle
