/*
 * Adds a lasting buff effect to a role or removes it, through the hub's effect manager, and tells
 * the listeners about the change. Adding needs a loaded template and removing doesn't. An Add that
 * is played too early finds no prefab and does nothing; TakeTemplate then plays it again.
 * `playState` carries that wish from Play to the loader's callback, and `ab` records whether the
 * prefab came from a load of this step.
 */
#include "battle/playback/episodes/episode_buff_fx_sustained.h"

#include "battle/playback/actors/card.h"
#include "battle/playback/actors/role.h"
#include "battle/playback/layout/battle_component_hub.h"
#include "battle/playback/player/battle_event.h"
#include "battle/presentation/buffs/battle_fx_manager.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"

namespace Druv::Battle {

using namespace scenix;

void EpisodeBuffFxSustained::Play(bool main) {
  isMain = main;
  // Remove is complete at once, so it leaves Stop behind and a template arriving later won't
  // repeat it. Add leaves Play, which TakeTemplate looks for. Any other operation changes nothing
  // but `isMain`.
  if (operation == BuffOperation::Remove) {
    playState = EpisodePlayState::Stop;
    RemoveBuff();
  } else if (operation == BuffOperation::Add) {
    playState = EpisodePlayState::Play;
    AddBuff();
  }
}

void EpisodeBuffFxSustained::AddBuff() {
  // Without a prefab this ends before the listeners are told, so the repeated Play after loading
  // is the one that announces the buff.
  const auto role = prefab ? FindRole(id) : nullptr;
  if (!role) return;
  // The template is shared, but the manager copies it at once.
  if (const auto card = role->GetCard()) {
    // Must come before AddBuffFx, so that the copy is made at the card's size.
    prefab->GetTransform()->SetLocalScale(Vector3(card->thisOrderSize));
  }
  const auto hub = FindHub();
  if (hub && hub->fxManager) hub->fxManager->AddBuffFx(id, buffId, buffLevel, prefab);
  // Raised even if there is no hub or manager, as listeners follow the buff and not its effect.
  // The last argument is true for an added buff and false for a removed one.
  RaiseGuarded(BattleEvent::OnBattleBuffChangeCallback, role->id, buffId, buffLevel, true);
}

void EpisodeBuffFxSustained::RemoveBuff() {
  const auto role = FindRole(id);
  if (!role) return;
  const auto hub = FindHub();
  if (hub && hub->fxManager) hub->fxManager->RemoveBuffFx(id, buffId, buffLevel);
  RaiseGuarded(BattleEvent::OnBattleBuffChangeCallback, role->id, buffId, buffLevel, false);
}

void EpisodeBuffFxSustained::SetupBuffAnimation() {}
void EpisodeBuffFxSustained::RecoverBuffAnimtion() {}

// Holds the parent up just while the template is on its way; after that the step has nothing to
// wait for.
bool EpisodeBuffFxSustained::ShouldWait() {
  return IsAheadOfAsset(state) && AwaitAsset();
}

void EpisodeBuffFxSustained::Clear() {
  Unload();
  Episode::Clear();
}

// Removing uses no template, so a Remove isn't listed for loading, and neither is an Add without a
// resource.
void EpisodeBuffFxSustained::CollectLoadingTask(InOut<LoadingTasks> taskList) {
  if (operation == BuffOperation::Add && !res.empty()) taskList.value.push_back(shared_from_this());
}

void EpisodeBuffFxSustained::Load() {
  waitResourceLoad = false;
  // Lets go of the template of an earlier load first, even if `res` is now empty.
  DropTemplate();
  if (res.empty()) return;
  state = LoadingState::Loading;
  MarkLoadStart();
  // Noted before the request, so that DropTemplate can tell a load under way from a prefab set by
  // hand.
  ab = res;
  LoadAsset(res, "EpisodeBuffFxSustained",
            scenix::Bind<&EpisodeBuffFxSustained::TakeTemplate>(Shared(this)));
}

void EpisodeBuffFxSustained::TakeTemplate(const Loader& loader) {
  prefab = AssetOf<SceneObject>(loader);
  failed_ = !prefab;
  // A failed loader is cleared at once. After a success it is kept until DropTemplate.
  if (failed_) return ClearLoader();
  state = LoadingState::Loaded;
  loadStartTime = 0;
  if (playState == EpisodePlayState::Play && !ShouldWaitResourceLoad()) Play(isMain);
}

// An empty `ab` means that the prefab wasn't loaded by this step, so it is left in place.
// Otherwise both are emptied together.
void EpisodeBuffFxSustained::DropTemplate() {
  ClearLoader();
  if (ab.empty()) return;
  prefab = nullptr;
  ab.clear();
}

void EpisodeBuffFxSustained::Unload() {
  DropTemplate();
  state = LoadingState::Unloaded;
  playState = EpisodePlayState::Stop;
  loadStartTime = 0;
}

// Goes by the state and not by the prefab, so it is also true while IsAheadOfAsset holds.
bool EpisodeBuffFxSustained::IsLoaded() {
  return state == LoadingState::Loaded || IsAheadOfAsset(state);
}

std::string EpisodeBuffFxSustained::GetResourceName() {
  return res;
}

namespace {
using S = EpisodeBuffFxSustained;
const auto kSustained = Register<EpisodeBuffFxSustained, Episode>()
                            .Method<&S::Play>()
                            .Method<&S::ShouldWait>()
                            .Method<&S::Clear>()
                            .Method<&S::AddBuff>()
                            .Method<&S::RemoveBuff>()
                            .Method<&S::SetupBuffAnimation>()
                            .Method<&S::RecoverBuffAnimtion>()
                            .Method<&S::Load>()
                            .Method<&S::Unload>()
                            .Method<&S::IsLoaded>()
                            .Method<&S::CollectLoadingTask>()
                            .Method<&S::GetResourceName>()
                            .Field<&S::id>()
                            .Field<&S::buffId>()
                            .Field<&S::buffLevel>()
                            .Field<&S::res>()
                            .Field<&S::ab>()
                            .Field<&S::state>()
                            .Field<&S::prefab>()
                            .Field<&S::operation>()
                            .Field<&S::playState>()
                            .Field<&S::isMain>();
}  // namespace

}  // namespace Druv::Battle
