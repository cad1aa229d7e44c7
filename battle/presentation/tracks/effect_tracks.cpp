/*
 * Runs effect objects through drivers for spawn, flash and crack clips. Targets travel from the
 * track or its caller to the clip assets, and from a clip into its behaviour. The behaviour makes
 * its drivers when the graph starts, plays them when the clip starts, steps them on each frame and
 * destroys them when the graph stops. The `drivers` list is the state that all these steps share,
 * and for flashes the position in it decides the node.
 */
#include "battle/presentation/tracks/effect_tracks.h"

#include <utility>

#include "battle/playback/actors/battle_actor_node.h"
#include "battle/presentation/effects/stencil_driver.h"
#include "battle/presentation/tracks/register_track.h"
#include "core/config/config.h"

namespace Druv::Battle {

using scenix::Director;

void EffectBehaviour::ProcessFrame(const Playable& playable, const FrameData&, Bound) {
  ForEachDriver([&](const Driver& driver, size_t) {
    driver->Simulate(static_cast<float>(playable.GetTime()),
                     static_cast<float>(playable.GetDuration()));
  });
}

void EffectBehaviour::OnClipPause(const Playable&, const FrameData&) {
  ForEachDriver([](const Driver& driver, size_t) { driver->Clear(); });
}

void EffectBehaviour::OnGraphStop(const Playable&) {
  // The list is emptied before the first Destroy, so a stop that comes in meanwhile, or a second
  // one, destroys nothing twice.
  for (const Driver& driver : std::exchange(drivers, {})) {
    if (driver) driver->Destroy();
  }
}

void EffectBehaviour::AddDriver(const Playable& playable, scenix::Ref<scenix::Transform> place,
                                const scenix::Vector3& offset) {
  const auto driver = std::make_shared<ParticleSystemDriver>(prefab);
  // In the list before Attach runs, so that a play that ends during Attach still destroys this
  // driver.
  Keep(driver, playable);
  driver->Attach(place, offset);
}

void EffectBehaviour::Keep(const Driver& driver, const Playable& playable) {
  drivers.push_back(driver);
  // The driver is prepared with the clip's length, 2 for a clip that lasts 2. A preview leaves
  // this step out.
  if (!Director::isPreviewing)
    driver->PrepareParticleSystem(static_cast<float>(playable.GetDuration()));
}

void ParticleSpawnBehaviour::OnGraphStart(const Playable& playable) {
  for (const auto& place : parents) {
    // A null entry gets no driver: three parents of which one is gone give two effects.
    if (place) AddDriver(playable, place, offset);
  }
  // The single parent counts only for an empty list. A list that holds nothing but null entries
  // shows nothing.
  if (parents.empty() && parent) AddDriver(playable, parent, offset);
}

void ParticleSpawnBehaviour::OnClipStart(const Playable&, const FrameData&) {
  ForEachDriver([](const Driver& driver, size_t) { driver->Play(); });
}

void ParticleSpawnClip::Fill(ParticleSpawnBehaviour& behaviour, const Director&) const {
  behaviour.parent = parent;
  behaviour.parents = parents;
}

void ParticleSpawnTrack::Unbind() {
  // The track's own list must go too, or the next FillClips would hand the former targets to the
  // clips again.
  parents.clear();
  for (const auto& clip : GetClipAssets<ParticleSpawnClip>()) {
    clip->parent = nullptr;
    clip->parents.clear();
  }
}

void ParticleSpawnTrack::FillClips(const Director& director) {
  const auto parent = director.GetBindingAs<scenix::Transform>(this);
  if (!parent && parents.empty()) return;
  for (const auto& clip : GetClipAssets<ParticleSpawnClip>()) {
    // Once either is set both are written, so a bound transform with an empty list also wipes the
    // parents a clip had before.
    clip->parent = parent;
    clip->parents = parents;
  }
}

void FlashBehaviour::OnGraphStart(const Playable& playable) {
  // One driver for each node, even a null one, so that driver i belongs to nodes[i]. Leaving one
  // out would shift all that follow.
  for (size_t i = 0; i < nodes.size(); ++i) AddDriver(playable);
  if (nodes.empty() && parent) AddDriver(playable, parent);
}

void FlashBehaviour::OnClipStart(const Playable&, const FrameData&) {
  ForEachDriver([this](const Driver& driver, size_t i) {
    // The lone driver made for `parent` has no node at its index and stays where OnGraphStart
    // attached it.
    if (i < nodes.size()) driver->Attach(nodes[i]);
    driver->Play();
  });
}

void FlashClip::Fill(FlashBehaviour& behaviour, const Director&) const {
  behaviour.parent = parent;
  behaviour.nodes = nodes;
}

void FlashTrack::Unbind() {
  SetClipNodes({});
}

// FillClips is not overridden here, so the start of a play leaves the nodes as the last call set
// them.
void FlashTrack::SetClipNodes(const std::vector<Node>& flashed) {
  for (const auto& clip : GetClipAssets<FlashClip>()) clip->nodes = flashed;
}

bool FlashTrack::IsAtCaster() const {
  return bindingStamp == TrackBindingStamp::Binding_Src ||
         bindingStamp == TrackBindingStamp::Binding_SrcArea;
}

void CrazingBehaviour::OnGraphStart(const Playable& playable) {
  if (!source || !Base::Config::EnableCrazingBehaviour) return;
  const auto driver = std::make_shared<ParticleSystemStencilDriver>(prefab);
  Keep(driver, playable);
  if (!Director::isPreviewing) driver->InitStencilData();
}

void CrazingBehaviour::OnClipStart(const Playable&, const FrameData&) {
  // Asked again because the switch may have changed since the graph started. A driver made by then
  // is neither attached nor played, but OnGraphStop still destroys it.
  if (!source || !Base::Config::EnableCrazingBehaviour) return;
  ForEachDriver([this](const Driver& driver, size_t i) {
    driver->Attach(source, source, static_cast<int32_t>(i));
    driver->Play();
  });
}

// Takes the place of the base's Clear, which would end the cracks with the clip. Destroy in
// OnGraphStop ends them instead.
void CrazingBehaviour::OnClipPause(const Playable&, const FrameData&) {}

void CrazingClip::Fill(CrazingBehaviour& behaviour, const Director&) const {
  behaviour.source = source;
}

void CrazingTrack::Unbind() {
  source = nullptr;
  for (const auto& clip : GetClipAssets<CrazingClip>()) clip->source = nullptr;
}

void CrazingTrack::FillClips(const Director&) {
  // Unlike in ParticleSpawnTrack a null source is copied as well, so a track without one empties
  // its clips.
  for (const auto& clip : GetClipAssets<CrazingClip>()) clip->source = source;
}

namespace {

const auto kEffect = RegisterBehaviour<EffectBehaviour>()
                         .Field<&EffectBehaviour::prefab>()
                         .Field<&EffectBehaviour::parent>()
                         .Field<&EffectBehaviour::drivers>();

// The base given here already lists prefab, parent and drivers.
const auto kSpawn = RegisterBehaviour<ParticleSpawnBehaviour, EffectBehaviour>()
                        .Field<&ParticleSpawnBehaviour::parents>()
                        .Field<&ParticleSpawnBehaviour::offset>();
const auto kSpawnClip = RegisterClip<ParticleSpawnClip>()
                            .Field<&ParticleSpawnClip::parent>()
                            .Field<&ParticleSpawnClip::parents>();
const auto kSpawnTrack = RegisterTrack<ParticleSpawnTrack>()
                             .Field<&ParticleSpawnTrack::bindingStamp>()
                             .Field<&ParticleSpawnTrack::segment>()
                             .Field<&ParticleSpawnTrack::parents>();

const auto kFlash = RegisterBehaviour<FlashBehaviour, EffectBehaviour>()
                        .Field<&FlashBehaviour::flashed>()
                        .Field<&FlashBehaviour::nodes>();
const auto kFlashClip =
    RegisterClip<FlashClip>().Field<&FlashClip::parent>().Field<&FlashClip::nodes>();
const auto kFlashTrack = RegisterTrack<FlashTrack>()
                             .Field<&FlashTrack::bindingStamp>()
                             .Field<&FlashTrack::segment>()
                             .Field<&FlashTrack::nodes>();

const auto kCrazing =
    RegisterBehaviour<CrazingBehaviour, EffectBehaviour>().Field<&CrazingBehaviour::source>();
const auto kCrazingClip = RegisterClip<CrazingClip>().Field<&CrazingClip::source>();
const auto kCrazingTrack =
    RegisterTrack<CrazingTrack>().Field<&CrazingTrack::segment>().Field<&CrazingTrack::source>();

}  // namespace

}  // namespace Druv::Battle
