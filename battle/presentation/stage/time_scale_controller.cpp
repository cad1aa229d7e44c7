/*
 * Keeps the game's time scale apart from the factor that a timeline clip lays over it, and writes
 * the result to the engine. SetTimeScaleByTimelineTrack starts a clip's hold and
 * ResetTimeScaleTrack ends it; in between, hasSaveOnce keeps what the game sets from reaching the
 * engine. A hook on the end of scenes resets the scales when the game starts over.
 */
#include "battle/presentation/stage/time_scale_controller.h"

#include "engine/base/log.h"
#include "engine/frame/time.h"
#include "engine/object/register.h"
#include "engine/scene/scenes.h"

namespace Druv::Script {

using scenix::Time;

namespace {
constexpr double kEndTolerance = 0.002;  // seconds that a clip may pause after its end
}

void TSControllerManeger::SetTimeScaleByGame(float timeScale) {
  if (!hasSaveOnce) Time::SetScale(timeScale);
  originTimeScale = timeScale;
}

float TSControllerManeger::GetTimeScale() const {
  return Time::GetScale();
}

float TSControllerManeger::GetOriginTimeScale() const {
  return originTimeScale;
}

void TSControllerManeger::ResetTimeScale() {
  originTrackTimeScale = originTimeScale = 1;
  Time::SetScale(1);
  hasSaveOnce = false;
}

// Multiplies the game's scale, not the one in effect, so a clip that takes over doesn't compound:
// with the game at 2, a clip of 0.5 gives 1 and a next one of 0.25 gives 0.5.
void TSControllerManeger::SetTimeScaleByTimelineTrack(float offsetTimeScale, double endTime) {
  originTrackTimeScale = originTimeScale;
  Time::SetScale(originTimeScale * offsetTimeScale);
  playableEndTime = endTime;
  hasSaveOnce = true;
}

bool TSControllerManeger::TimeScaleIsEquals() const {
  scenix::Log::Error("--------->{0}         {1}", Time::GetScale(), originTrackTimeScale);
  return Time::GetScale() == originTrackTimeScale;
}

void TSControllerManeger::ResetSaveTimeScale() {
  hasSaveOnce = false;
  Time::SetScale(originTimeScale);
  // Zero makes a second ResetTimeScaleTrack for the same clip do nothing.
  playableEndTime = 0;
  originTrackTimeScale = 1;
}

void TSControllerManeger::ResetTimeScaleTrack(double endTime, float offset) {
  // Repeats the product of SetTimeScaleByTimelineTrack from the same floats, so exact equality can
  // hold. It takes the scale saved at the clip's start because the game may have set another
  // since: 1 * 0.5 still matches after the game asked for 2.
  const bool isInForce = Time::GetScale() == originTrackTimeScale * offset;
  if (isInForce && playableEndTime > 0 && playableEndTime > endTime - kEndTolerance)
    ResetSaveTimeScale();
}

namespace {
using Controller = TSControllerManeger;

// Else the end of a clip would bring back the scale of the game before.
void ForgetTheOldGame() {
  if (scenix::Scenes::IsStartingOver()) Controller::Instance()->ResetTimeScale();
}
// The comma turns the call into an initialiser, so the hook is added while the program's statics
// are set up.
const bool kForgets = (scenix::Scenes::ScenesEnded().Add(&ForgetTheOldGame), true);

const auto kController = scenix::Register<Controller>()
                             .Property<&Controller::Instance>()
                             .Field<&Controller::originTimeScale>()
                             .Field<&Controller::hasSaveOnce>()
                             .Field<&Controller::playableEndTime>()
                             .Field<&Controller::originTrackTimeScale>()
                             .Method<&Controller::SetTimeScaleByGame>()
                             .Method<&Controller::GetTimeScale>()
                             .Method<&Controller::GetOriginTimeScale>()
                             .Method<&Controller::ResetTimeScale>()
                             .Method<&Controller::SetTimeScaleByTimelineTrack>()
                             .Method<&Controller::TimeScaleIsEquals>()
                             .Method<&Controller::ResetSaveTimeScale>()
                             .Method<&Controller::ResetTimeScaleTrack>();
}  // namespace

}  // namespace Druv::Script
