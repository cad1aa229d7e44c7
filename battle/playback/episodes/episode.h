#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "battle/playback/loading/loading_task.h"
#include "engine/base/delegate.h"
#include "engine/object/ref.h"

namespace scenix {
class Director;
class Timeline;
}  // namespace scenix

namespace Druv::Base {
class AssetLoader_Loader;
}

namespace Druv::Battle {

class BattleComponentHub;
class BattleHud;
class BattlePlayer;
class Episode;
class Role;

using Episodes = std::vector<scenix::SharedRef<Episode>>;
using RoleIds = std::vector<uint32_t>;

enum class EpisodeState { Prepare = 0, Stop = 1, Playing = 2 };
enum class EpisodePlayState { Play = 0, Stop = 1, Pause = 2 };

// Ids above this one are those of weapons and summons.
constexpr uint32_t kLastRoleId = 12;

// One step of a replayed battle. Steps form a tree: the player owns the steps of its three lists,
// and each step its children. As it stands here, a step loads nothing, is over at once, and keeps
// no child that it is given. Main thread.
class Episode : public LoadingTask {
 public:
  using Loader = scenix::SharedRef<Base::AssetLoader_Loader>;
  using LoadCallback = scenix::Delegate<void(const Loader&)>;

  virtual void Play(bool main);  // `main`: started by the player, not by a parent
  // Asked once a frame by whoever waits for the step. Some steps advance by it.
  virtual bool IsPlaying();
  virtual double GetDuration();         // expected, in game seconds
  virtual bool HasAnyEpisodePlaying();  // also of the children that it doesn't wait for
  virtual void Stop();
  virtual bool ShouldWait();  // whether its parent plays on as long as it does
  virtual bool IsLoadResourceTimeOut();
  virtual bool ShouldWaitResourceLoad();  // false: it may start before its asset is there
  virtual void Bind(scenix::Ref<scenix::Director> director, scenix::Ref<scenix::Timeline> timeline);

  virtual void AppendSubEpisode(const scenix::SharedRef<Episode>& subEpisode, int32_t segment);
  virtual void AppendViceEpisode(const scenix::SharedRef<Episode>& vice);
  virtual void AppendMultiSegmentEpisode(const scenix::SharedRef<Episode>& episode);
  virtual void AppendDimEpisode(const scenix::SharedRef<Episode>& subEpisode, int32_t segment);
  virtual void AppendReviveEpisode(const scenix::SharedRef<Episode>& episode, int32_t segment);

  // Whether `next`, which may be null, can start while this step still plays.
  virtual bool ValidateEarlyPlay(const scenix::SharedRef<Episode>& next);
  virtual void PlayComplete();  // the player leaves it; not in the postlude
  virtual void Clear();         // before it goes back to the factory

  void Load() override;
  void Unload() override;
  bool IsLoaded() override;
  void CollectLoadingTask(scenix::InOut<LoadingTasks> taskList) override;
  std::string GetResourceName() override;

  // The step's own asset. What arrives after ClearLoader or another LoadAsset is not reported.
  void LoadAsset(const std::string& res, const std::string& tag, const LoadCallback& callback);
  void CreateLoader(const std::string& res, const std::string& tag);
  bool LoaderHasDispose() const;
  void ClearLoader();

  scenix::SharedRef<Episode> GetParent() const;
  void SetParent(const scenix::SharedRef<Episode>& parent);

  static void TimeOutCallback(const scenix::SharedRef<Episode>& episode, const std::string& des);

  // With this on, a battle starts while skills and effects still load. A step then waits for its
  // asset up to `loadResourceTimeOut` real seconds from the start of the load, and gives up.
  static inline bool CanExecuteBeforeResLoad = false;
  static constexpr float kDefaultTimeOut = 5;
  static inline float loadResourceTimeOut = kDefaultTimeOut;
  static inline scenix::Delegate<void(const scenix::SharedRef<Episode>&, const std::string&)>
      playEpisodeTimeOut;

  scenix::Ref<BattlePlayer> player;  // absent while it lies in the factory
  bool waitResourceLoad = true;
  double loadStartTime = 0;  // real time; 0 while no load is under way
  int32_t reportIndex = 0;
  Loader _Loader;

 protected:
  Episode() = default;

  // Each is null when something on the way to it is missing. An unknown id is reported.
  scenix::SharedRef<Role> FindRole(uint32_t id) const;
  scenix::Ref<BattleHud> FindHud(uint32_t id) const;
  scenix::Ref<BattleComponentHub> FindHub() const;
  // The same by the rule for casters: above kLastRoleId only among the weapons.
  scenix::SharedRef<Role> FindCaster(uint32_t id, bool warn) const;

  void MarkLoadStart();
  // What a load brought, when it is a T.
  template <class T>
  static scenix::Ref<T> AssetOf(const Loader& loader) {
    return dynamic_cast<T*>(ObjectOf(loader));
  }
  // Whether it may have been started while its asset, which is in `state`, is on its way.
  bool IsAheadOfAsset(LoadingState state);
  // Whether such a step goes on waiting. When it doesn't, the time-out is reported.
  bool AwaitAsset();

  // Clears the children, gives them back to the factory and empties the list.
  void Recycle(Episodes& children);
  // Counts the game time since `began` as played; with a `list`, only for a step of that list.
  void AddPlayedTime(double began, Episodes BattlePlayer::*list = nullptr);

 private:
  friend class Factory;

  static scenix::Object* ObjectOf(const Loader& loader);

  std::weak_ptr<Episode> parent_;
  bool isPooled_ = false;
};

// Work on the children of a step. A child may reach the scripts, and they may clear the battle; the
// walk then ends with the emptied list, which itself has to outlive the call. A child that fails to
// start or stop is logged.
void PlayAll(const Episodes& children);
void StopAll(const Episodes& children);
bool IsAnyPlaying(const Episodes& children);
bool IsAnyAwaited(const Episodes& children);  // plays, and should be waited for
void CollectAll(const Episodes& children, LoadingTasks& tasks);

}  // namespace Druv::Battle
