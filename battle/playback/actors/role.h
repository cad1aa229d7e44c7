#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>

#include "battle/playback/actors/role_data.h"
#include "battle/playback/loading/loading_task.h"
#include "battle/presentation/effects/transform_snapshot.h"
#include "engine/base/delegate.h"
#include "engine/object/ref.h"

namespace scenix {
class AudioSource;
class Director;
class SceneObject;
class Timeline;
class Transform;
}  // namespace scenix

namespace Druv::Battle {

class BattleActorNode;
class BattleHud;
class BattlePlayer;
class Card;
class CardSnapshot;
class Episode;
class EpisodeAction;

enum class SkillType { Unknown = 0, OnHit = 1 };

// Ties the tracks of a timeline that is about to play on the director.
using BindTimeline =
    scenix::Delegate<void(scenix::Ref<scenix::Director>, scenix::Ref<scenix::Timeline>)>;

// One combatant: an actor on a position of the layout, a weapon, or a summon on its master's
// position. Loading it borrows its model from the pool and attaches it to its node; its skills play
// on that node's director. A role without a node or director does nothing with them. Main thread.
class Role : public LoadingTask {
 public:
  enum class State { Unknown = 0, Dead = 1, OnHit = 2 };  // bits

  // Also switches the player's EnableInterruptSkillBySelf off.
  explicit Role(scenix::Ref<BattlePlayer> player);

  void Init(uint32_t id, const std::string& res, int32_t pos);  // an actor
  void Init(uint32_t id);                                       // a weapon
  void Init(uint32_t id, const std::string& res,
            const scenix::SharedRef<Role>& master);  // a summon
  static void Init();
  void SetHud(uint32_t id, int32_t hp, int32_t mp, int32_t maxhp, int32_t maxmp, int32_t level,
              const std::string& faction, bool isLargeHp, int32_t hpLayer, bool isBoss);
  void SetBossData(double hpStart, double hpEnd);
  void SetBubbleData(const std::string& heroName, int32_t starLv, const std::string& info1,
                     const std::string& info2, int32_t campID, const std::string& words);
  void EnableSimpleShadow(bool enable);

  // A model that can't be had is replaced by the default one; without that, the role takes its
  // node all the same.
  void Load() override;
  void Unload() override;  // of a loaded role, also forgets `res`, `position` and `master`
  bool IsLoaded() override;
  void CollectLoadingTask(scenix::InOut<LoadingTasks> taskList) override;
  std::string GetResourceName() override;
  // Attaches a copy of `roleProto` instead of a model that hasn't arrived.
  void LoadDefault();
  void InternalLoad();  // takes a weapon's node
  void InternalLoad(scenix::Ref<scenix::SceneObject> go);
  void InternalUnload();

  void Clear();  // before it goes back to the factory
  // The start of a replay: its state, its bar's values, its node's place and all of its model. The
  // player saves it when loading ends, and Reset goes back to it.
  void SavePlayState();
  void Reset();
  void LateUpdate();

  bool IsDead() const;
  bool IsState(State s) const;  // any of its bits
  void SetState(State s);       // Dead alone is NotifyDead
  void RemoveState(State s);
  void NotifyDead();
  void NotifyRevive();

  void PlayDirector(const scenix::SharedRef<EpisodeAction>& action, SkillType skillType,
                    const BindTimeline& bind);
  bool IsPlayingSkill() const;
  bool IsPlayingSkill(double fixDuring) const;  // and not yet so many seconds
  std::string GetPlayingAssetName() const;
  void StopDirector(const scenix::SharedRef<Episode>& episode);
  void StopAllDirector();
  void SetSkillType(const scenix::SharedRef<Episode>& episode,
                    SkillType skillType);  // is being hit
  void SetDirector(scenix::Ref<scenix::Director> director, scenix::Ref<scenix::SceneObject> node);
  scenix::Ref<scenix::Transform> GetRoleTransform() const;  // the director's
  scenix::Ref<Card> GetCard() const;                        // the node's
  scenix::Ref<BattleHud> GetHud() const;                    // likewise

  static inline std::string roleRes =
      "animations/characters/22_feituzhanshi/edit_22_feituzhanshi.prefab";
  static inline scenix::Ref<scenix::SceneObject> roleProto;  // set by the scripts
  static inline bool loadProto = true;

  uint32_t id = 0;
  std::string res;  // the model's bundle; empty for a weapon
  int32_t position = 0;
  scenix::SharedRef<Role> master;
  scenix::Ref<scenix::SceneObject> roleGO;
  scenix::Ref<BattlePlayer> player;
  scenix::Ref<BattleActorNode> node;
  const scenix::SharedRef<BattleHudData> hudData = std::make_shared<BattleHudData>();
  const scenix::SharedRef<BattleBubbleData> bubbleData = std::make_shared<BattleBubbleData>();
  State roleState = State::Unknown;
  scenix::Ref<scenix::Director> director;
  scenix::Ref<scenix::AudioSource> audio;
  bool isDefaultRes = false;
  LoadingState loadingState = LoadingState::Unloaded;
  bool isSimpleShadow = false;

 private:
  struct Start {
    State state = State::Unknown;
    BattleHudValues values;
    std::optional<TransformSnapshot> place;  // of the node
    scenix::SharedRef<const CardSnapshot> model;
  };

  bool TakeModel(const std::string& requested, scenix::Ref<scenix::SceneObject> model);
  void Attach(scenix::Ref<scenix::SceneObject> model);
  void DetachKeepingPlace();
  void GiveBackModel();
  scenix::Ref<BattleActorNode> FindNode() const;
  void TakeNode();
  void EndDeath();

  Start start_;
};

}  // namespace Druv::Battle
