/*
 * Keeps the frame's time values in one shared struct and reads the steady and wall clocks on
 * request. BeginFrame sets the frame values and the getters only return them, so they hold still
 * until the next frame begins. Real-time and wall readings go through SinceStart and Wall, which
 * choose between the running clock and a stopped value; Advance moves both stopped values by the
 * same amount.
 */
#include "engine/frame/time.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <cmath>
#include <ctime>

#include <fmt/core.h>

#include "engine/object/register.h"

namespace scenix {

namespace {

using Nanoseconds = std::chrono::nanoseconds;

constexpr double kFixedDelta = 0.02;
constexpr int64_t kTicksPerSecond = 10'000'000;
// Ticks of 100 ns from the beginning of year 1 to 1970: 719,162 days of 864,000,000,000 ticks.
constexpr int64_t kUnixEpochTicks = 621'355'968'000'000'000;

struct Frame {
  double now = 0;
  double delta = 0;
  double unscaledNow = 0;
  double unscaledDelta = 0;
  float scale = 1;
  int count = 0;
};
Frame frame;

Nanoseconds SteadyClock() noexcept {
  return std::chrono::steady_clock::now().time_since_epoch();
}
Nanoseconds WallClock() noexcept {
  return std::chrono::system_clock::now().time_since_epoch();
}
const Nanoseconds startup = SteadyClock();

// A clock stopped by hand shows its `stopped` time and what was added since; any thread reads it.
std::atomic<bool> manual{false};
std::atomic<int64_t> stopped_steady{0};
std::atomic<int64_t> stopped_wall{0};

// The stopped value already counts from `startup`, so nothing is subtracted from it.
Nanoseconds SinceStart() noexcept {
  return manual ? Nanoseconds(stopped_steady) : SteadyClock() - startup;
}
Nanoseconds Wall() noexcept {
  return manual ? Nanoseconds(stopped_wall) : WallClock();
}

// Takes the picture run by run of equal letters. The length of a run is the least width of its
// number: 7 under "ss" gives "07", and a wider number is kept whole. Other characters are copied.
std::string ByPicture(std::string_view picture, const std::tm& time, Nanoseconds wall) {
  // For 1,234,567,890 ns this is 12,345,678 ticks, of which "2345678" remains; "ff" then takes
  // "23", cut and not rounded.
  const std::string fraction = fmt::format("{:07}", wall.count() / 100 % kTicksPerSecond);

  std::string text;
  while (!picture.empty()) {
    const char letter = picture.front();
    // When the rest is a single run the search gives npos, which min turns into the length left.
    const size_t count = std::min(picture.find_first_not_of(letter), picture.size());
    const auto number = [&](int value) { text += fmt::format("{:0{}}", value, count); };
    switch (letter) {
      case 'y':
        number(time.tm_year + 1900);
        break;
      case 'M':
        number(time.tm_mon + 1);
        break;
      case 'd':
        number(time.tm_mday);
        break;
      case 'H':
        number(time.tm_hour);
        break;
      case 'h':
        // Hour 0 gives 11 % 12 + 1 = 12, hour 12 gives 12 and hour 13 gives 1.
        number((time.tm_hour + 11) % 12 + 1);
        break;
      case 'm':
        number(time.tm_min);
        break;
      case 's':
        number(time.tm_sec);
        break;
      case 'f':
        text += fraction.substr(0, count);
        break;
      default:
        text += picture.substr(0, count);
    }
    picture.remove_prefix(count);
  }
  return text;
}

}  // namespace

double Time::Now() noexcept {
  return frame.now;
}
float Time::Delta() noexcept {
  return static_cast<float>(frame.delta);
}
double Time::UnscaledNow() noexcept {
  return frame.unscaledNow;
}
float Time::UnscaledDelta() noexcept {
  return static_cast<float>(frame.unscaledDelta);
}
float Time::FixedDelta() noexcept {
  return static_cast<float>(kFixedDelta);
}
int Time::FrameCount() noexcept {
  return frame.count;
}

float Time::GetScale() noexcept {
  return frame.scale;
}
void Time::SetScale(float scale) noexcept {
  // NaN fails the comparison too and becomes 0.
  frame.scale = scale > 0 ? scale : 0;
}

double Time::SinceStartup() noexcept {
  return std::chrono::duration<double>(SinceStart()).count();
}
uint64_t Time::SteadyMilliseconds() noexcept {
  return static_cast<uint64_t>(SinceStart() / std::chrono::milliseconds(1));
}

int64_t Time::UtcTicks() noexcept {
  return Wall().count() / 100 + kUnixEpochTicks;
}
int64_t Time::UnixSeconds() noexcept {
  return Wall() / std::chrono::seconds(1);
}

std::string Time::LocalTimeText(std::string_view picture) {
  // One reading serves both the date and the fraction; with two, a second could turn over in
  // between.
  const Nanoseconds wall = Wall();
  const std::time_t seconds = wall / std::chrono::seconds(1);
  std::tm time;
  return ByPicture(picture, *localtime_r(&seconds, &time), wall);
}

std::string Time::UtcTimeText(std::string_view picture) {
  const Nanoseconds wall = Wall();
  const std::time_t seconds = wall / std::chrono::seconds(1);
  std::tm time;
  return ByPicture(picture, *gmtime_r(&seconds, &time), wall);
}

void Time::SetManual(bool on) {
  // Both values are read in the mode that still holds, so the clocks stop where they stood, and a
  // repeated SetManual(true) keeps the time added. The flag turns last, when the values are in
  // place.
  stopped_steady = SinceStart().count();
  stopped_wall = Wall().count();
  manual = on;
}

void Time::Advance(double seconds) {
  const int64_t nanoseconds = std::llround(seconds * 1e9);
  stopped_steady += nanoseconds;
  stopped_wall += nanoseconds;
}

void Time::BeginFrame(double seconds) noexcept {
  // Comes before SinceStartup is read below, so a stopped clock's frame time includes this step.
  if (manual) Advance(seconds);
  ++frame.count;
  frame.unscaledDelta = seconds;
  frame.unscaledNow = SinceStartup();
  frame.delta = seconds * frame.scale;
  frame.now += frame.delta;
}

void Time::Reset() noexcept {
  // The frame count runs on; the rest returns to its defaults, with a scale of 1.
  frame = {.count = frame.count};
  manual = false;
}

const auto kTime = Register<Time>()
                       .Property<&Time::Now>("time")
                       .Property<&Time::Delta>("deltaTime")
                       .Property<&Time::UnscaledNow>("unscaledTime")
                       .Property<&Time::UnscaledDelta>("unscaledDeltaTime")
                       .Property<&Time::FixedDelta>("fixedDeltaTime")
                       .Property<&Time::FrameCount>("frameCount")
                       .Property<&Time::SinceStartup>("realtimeSinceStartup")
                       .Property<&Time::GetScale, &Time::SetScale>("timeScale")
                       .Method<&Time::SteadyMilliseconds>()
                       .Method<&Time::UtcTicks>()
                       .Method<&Time::UnixSeconds>()
                       .Method<&Time::LocalTimeText>()
                       .Method<&Time::UtcTimeText>()
                       .AnyThread({"realtimeSinceStartup", "SteadyMilliseconds", "UtcTicks",
                                   "UnixSeconds", "LocalTimeText", "UtcTimeText"});

}  // namespace scenix
