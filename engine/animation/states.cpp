/*
 * Makes the states that code plays, chooses their clips and moves their time on. The transitions
 * create a fresh state, StatePlayer::Play makes it the present one, and Update then advances it
 * and lets its clip pose the object. The clip is asked for through the virtual GetClip at each
 * use, so a mixer can change clips between two frames while its time runs on.
 */
#include "engine/animation/states.h"

#include <algorithm>
#include <utility>

#include "engine/frame/time.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"

namespace scenix {

namespace {

// The first of equally near choices wins, and no choices give null. With thresholds 0 and 2 on a
// line, a parameter of 1 is as far from both and takes the first; 1.5 takes the second.
template <class Distance>
Ref<AnimationClip> Nearest(const std::vector<MixerChoice>& choices, const Distance& distance) {
  const auto nearest = std::ranges::min_element(choices, {}, distance);
  return nearest == choices.end() ? nullptr : nearest->clip;
}

// The state gets its own copy of the choices, so later changes to the transition's list don't
// reach it.
template <class Mixer>
SharedRef<PlayState> MixerOf(const std::vector<MixerChoice>& choices) {
  auto mixer = std::make_shared<Mixer>();
  mixer->choices = choices;
  return mixer;
}

}  // namespace

// The sign of the speed doesn't matter: a clip of 3 seconds lasts 1.5 at speed 2 and at speed -2.
float PlayState::GetDuration() const {
  const Ref<AnimationClip> clip = GetClip();
  return clip ? clip->GetLength() / std::abs(speed) : 0;
}

// Not divided by the speed, since Update has already put it into `time`. 3 seconds into a clip of
// 2 give 1.5. The test of the length keeps an empty clip from dividing by zero.
float PlayState::GetNormalizedTime() const {
  const Ref<AnimationClip> clip = GetClip();
  return clip && clip->GetLength() > 0 ? time / clip->GetLength() : 0;
}

Ref<AnimationClip> LineMixerState::GetClip() const {
  return Nearest(choices,
                 [&](const auto& choice) { return std::abs(choice.threshold.x - parameter); });
}

Ref<AnimationClip> PlaneMixerState::GetClip() const {
  return Nearest(choices,
                 [&](const auto& choice) { return glm::distance(choice.threshold, parameter); });
}

SharedRef<PlayState> ClipTransition::CreateState() const {
  auto state = std::make_shared<PlayState>(clip);
  state->speed = speed;
  return state;
}

SharedRef<PlayState> StateTransition::CreateState() const {
  // Any count other than 1 or 2 gives a plain state with the first clip. Without choices its clip
  // is null: its time can still go on, but it poses nothing.
  const SharedRef<PlayState> state =
      parameters == 2   ? MixerOf<PlaneMixerState>(choices)
      : parameters == 1 ? MixerOf<LineMixerState>(choices)
                        : std::make_shared<PlayState>(choices.empty() ? nullptr : choices[0].clip);
  state->speed = speed;
  return state;
}

// The state that leaves is rewound, so it starts from 0 when it is played again. Playing the
// present state again keeps its time and only resumes it. The time of a new state is left alone,
// so a caller can set it beforehand to start midway.
void StatePlayer::Play(SharedRef<PlayState> state) {
  if (state_ != nullptr && state_ != state) {
    state_->isPlaying = state_->isActive = false;
    state_->time = 0;
  }
  state_ = std::move(state);
  if (state_ != nullptr) state_->isPlaying = state_->isActive = true;
}

void StatePlayer::Update() {
  if (state_ == nullptr || !state_->isPlaying) return;
  // The clip gets both ends of the step. From 0.5 at speed 2, a frame of 0.1 seconds passes 0.5
  // and 0.7. Time isn't wrapped here and counts on past the clip's length.
  const float from = std::exchange(state_->time, state_->time + Time::Delta() * state_->speed);
  if (const auto clip = state_->GetClip()) clip->Play(GetSceneObject(), from, state_->time);
}

namespace {

const auto kPlayState = Register<PlayState>()
                            .Field<&PlayState::speed>()
                            .Field<&PlayState::time>()
                            .Field<&PlayState::isPlaying>()
                            .Property<&PlayState::GetDuration>("duration")
                            .Property<&PlayState::GetNormalizedTime>("normalizedTime");
const auto kChoice =
    Register<MixerChoice>().Field<&MixerChoice::clip>().Field<&MixerChoice::threshold>();
const auto kLine = Register<LineMixerState, PlayState>().Field<&LineMixerState::parameter>();
const auto kPlane = Register<PlaneMixerState, PlayState>().Field<&PlaneMixerState::parameter>();
const auto kClipTransition = Register<ClipTransition>()
                                 .Field<&ClipTransition::clip>()
                                 .Field<&ClipTransition::speed>()
                                 .Method<&ClipTransition::CreateState>();
const auto kStateTransition = Register<StateTransition, DataAsset>()
                                  .Field<&StateTransition::choices>()
                                  .Field<&StateTransition::parameters>()
                                  .Field<&StateTransition::speed>()
                                  .Method<&StateTransition::CreateState>();
const auto kPlayer = Register<StatePlayer, Component>().Method<&StatePlayer::Play>();

}  // namespace

}  // namespace scenix
