/*
 * Fades a dark sprite over the battle and lifts the renderers of lit roles in front of it.
 * SetDimPlaneActive writes the goal into the one shared DimPlaneInfo and applies it at once or
 * starts UpdateDimPlane, a routine that moves the alpha frame by frame and then calls the waiting
 * callbacks. The registered objects choose between their own layer and the front one by the
 * player's light targets and by whether a fade runs. SetBattlePlayer has to come first, since the
 * plane is the player's child and the routine runs on the player.
 */
#include "battle/presentation/stage/dim_plane.h"

#include <algorithm>
#include <utility>

#include "battle/playback/player/battle_player.h"
#include "battle/playback/player/role_id_set.h"
#include "core/config/config.h"
#include "engine/base/guard.h"
#include "engine/draw/sprite_renderer.h"
#include "engine/frame/time.h"
#include "engine/math/scalar.h"
#include "engine/object/register.h"

namespace Druv::Battle {

using Base::Config;
using scenix::Log;
using scenix::Ref;
using scenix::Renderer;
using scenix::SpriteRenderer;

namespace {

// Looked up anew at each call, because Clear puts another object in its place.
DimPlaneInfo& Shared() {
  return *DimPlaneRenderer::dimPlaneInfo;
}

// The object is never switched off here.
void Show(Renderer& plane, bool isShown) {
  plane.SetEnabled(isShown);
  // Clear switches the object off, and an enabled renderer on an inactive object is not drawn.
  if (isShown) plane.GetSceneObject()->SetActive(true);
}

}  // namespace

// Has to run while the renderers are still in their own layers, or the front layer would be stored
// as theirs. Both lists share an index. Renderers added below the root later are not noticed, but
// while none was found the next call searches again.
void DimPlaneRenderer::DimRendererInfo::InitRendererData() {
  if (!renderers.empty() || !rootObj) return;
  renderers = rootObj->GetComponentsInChildren<Renderer>();
  sortingLayerNameSet.clear();
  for (const auto& each : renderers) sortingLayerNameSet.push_back(each->GetSortingLayerName());
}

// Moves the renderers only when the object changes sides. A role that leaves the light targets
// during a fade stays in front, because it is lit already and the fade runs; the call after the
// fade then puts it back. `forceDim` overrides both.
void DimPlaneRenderer::DimRendererInfo::ResetSortingLayer(bool forceDim, Ref<BattlePlayer> player) {
  if (!Config::EnableDimEffect || !rootObj || !dimPlaneRenderer || !player) return;
  InitRendererData();
  const bool isLit =
      player->lightTargetsSet->Contains(roleId) || (isLight && dimPlaneRenderer->IsFading());
  const bool isInFront = isLit && !forceDim;
  const size_t count = std::min(renderers.size(), sortingLayerNameSet.size());
  // Without renderers `isLight` is left as it is, so that a later call that finds some still moves
  // them.
  if (isInFront == isLight || count == 0) return;
  isLight = isInFront;
  for (size_t i = 0; i < count; ++i) {
    // A renderer may have been destroyed since the list was taken.
    if (!renderers[i]) continue;
    renderers[i]->SetSortingLayerName(isLight ? dimSortingLayerName : sortingLayerNameSet[i]);
  }
}

void DimPlaneRenderer::SetBattlePlayer(Ref<BattlePlayer> battlePlayer) {
  player = battlePlayer;
}

// The root object is the key, so there is one entry for each. The reset right away brings an
// object to the front whose role is lit already; without a player it does nothing.
void DimPlaneRenderer::AddDimObject(const scenix::SharedRef<DimRendererInfo>& dimRendererInfo) {
  if (!Config::EnableDimEffect) return;
  if (!dimRendererInfo->rootObj) return Log::Error("AddDimObject rootObj不能为空");
  dimRendererSet.Set(dimRendererInfo->rootObj, dimRendererInfo);
  dimRendererInfo->ResetSortingLayer(false, player);
}

void DimPlaneRenderer::RemoveDimObject(Ref<scenix::SceneObject> obj) {
  if (!Config::EnableDimEffect || !dimRendererSet.Contains(obj)) return;
  // Taken out before the erase, which drops the set's own share of it.
  const auto info = dimRendererSet[obj];
  dimRendererSet.Erase(obj);
  if (info) info->ResetSortingLayer(false, player);
}

void DimPlaneRenderer::ResetSortingLayer(bool foceDim) {
  // Walks a copy, so the loop holds even if the set changes meanwhile.
  for (const auto& [root, info] : decltype(dimRendererSet)(dimRendererSet)) {
    if (info) info->ResetSortingLayer(foceDim, player);
  }
}

// Only a plane that was found is remembered, so a missing one is searched for and reported at each
// call. Before a player is set the result is null without a report.
Ref<Renderer> DimPlaneRenderer::GetDimPlaneRenderer() {
  if (dimPlaneRenderer || !player) return dimPlaneRenderer;
  if (const auto plane = player->GetTransform()->Find("DimPlane"))
    dimPlaneRenderer = plane->GetSceneObject()->GetComponent<Renderer>();
  else
    Log::WriteLine(scenix::LogLevel::Error, "在子节点中未找到 DimPlane 节点，请手动创建", {},
                   player.Get());
  return dimPlaneRenderer;
}

bool DimPlaneRenderer::IsDim() const {
  return Shared().bEnabled;
}

bool DimPlaneRenderer::IsFading() const {
  return Shared().animationRoutine.IsRunning();
}

bool DimPlaneRenderer::SetDimPlaneActive(bool bEnabled, bool bImmediately,
                                         const Action& fadeCallback) {
  if (!Config::EnableDimEffect) return false;
  // Added before the checks below, so the callback also waits when this request starts no fade.
  AddAnimationCompleteAction(fadeCallback);
  DimPlaneInfo& info = Shared();
  // The running fade already has this goal: only its clock goes back to 0, and no second routine
  // starts.
  if (bEnabled == info.bEnabled && IsFading()) {
    info.costTime = 0;
    return true;
  }
  const Ref<Renderer> plane = GetDimPlaneRenderer();
  if (!plane) return false;
  const Ref<SpriteRenderer> sprite = dynamic_cast<SpriteRenderer*>(plane.Get());
  info.bEnabled = bEnabled;
  info.costTime = 0;
  // Must come before StartFade, because the first call gives the sprite its initial color, and the
  // fade starts from the alpha it finds.
  const DimPlaneConfig& config = TakeConfig(*plane);
  info.targetAlpha = bEnabled ? config.maxAlpha : config.minAlpha;
  if (!bImmediately) {
    StartFade(sprite);
    return true;
  }
  // The handle is emptied before the layers are reset. IsFading is then false, and objects that
  // are no longer lit can go back.
  std::exchange(info.animationRoutine, {}).Stop();
  if (sprite) sprite->color.a = info.targetAlpha;
  Show(*plane, bEnabled);
  ResetSortingLayer(false);
  return true;
}

// Reads the component once and copies its times into the shared info; Clear makes that info new,
// so the next battle reads it again. A missing component is reported and added with its defaults,
// which keeps the result valid.
const DimPlaneConfig& DimPlaneRenderer::TakeConfig(const Renderer& plane) {
  DimPlaneInfo& info = Shared();
  if (info.dimPlaneConfig) return *info.dimPlaneConfig;
  const Ref<scenix::SceneObject> object = plane.GetSceneObject();
  info.dimPlaneConfig = object->GetComponent<DimPlaneConfig>();
  if (!info.dimPlaneConfig) {
    Log::Error("DimPlane节点未能找到 DimPlaneConfig 组件");
    info.dimPlaneConfig = object->AddComponent<DimPlaneConfig>();
  }
  const DimPlaneConfig& config = *info.dimPlaneConfig;
  info.duration = config.fadeDuration;
  info.deltaTime = config.deltaTime;
  if (const auto sprite = object->GetComponent<SpriteRenderer>()) {
    sprite->color = config.initColor;
    info.orgAlpha = config.initColor.a;
  }
  return config;
}

// One that runs already goes on from here to the new target.
void DimPlaneRenderer::StartFade(Ref<SpriteRenderer> sprite) {
  DimPlaneInfo& info = Shared();
  info.orgAlpha = sprite ? sprite->color.a : 0;
  if (!sprite) return Log::Error("The DimPlane node has no sprite renderer");
  // A running routine reads the shared values in each step, so changing them turns it around. At
  // alpha 0.3 on the way up to 0.75, a request to clear fades from 0.3 to 0 over the full
  // duration.
  if (IsFading() || info.orgAlpha == info.targetAlpha || !player) return;
  info.animationRoutine = player->StartRoutine(UpdateDimPlane(sprite));
}

scenix::Routine DimPlaneRenderer::UpdateDimPlane(Ref<SpriteRenderer> spriteRenderer) {
  // Clear may replace the shared info while the routine is suspended; this share keeps the
  // reference below valid.
  const scenix::SharedRef<DimPlaneInfo> held = dimPlaneInfo;
  DimPlaneInfo& info = *held;
  // Whatever the rest of the frame still changes, such as the light targets or the goal, counts
  // before the plane is shown.
  co_await waitForEndOfFrame;
  Show(*spriteRenderer, true);
  if (info.bEnabled) ResetSortingLayer(false);  // in front before it darkens

  while (info.targetAlpha != spriteRenderer->color.a) {
    // With the defaults a step is 1/60 of 0.2 seconds, so a fade takes 12 steps at time scale 1
    // and stands still at scale 0. Step 6 from 0 to 0.75 gives 0.375.
    info.costTime += info.deltaTime * scenix::Time::GetScale();
    // Twelve added steps may miss the duration by a rounding error, hence the approximate test. A
    // duration of 0 is over at once and never divides.
    const bool isOver =
        info.costTime >= info.duration || scenix::Approximately(info.costTime, info.duration);
    // The last step sets the target itself, so that the alpha matches it exactly.
    spriteRenderer->color.a =
        isOver ? info.targetAlpha
               : scenix::Lerp(info.orgAlpha, info.targetAlpha, info.costTime / info.duration);
    if (isOver) break;
    co_await scenix::NextFrame();
  }

  // Emptied first, so that IsFading is false for the callbacks, which may ask for a new fade, and
  // for the reset that puts objects back.
  info.animationRoutine = {};
  Show(*spriteRenderer, info.bEnabled);
  // The list is emptied before the calls: each callback runs once, and one that is added by a
  // callback waits for the next fade.
  scenix::RaiseGuarded(std::exchange(animationCompleteAction, {}));
  if (!info.bEnabled) ResetSortingLayer(false);  // behind only now that it is gone
}

void DimPlaneRenderer::AddAnimationCompleteAction(const Action& callback) {
  if (!Config::EnableDimEffect) return;
  // The listeners are null while there are none.
  const auto held = animationCompleteAction.Listeners();
  if (!held || std::find(held->begin(), held->end(), callback) == held->end())
    animationCompleteAction.Add(callback);
}

void DimPlaneRenderer::RemoveAnimationCompleteAction(const Action& callback) {
  if (Config::EnableDimEffect) animationCompleteAction.Remove(callback);
}

void DimPlaneRenderer::Clear() {
  if (!Config::EnableDimEffect) return;
  if (dimPlaneRenderer) dimPlaneRenderer->GetSceneObject()->SetActive(false);
  animationCompleteAction.Clear();
  // Stopped through the old info, since its handle is out of reach once a new one takes its place.
  Shared().animationRoutine.Stop();
  player = nullptr;
  dimPlaneRenderer = nullptr;
  dimPlaneInfo = std::make_shared<DimPlaneInfo>();
  dimRendererSet = {};
}

namespace {
using Plane = DimPlaneRenderer;
using Entry = Plane::DimRendererInfo;
const auto kConfig = scenix::Register<DimPlaneConfig, scenix::Component>()
                         .Field<&DimPlaneConfig::initColor>()
                         .Field<&DimPlaneConfig::maxAlpha>()
                         .Field<&DimPlaneConfig::minAlpha>()
                         .Field<&DimPlaneConfig::fadeDuration>()
                         .Field<&DimPlaneConfig::deltaTime>();
const auto kDimPlaneInfo = scenix::Register<DimPlaneInfo>()
                               .Field<&DimPlaneInfo::costTime>()
                               .Field<&DimPlaneInfo::duration>()
                               .Field<&DimPlaneInfo::deltaTime>()
                               .Field<&DimPlaneInfo::targetAlpha>()
                               .Field<&DimPlaneInfo::orgAlpha>()
                               .Field<&DimPlaneInfo::animationRoutine>()
                               .Field<&DimPlaneInfo::bEnabled>()
                               .Field<&DimPlaneInfo::dimPlaneConfig>();
// Both lists are registered and can be changed from outside, so ResetSortingLayer goes by the
// shorter one.
const auto kEntry = scenix::Register<Entry>()
                        .Field<&Entry::roleId>()
                        .Field<&Entry::rootObj>()
                        .Field<&Entry::dimSortingLayerName>()
                        .Field<&Entry::dimPlaneRenderer>()
                        .Field<&Entry::sortingLayerNameSet>()
                        .Field<&Entry::renderers>()
                        .Field<&Entry::isLight>()
                        .Method<&Entry::InitRendererData>()
                        .Method<&Entry::ResetSortingLayer>();
const auto kPlane = scenix::Register<Plane, scenix::Component>()
                        .Field<&Plane::dimPlaneInfo>()
                        .Field<&Plane::player>()
                        .Field<&Plane::dimPlaneRenderer>()
                        .Field<&Plane::animationCompleteAction>()
                        .Field<&Plane::dimRendererSet>()
                        .NotStored()
                        .Method<&Plane::SetBattlePlayer>()
                        .Method<&Plane::AddDimObject>()
                        .Method<&Plane::RemoveDimObject>()
                        .Method<&Plane::ResetSortingLayer>()
                        .Method<&Plane::SetDimPlaneActive>()
                        .Method<&Plane::GetDimPlaneRenderer>()
                        .Method<&Plane::IsDim>()
                        .Method<&Plane::IsFading>()
                        .Method<&Plane::UpdateDimPlane>()
                        .Method<&Plane::AddAnimationCompleteAction>()
                        .Method<&Plane::RemoveAnimationCompleteAction>()
                        .Method<&Plane::Clear>();
}  // namespace

}  // namespace Druv::Battle
