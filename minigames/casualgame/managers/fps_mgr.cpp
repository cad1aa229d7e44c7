/*
 * Counts frames over stretches of about a second and keeps the resulting rates in fpsList. Awake
 * starts the endless routine UpdateCounter, which hands each new rate to Record; Record stores it
 * and from time to time tells the listener a recent mean. Both means are worked out from the list
 * when asked for, and quitting saves the long one and empties the list. The label on the screen is
 * drawn apart from this, from the latest rate alone.
 */
#include "minigames/casualgame/managers/fps_mgr.h"

#include <numeric>
#include <span>

#include "engine/base/guard.h"
#include "engine/device/preferences.h"
#include "engine/device/screen.h"
#include "engine/frame/frame_loop.h"
#include "engine/frame/time.h"
#include "engine/math/scalar.h"
#include "engine/object/register.h"
#include "engine/ui/immediate.h"

namespace CasualGame::lib_Pelvar::TulmG {

using namespace scenix;

namespace {

constexpr int32_t kLeastTarget = 30;
constexpr size_t kHistory = 601;
constexpr size_t kLeastForAverage = 31;
constexpr int32_t kRecentCount = 5;
constexpr Color kLabelColor{0.29f, 1, 0.32f, 1};

// Divides whole numbers, so the fraction is dropped. `rates` must not be empty; both callers check
// the length first.
int32_t MeanOf(std::span<const int32_t> rates) {
  return static_cast<int32_t>(std::accumulate(rates.begin(), rates.end(), int64_t{0}) /
                              std::ssize(rates));
}

}  // namespace

void FpsMgr::Awake() {
  if (tarFps >= kLeastTarget) FrameLoop::SetTargetRate(tarFps);
  StartRoutine(UpdateCounter());
}

Routine FpsMgr::UpdateCounter() {
  for (;;) {
    const int frame = Time::FrameCount();
    const double time = Time::SinceStartup();
    co_await Seconds(1);
    // The wait ends on a frame and so lasts somewhat over a second. Dividing by the time that
    // really passed corrects this: 9 frames in 1.06 seconds give 8.
    timeDelta = static_cast<float>(Time::SinceStartup() - time);
    frameDelta = static_cast<float>(Time::FrameCount() - frame);
    fps = FloorToInt(frameDelta / timeDelta);
    Guard([this] { Record(); }, this);  // a failing listener doesn't end the measuring
  }
}

void FpsMgr::Record() {
  // Dropping the oldest before adding keeps the list at 601 entries or fewer.
  if (fpsList.size() >= kHistory) fpsList.erase(fpsList.begin());
  fpsList.push_back(fps);
  // The counter passes 5 at the sixth call, when the list holds the six entries that lastFps needs
  // to average five. A mean of 0 isn't told.
  if (++setFPsCounter <= kRecentCount) return;
  setFPsCounter = 0;
  if (const int32_t recent = lastFps(kRecentCount, -1); recent > 0 && onLastFps) onLastFps(recent);
}

int32_t FpsMgr::lastFps(int32_t count, int32_t defaultV) const {
  if (count <= 0 || count >= std::ssize(fpsList)) return defaultV;
  return MeanOf(std::span(fpsList).last(static_cast<size_t>(count)));
}

int32_t FpsMgr::averageFpsSinceStart() const {
  return fpsList.size() < kLeastForAverage ? -1 : MeanOf(fpsList);
}

void FpsMgr::OnApplicationQuit() {
  TulmManager::OnApplicationQuit();
  if (fpsList.size() < kLeastForAverage) return;
  // The mean has to be taken before the list is cleared. Once it is cleared, a second call finds
  // too few entries and leaves the preference alone.
  Preferences::SetInt("tulmgame_Fps", averageFpsSinceStart());
  fpsList.clear();
  Preferences::Save();
}

void FpsMgr::OnEnable() {
  Immediate::Pass().Add(Bind<&FpsMgr::OnGUI>(Ref<FpsMgr>(this)));
}

void FpsMgr::OnDisable() {
  // Bound just as in OnEnable, so that it names the listener that was added there.
  Immediate::Pass().Remove(Bind<&FpsMgr::OnGUI>(Ref<FpsMgr>(this)));
}

void FpsMgr::OnGUI() const {
  if (!showFps) return;
  // Place and font size are shares of the screen, so the label scales with it: on a width of 1000
  // it begins at 800.
  const auto width = static_cast<float>(Screen::GetWidth());
  const auto height = static_cast<float>(Screen::GetHeight());
  Immediate::Label({0.8f * width, 0, 0.05f * width, 0.05f * height}, Format("FPS: {0}", fps),
                   {.fontSize = TruncateToInt(0.045f * width), .color = kLabelColor});
}

namespace {
const auto kFps = Register<FpsMgr, TulmBehvSingleton>()
                      .Property<&FpsMgr::_Instance>()
                      .Field<&FpsMgr::tarFps>()
                      .Field<&FpsMgr::showFps>()
                      .Field<&FpsMgr::onLastFps>()
                      .Field<&FpsMgr::fps>()
                      .Field<&FpsMgr::timeDelta>()
                      .Field<&FpsMgr::frameDelta>()
                      .Field<&FpsMgr::fpsList>()
                      .NotStored()
                      .Property<&FpsMgr::averageFpsSinceStart>()
                      .Method<&FpsMgr::lastFps>(40)
                      .Method<&FpsMgr::UpdateCounter>();
}

}  // namespace CasualGame::lib_Pelvar::TulmG
