/*
 * Holds the process-wide step length, which FrameLoop::Run reads anew for each frame.
 */
#include "engine/frame/fixed_step.h"

#include "engine/base/error.h"
#include "engine/base/format.h"
#include "engine/object/register.h"

namespace scenix {

namespace {

constexpr double kLongestFixedStep = 60;

double fixed_step = 0;

const auto kFixedStep =
    Register<FixedStep>().Property<&FixedStep::GetSeconds, &FixedStep::SetSeconds>("seconds");

}  // namespace

double FixedStep::GetSeconds() noexcept {
  return fixed_step;
}

void FixedStep::SetSeconds(double seconds) {
  // Negated so that NaN, which fails both comparisons, is refused as well; 0 and 60 themselves
  // pass.
  if (!(seconds >= 0 && seconds <= kLongestFixedStep)) {
    throw Error(Format("a frame can't take {0} seconds", seconds));
  }
  fixed_step = seconds;
}

}  // namespace scenix
