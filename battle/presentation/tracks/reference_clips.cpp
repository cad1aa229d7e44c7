/*
 * Plays two kinds of clip whose objects are looked up by name in the director: one fades a card's
 * colour, the other shows a pooled object. Each asset's Fill turns its name into an object before
 * the behaviour runs. The behaviours then hold state for the length of the play, gathered
 * materials or a pooled instance, and let go of it in OnGraphStop.
 */
#include "battle/presentation/tracks/reference_clips.h"

#include <utility>

#include "battle/playback/actors/card.h"
#include "battle/presentation/effects/pooled_effect.h"
#include "battle/presentation/tracks/register_track.h"
#include "engine/draw/material.h"
#include "engine/effects/particle_renderer.h"
#include "engine/math/color.h"
#include "engine/math/scalar.h"
#include "engine/scene/layers.h"
#include "pools/game_object_pool.h"

namespace Druv::Battle {

using Base::GameObjectPool;
using Base::PoolType;

// A `card` that was set beforehand is kept when `go` is missing. Outside a preview the method ends
// before it gathers materials, so `psMat` stays empty and SetParticleAlpha has nothing to do.
void PlayableColorBehaviour::OnGraphStart(const Playable&) {
  if (go) card = go->GetComponent<Card>();
  if (!card || !scenix::Director::isPreviewing) return;
  card->Initialize();
  for (const auto& renderer :
       card->GetSceneObject()->GetComponentsInChildren<scenix::ParticleRenderer>()) {
    if (const auto material = renderer->GetSharedMaterial()) psMat.push_back(material);
  }
}

void PlayableColorBehaviour::PrepareFrame(const Playable& playable, const FrameData&) {
  if (!card) return;
  // With the default colours and curve, a progress of 0.5 gives white with an alpha of 0.5.
  const scenix::Color color =
      scenix::Lerp(sourceColor, destColor, curve.Evaluate(playable.GetProgress()));
  card->SetSpriteColor(color, scenix::Layers::kAll);
  SetParticleAlpha(color.a);
}

void PlayableColorBehaviour::OnGraphStop(const Playable&) {
  // Has to come before the list is cleared, since SetParticleAlpha walks `psMat`. The materials
  // are shared ones, so a faded alpha would otherwise outlast the preview.
  SetParticleAlpha(1);
  psMat.clear();
}

void PlayableColorBehaviour::SetParticleAlpha(float alpha) const {
  for (const auto& material : psMat) {
    if (!material) continue;
    // `_Color` is preferred and `_TintColor` is the substitute. The test after it skips a material
    // that has neither. The red, green and blue of the material are kept.
    const int32_t property = material->HasProperty(proprty_color) ? proprty_color : property_tint;
    if (material->HasProperty(property)) {
      material->SetColor(property, scenix::WithAlpha(material->GetColor(property), alpha));
    }
  }
}

void PlayableColorAsset::Fill(PlayableColorBehaviour& behaviour,
                              const scenix::Director& director) const {
  behaviour.go = director.GetReference(card);
}

void PlayablePrefabBehaviour::OnClipStart(const Playable&, const FrameData&) {
  if (!prefab) return;
  // The clip can start again within one play, for instance when the time is set back. Without this
  // the earlier instance would be overwritten and never returned to the pool.
  GiveBack();
  instance =
      TakeAsNew(prefab, PoolType::ParticleSystemDriver, source ? source->GetTransform() : nullptr);
}

void PlayablePrefabBehaviour::OnGraphStop(const Playable&) {
  GiveBack();
}

void PlayablePrefabBehaviour::GiveBack() {
  // The exchange empties `instance` as it hands it over, so the same object isn't released twice
  // when OnGraphStop follows a restart.
  GameObjectPool::ReleasePrefabPoolGameObject(PoolType::ParticleSystemDriver,
                                              std::exchange(instance, nullptr));
}

void PlayablePrefabAsset::Fill(PlayablePrefabBehaviour& behaviour,
                               const scenix::Director& director) const {
  behaviour.source = director.GetReference(source);
}

namespace {
const auto kPlayableColorBehaviour = RegisterBehaviour<PlayableColorBehaviour>()
                                         .Field<&PlayableColorBehaviour::sourceColor>()
                                         .Field<&PlayableColorBehaviour::destColor>()
                                         .Field<&PlayableColorBehaviour::curve>()
                                         .Field<&PlayableColorBehaviour::go>()
                                         .Field<&PlayableColorBehaviour::card>()
                                         .Field<&PlayableColorBehaviour::psMat>()
                                         .Field<&PlayableColorBehaviour::proprty_color>()
                                         .Field<&PlayableColorBehaviour::property_tint>();
const auto kPlayableColorAsset =
    RegisterClip<PlayableColorAsset>().Field<&PlayableColorAsset::card>();
const auto kPrefab = RegisterBehaviour<PlayablePrefabBehaviour>()
                         .Field<&PlayablePrefabBehaviour::prefab>()
                         .Field<&PlayablePrefabBehaviour::source>()
                         .Field<&PlayablePrefabBehaviour::instance>();
const auto kPrefabClip = RegisterClip<PlayablePrefabAsset>().Field<&PlayablePrefabAsset::source>();
}  // namespace

}  // namespace Druv::Battle
