/*
 * Animates an object by adding an eased offset to the pose it had at the start. Start saves the
 * local position, rotation and scale, and Update then advances each enabled channel by the frame's
 * time and writes saved value plus offset. Since the pose is computed from the saved one and not
 * from the current one, errors do not build up, but changes that others make to an animated
 * channel are overwritten. The channels keep separate clocks and directions, and share one playing
 * flag.
 */
#include "world/effects/simple_transform_tween.h"

#include "engine/frame/time.h"
#include "engine/math/scalar.h"
#include "engine/object/register.h"
#include "engine/scene/transform.h"

namespace global {

namespace {

using Tween = SimpleTransformTween;
using Ease = Tween::EaseType;

// Maps 0 to 0 and 1 to 1 for each type. The in-out types join two halves at 0.5: for the quadratic
// one, 0.25 gives 2 * 0.0625 = 0.125, and 0.75 gives 1 - 2 * 0.0625 = 0.875. Linear takes the
// default branch.
float Eased(Ease ease, float t) {
  const float rest = 1 - t;
  switch (ease) {
    case Ease::EaseInQuad:
      return t * t;
    case Ease::EaseOutQuad:
      return 1 - rest * rest;
    case Ease::EaseInOutQuad:
      return t < 0.5f ? 2 * t * t : 1 - 2 * rest * rest;
    case Ease::EaseInCubic:
      return t * t * t;
    case Ease::EaseOutCubic:
      return 1 - rest * rest * rest;
    case Ease::EaseInOutCubic:
      return t < 0.5f ? 4 * t * t * t : 1 - 4 * rest * rest * rest;
    default:
      return t;
  }
}

}  // namespace

scenix::Vector3 Tween::Channel::Advance(const TweenSetting& setting) {
  elapsed += scenix::Time::Delta();
  // Checked before the division below, so a duration of 0 counts as a finished pass and is never
  // divided by.
  const bool isThrough = elapsed >= setting.duration;
  // The last frame of a pass uses exactly 1, so the end value is reached even when the frame time
  // overshoots. Linear over 2 seconds gives 0.25 after half a second.
  const float part = Eased(setting.easeType, isThrough ? 1 : elapsed / setting.duration);
  // The way back swaps the ends rather than reversing time, so an ease-in starts slowly in both
  // directions.
  const scenix::Vector3 offset = isForward
                                     ? scenix::Lerp(setting.startValue, setting.endValue, part)
                                     : scenix::Lerp(setting.endValue, setting.startValue, part);
  // Time beyond the duration is dropped, not carried into the next pass. Without pingPong the
  // direction stays, and the next frame jumps back to near the start value.
  if (isThrough) {
    if (setting.pingPong) isForward = !isForward;
    elapsed = 0;
  }
  return saved + offset;
}

// The pose must be saved before playing starts, as the offsets are added to it.
void Tween::Start() {
  position_.saved = GetTransform()->GetLocalPosition();
  rotation_.saved = GetTransform()->GetLocalEulerAngles();
  scale_.saved = GetTransform()->GetLocalScale();
  if (playOnStart) StartTween();
}

void Tween::Update() {
  if (!isPlaying_) return;
  scenix::Transform& transform = *GetTransform();
  // The types are bits: a tweenType of 5 runs position and scale. A channel that is off does not
  // advance its clock.
  if (Runs(Position)) transform.SetLocalPosition(position_.Advance(positionSetting));
  if (Runs(Rotation)) transform.SetLocalEulerAngles(rotation_.Advance(rotationSetting));
  if (Runs(Scale)) transform.SetLocalScale(scale_.Advance(scaleSetting));
}

// Restarts the clocks but keeps the directions: a tween stopped on its way back begins again from
// the end value. ResetTween turns the channels forward.
void Tween::StartTween() {
  position_.elapsed = rotation_.elapsed = scale_.elapsed = 0;
  isPlaying_ = true;
}

void Tween::StopTween() {
  isPlaying_ = false;
}

void Tween::ResetTween() {
  // Members not named here return to their defaults, elapsed 0 and forward. The saved pose is
  // kept, so a later StartTween swings around the original one.
  for (Channel* channel : {&position_, &rotation_, &scale_}) *channel = {.saved = channel->saved};
  isPlaying_ = false;
  if (Runs(Position)) GetTransform()->SetPosition(positionSetting.startValue);
  if (Runs(Rotation)) GetTransform()->SetEulerAngles(rotationSetting.startValue);
  if (Runs(Scale)) GetTransform()->SetLocalScale(scaleSetting.startValue);
}

namespace {

const auto kTypes = scenix::RegisterEnum<Tween::TweenType, Tween::None, Tween::Position,
                                         Tween::Rotation, Tween::Scale>();
const auto kEases = scenix::RegisterEnum<Ease, Ease::Linear, Ease::EaseInQuad, Ease::EaseOutQuad,
                                         Ease::EaseInOutQuad, Ease::EaseInCubic, Ease::EaseOutCubic,
                                         Ease::EaseInOutCubic>();

const auto kSetting = scenix::Register<Tween::TweenSetting>()
                          .Field<&Tween::TweenSetting::startValue>()
                          .Field<&Tween::TweenSetting::endValue>()
                          .Field<&Tween::TweenSetting::duration>()
                          .Field<&Tween::TweenSetting::pingPong>()
                          .Field<&Tween::TweenSetting::easeType>();

const auto kTween = scenix::Register<Tween, scenix::Component>()
                        .Field<&Tween::tweenType>()
                        .Field<&Tween::playOnStart>()
                        .Field<&Tween::positionSetting>()
                        .Field<&Tween::rotationSetting>()
                        .Field<&Tween::scaleSetting>()
                        .Method<&Tween::StartTween>()
                        .Method<&Tween::StopTween>()
                        .Method<&Tween::ResetTween>();

}  // namespace

}  // namespace global
