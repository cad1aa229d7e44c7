/*
 * Animates an object between its rest pose and its selected pose. Select and UnSelect each stop
 * the transition that m_Tween holds and start a new one, which places the object once a frame
 * until it arrives. m_Phase records the pose last asked for, not whether it has been reached.
 */
#include "ui/images/image_select_animation.h"

#include "engine/frame/time.h"
#include "engine/math/vectors.h"
#include "engine/object/register.h"
#include "engine/scene/transform.h"

namespace Druv::UI {

using namespace scenix;

void ImageSelectAnimation::Select() {
  if (m_Phase == Phase::UNSELECT) UnSelectImmediately();
  m_Phase = Phase::SELECT;
  // The old routine has to stop before its handle is overwritten, or both would go on placing the
  // object in the same frames.
  m_Tween.Stop();
  m_Tween = StartRoutine(DoStateTransition(m_OriginalPos, m_OriginalPos + m_PosOffset,
                                           m_OriginalScale, m_OriginalScale * m_ScaleFactor));
}

void ImageSelectAnimation::UnSelect() {
  if (m_Phase == Phase::SELECT) SelectImmediately();
  m_Phase = Phase::UNSELECT;
  m_Tween.Stop();
  m_Tween = StartRoutine(DoStateTransition(m_OriginalPos + m_PosOffset, m_OriginalPos,
                                           m_OriginalScale * m_ScaleFactor, m_OriginalScale));
}

void ImageSelectAnimation::SelectImmediately() {
  m_Phase = Phase::SELECT;
  Place(m_OriginalPos + m_PosOffset, m_OriginalScale * m_ScaleFactor);
}

void ImageSelectAnimation::UnSelectImmediately() {
  m_Phase = Phase::UNSELECT;
  Place(m_OriginalPos, m_OriginalScale);
}

// The vectors are taken by value because the routine outlives the call, and references to the sums
// passed in would dangle after its first wait.
Routine ImageSelectAnimation::DoStateTransition(Vector3 fromPos, Vector3 toPos, Vector3 fromScale,
                                                Vector3 toScale) {
  // A copy, so changing m_FadeDuration doesn't disturb a running transition. It has to be above 0,
  // or the loop places nothing.
  const float duration = m_FadeDuration;
  const double start = Time::Now();
  for (float left = duration; left > 0;) {
    const auto t = static_cast<float>((Time::Now() - start) / duration);
    left -= Time::Delta();
    // The last pass places the target itself, so no rounding or uneven frame leaves the object
    // short of it. With 0.1 s and frames of 0.04 s, `left` goes 0.06, 0.02, -0.02, and the third
    // pass arrives.
    if (left > 0)
      Place(Slerp(fromPos, toPos, t), Slerp(fromScale, toScale, t));
    else
      Place(toPos, toScale);
    co_await NextFrame();
  }
}

// Overrides whatever pose the object had before, and leaves m_Phase as it is.
void ImageSelectAnimation::Start() {
  Place(m_OriginalPos, m_OriginalScale);
}

void ImageSelectAnimation::Place(const Vector3& position, const Vector3& scale) {
  GetTransform()->SetLocalPosition(position);
  GetTransform()->SetLocalScale(scale);
}

namespace {
using Phase = ImageSelectAnimation::Phase;
const bool kPhases = RegisterEnum<Phase, Phase::NONE, Phase::SELECT, Phase::UNSELECT>();
const auto kAnimation = Register<ImageSelectAnimation, Component>()
                            .Field<&ImageSelectAnimation::m_FadeDuration>()
                            .Field<&ImageSelectAnimation::m_PosOffset>()
                            .Field<&ImageSelectAnimation::m_ScaleFactor>()
                            .Field<&ImageSelectAnimation::m_Phase>()
                            .NotStored()
                            .Method<&ImageSelectAnimation::Select>()
                            .Method<&ImageSelectAnimation::UnSelect>()
                            .Method<&ImageSelectAnimation::SelectImmediately>()
                            .Method<&ImageSelectAnimation::UnSelectImmediately>()
                            .Method<&ImageSelectAnimation::DoStateTransition>();
}  // namespace

}  // namespace Druv::UI
