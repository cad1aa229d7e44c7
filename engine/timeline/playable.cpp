/*
 * Holds a behaviour together with its clip's time and duration, and registers the calls that a
 * behaviour can take. The values live in a state behind a pointer, so copies of a Playable that
 * share it see the same time.
 */
#include "engine/timeline/playable.h"

#include <utility>

#include "engine/object/register.h"

namespace scenix {

Playable::Playable(SharedRef<PlayableBehaviour> behaviour, double duration)
    : state_(std::make_shared<State>(State{std::move(behaviour), duration})) {}

// Nothing is cut here, so a time beyond the duration gives more than 1. A clip without length
// counts as complete, which also avoids a division by zero; 0.25 s of 0.5 s gives 0.5.
float Playable::GetProgress() const noexcept {
  return state_->duration > 0 ? static_cast<float>(state_->time / state_->duration) : 1;
}

namespace {
using Kind = FrameData::Kind;
const bool kKinds = RegisterEnum<Kind, Kind::Playback, Kind::Evaluate>();
const auto kFrame = Register<FrameData>().Field<&FrameData::kind>().Field<&FrameData::deltaTime>();
const auto kBehaviour = Register<PlayableBehaviour>()
                            .Step<&PlayableBehaviour::OnGraphStart>()
                            .Step<&PlayableBehaviour::OnClipStart>()
                            .Step<&PlayableBehaviour::PrepareFrame>()
                            .Step<&PlayableBehaviour::ProcessFrame>()
                            .Step<&PlayableBehaviour::OnClipPause>()
                            .Step<&PlayableBehaviour::OnGraphStop>();
const auto kPlayable = Register<Playable>()
                           .Method<&Playable::GetBehaviour>()
                           .Method<&Playable::GetTime>()
                           .Method<&Playable::SetTime>()
                           .Method<&Playable::GetDuration>()
                           .Method<&Playable::SetDuration>();
}  // namespace

}  // namespace scenix
