/*
 * Holds playback up by answering true from IsPlaying, and can show a mask shaped after an actor
 * meanwhile. The shared base loads the mask's prefab, builds the mask under the hub and announces
 * the pause. The two steps built on it differ in what ends the pause: one registers for a click,
 * the other asks a callback. In both, IsPlaying does more than report, since it takes the mask
 * down when the pause is over, so it has to be called until it answers false.
 */
#include "battle/playback/episodes/episode_suspend.h"

#include "battle/playback/actors/battle_actor_node.h"
#include "battle/playback/actors/role.h"
#include "battle/playback/layout/battle_component_hub.h"
#include "battle/playback/layout/battle_input.h"
#include "battle/playback/player/battle_event.h"
#include "battle/presentation/bubbles/talking_bubble_manager.h"
#include "battle/presentation/effects/particle_utility.h"
#include "core/util/game_scheme_proxy.h"
#include "engine/draw/material.h"
#include "engine/object/register.h"
#include "pools/asset_loader_loader.h"

namespace Druv::Battle {

using namespace scenix;

bool EpisodeMask::ShowMask() {
  Stop();  // what an earlier play left
  const auto role = FindCaster(caster, true);
  const auto hub = FindHub();
  if (!role || !role->node || !hub) return false;
  node = role->node;
  // No prefab still counts as success, with `node` set and maskGo left null.
  if (!prefab) return true;

  maskGo = SceneObject::Instantiate(prefab, hub->GetTransform());
  const auto place = maskGo->GetTransform();
  place->SetLocalPosition(Vector3(0));
  ParticleUtility::ReplaceMeshForNode(maskGo, node);
  if (place->GetChildCount() > 0) {
    // The mask's root stays at the hub's origin; only its first child is moved to where the actor
    // stands.
    place->GetChild(0)->SetPosition(node->GetTransform()->GetPosition());
  }
  using Common::GameSchemeProxy;
  Guard([&] { GameSchemeProxy::LangUtil::TranslateGameObject(maskGo); });
  Guard([&] { GameSchemeProxy::LangUtil::SetFontSize(maskGo); });
  return true;
}

// The introduction bubble goes before listeners hear of the pause. A missing hub or bubble manager
// doesn't keep the event back.
void EpisodeMask::Announce() {
  const auto hub = FindHub();
  if (hub && hub->bubbleManager) hub->bubbleManager->DestroyBattleIntroductionBubble();
  RaiseGuarded(BattleEvent::OnBattleSuspend, static_cast<int32_t>(caster));
}

void EpisodeMask::Stop() {
  // maskGo is emptied at once, since IsPlaying calls Stop again at each query after the end.
  Destroy(std::exchange(maskGo, nullptr));
}

void EpisodeMask::Clear() {
  // Stop is virtual, so in EpisodeSuspend this also takes the click handler off. The mask goes
  // before the prefab it was made from.
  Stop();
  Unload();
  Episode::Clear();
}

void EpisodeMask::CollectLoadingTask(InOut<LoadingTasks> taskList) {
  taskList.value.push_back(shared_from_this());
}

void EpisodeMask::Load() {
  if (state != LoadingState::Unloaded) return;
  state = LoadingState::Loading;
  LoadAsset(res, tag_, scenix::Bind<&EpisodeMask::TakeTemplate>(Shared(this)));
}

void EpisodeMask::TakeTemplate(const Loader& loader) {
  // An answer for a path other than the present `res` counts as failed too. Unload then puts the
  // state back to Unloaded, so that a later Load asks again.
  failed_ = loader->asset.IsAbsent() || loader->assetPath != res;
  if (failed_) return Unload();
  state = LoadingState::Loaded;
  prefab = AssetOf<SceneObject>(loader);
}

void EpisodeMask::Unload() {
  ClearLoader();
  prefab = nullptr;
  state = LoadingState::Unloaded;
}

bool EpisodeMask::IsLoaded() {
  return state == LoadingState::Loaded;
}

std::string EpisodeMask::GetResourceName() {
  return res;
}

EpisodeSuspend::EpisodeSuspend() : EpisodeMask("EpisodeSuspend") {}

void EpisodeSuspend::Play(bool) {
  suspend = ShowMask();
  if (!suspend) return;
  // The hub needs no check: ShowMask has answered true only after finding one. The input is kept
  // because Stop needs it when the hub can't be reached.
  input_ = FindHub()->input;
  if (input_) input_->RegisterOnClickHandler(scenix::Bind<&EpisodeSuspend::OnClick>(Shared(this)));
  Announce();
}

// Only lowers the flag and tells listeners; the position plays no part. Mask and handler go at the
// next IsPlaying, not while the click is being handled.
bool EpisodeSuspend::OnClick(Vector2) {
  suspend = false;
  RaiseGuarded(BattleEvent::OnClickBattleSuspend, static_cast<int32_t>(caster));
  return true;
}

bool EpisodeSuspend::IsPlaying() {
  if (!suspend) Stop();
  return suspend;
}

void EpisodeSuspend::Stop() {
  EpisodeMask::Stop();
  if (const auto input = std::exchange(input_, nullptr)) {
    // The delegate is built afresh from the same method and object as in Play, so those two must
    // match for the handler to be found. Emptying input_ makes this happen once per Play.
    input->DeregisterOnClickHandler(scenix::Bind<&EpisodeSuspend::OnClick>(Shared(this)));
  }
}

EpisodeSuspendNew::EpisodeSuspendNew() : EpisodeMask("EpisodeSuspendNew") {}

void EpisodeSuspendNew::Play(bool) {
  if (ShowMask()) Announce();
  // Set even when ShowMask fails, as here the callback ends the pause and not the mask. In that
  // case nothing is announced.
  suspend = true;
}

bool EpisodeSuspendNew::IsPlaying() {
  // The answer replaces the value from Play at each call. Answers of true, true, false hold the
  // battle for two queries, and the third removes the mask.
  suspend = SuspendHandler.Ask();
  if (!suspend) Stop();
  return suspend;
}

void EpisodeSuspendNew::Clear() {
  // Callbacks from this use must not decide over the next one.
  SuspendHandler.Clear();
  EpisodeMask::Clear();
}

void EpisodeSuspendNew::RegisterSuspendEndHandler(const Delegate<bool()>& function) {
  SuspendHandler.Add(function);
}

Delegate<bool()> EpisodeSuspendNew::GetSuspendHandler() const {
  return SuspendHandler.Last();
}

// Assigning replaces: after two registrations and one assignment a single callback is left, where
// RegisterSuspendEndHandler would make it three.
void EpisodeSuspendNew::SetSuspendHandler(const Delegate<bool()>& function) {
  SuspendHandler.Clear();
  SuspendHandler.Add(function);
}

namespace {
const auto kMask = Register<EpisodeMask, Episode>()
                       .Method<&EpisodeMask::Stop>()
                       .Method<&EpisodeMask::Clear>()
                       .Method<&EpisodeMask::Load>()
                       .Method<&EpisodeMask::Unload>()
                       .Method<&EpisodeMask::IsLoaded>()
                       .Method<&EpisodeMask::CollectLoadingTask>()
                       .Method<&EpisodeMask::GetResourceName>()
                       .Field<&EpisodeMask::caster>()
                       .Field<&EpisodeMask::suspend>()
                       .Field<&EpisodeMask::prefab>()
                       .Field<&EpisodeMask::maskGo>()
                       .Field<&EpisodeMask::res>()
                       .Field<&EpisodeMask::state>()
                       .Field<&EpisodeMask::node>()
                       .Field<&EpisodeMask::mat>()
                       .Field<&EpisodeMask::oriMat>();
const auto kSuspend = Register<EpisodeSuspend, EpisodeMask>()
                          .Method<&EpisodeSuspend::Play>()
                          .Method<&EpisodeSuspend::IsPlaying>()
                          .Method<&EpisodeSuspend::Stop>()
                          .Method<&EpisodeSuspend::OnClick>();
const auto kSuspendNew =
    Register<EpisodeSuspendNew, EpisodeMask>()
        .Method<&EpisodeSuspendNew::Play>()
        .Method<&EpisodeSuspendNew::IsPlaying>()
        .Method<&EpisodeSuspendNew::Clear>()
        .Method<&EpisodeSuspendNew::RegisterSuspendEndHandler>()
        .Property<&EpisodeSuspendNew::GetSuspendHandler, &EpisodeSuspendNew::SetSuspendHandler>(
            "SuspendHandler");
}  // namespace

}  // namespace Druv::Battle
