/*
 * Copies an animation state into plain fields and back. SyncFrom reads the state, a script may
 * then change the speed or mixer parameters, and SyncTo writes those back. SyncParameterBehv can
 * run the two in Update and LateUpdate, so a change made between them reaches the state in the
 * same frame.
 */
#include "minigames/casualgame/animation/state_sync.h"

#include <utility>

#include "engine/object/register.h"

namespace CasualGame::lib_Pelvar::Helper {

using scenix::LineMixerState;
using scenix::PlaneMixerState;
using scenix::PlayState;

KinoraStateSync::KinoraStateSync(scenix::SharedRef<PlayState> state)
    : kinoraState(std::move(state)) {}

void KinoraStateSync::SyncFrom() {
  const PlayState* state = kinoraState.get();
  if (state == nullptr) return;
  Speed = state->speed;
  IsActive = state->isActive;
  IsStopped = state->IsStopped();
  IsPlaying = state->isPlaying;
  NormalizedTime = state->GetNormalizedTime();
  Duration = state->GetDuration();
  Time = state->time;
  // A line mixer fills only the first parameter, so paraFloat2 keeps its old value; for a state
  // that is no mixer both do.
  if (const auto* plane = dynamic_cast<const PlaneMixerState*>(state)) {
    paraFloat1 = plane->parameter.x;
    paraFloat2 = plane->parameter.y;
  } else if (const auto* line = dynamic_cast<const LineMixerState*>(state)) {
    paraFloat1 = line->parameter;
  }
}

// Writes whatever the fields hold, so SyncFrom should run once before it: a new mirror has Speed
// 0, and that would become the state's speed.
void KinoraStateSync::SyncTo() {
  PlayState* state = kinoraState.get();
  if (state == nullptr) return;
  state->speed = Speed;
  if (auto* plane = dynamic_cast<PlaneMixerState*>(state))
    plane->parameter = {paraFloat1, paraFloat2};
  else if (auto* line = dynamic_cast<LineMixerState*>(state))
    line->parameter = paraFloat1;
}

void SyncParameterBehv::Update() {
  if (autoUpdate && sync) sync->SyncFrom();
}

// With the default flags only this half runs, so a speed set directly on the state is overwritten
// by the mirror's in each LateUpdate.
void SyncParameterBehv::LateUpdate() {
  if (autoLateUpdate && sync) sync->SyncTo();
}

namespace {

const auto kSync =
    scenix::Register<ISync>().NoHotfix().Method<&ISync::SyncFrom>().Method<&ISync::SyncTo>();

const auto kMirror = scenix::Register<KinoraStateSync, ISync>()
                         .Constructor<scenix::SharedRef<PlayState>>()
                         .Field<&KinoraStateSync::kinoraState>()
                         .Field<&KinoraStateSync::Speed>()
                         .Field<&KinoraStateSync::NormalizedTime>()
                         .Field<&KinoraStateSync::Time>()
                         .Field<&KinoraStateSync::Duration>()
                         .Field<&KinoraStateSync::IsActive>()
                         .Field<&KinoraStateSync::IsStopped>()
                         .Field<&KinoraStateSync::IsPlaying>()
                         .Field<&KinoraStateSync::paraFloat1>()
                         .Field<&KinoraStateSync::paraFloat2>()
                         .Field<&KinoraStateSync::paraFloat3>()
                         .Method<&KinoraStateSync::SyncFrom>()
                         .Method<&KinoraStateSync::SyncTo>();

const auto kBehv = scenix::Register<SyncParameterBehv, scenix::Component>()
                       .Field<&SyncParameterBehv::sync>()
                       .Field<&SyncParameterBehv::autoUpdate>()
                       .Field<&SyncParameterBehv::autoLateUpdate>();

}  // namespace

}  // namespace CasualGame::lib_Pelvar::Helper
