/*
 * The first download to join sets when the next round begins, NoteArrival can only bring that
 * forward, and Update begins the round once its time has come.
 */
#include "assets/bundles/retry_rounds.h"

#include <algorithm>
#include <utility>

namespace Druv::Base {

namespace {
constexpr double kShortest = 1;
constexpr double kLongest = 30;
}  // namespace

void RetryRounds::Update(double now) {
  if (!next_) return;
  if (now - lastLook_ >= kShortest) {
    lastLook_ = now;
    const bool has = hasNetwork_();
    if (has && !hadNetwork_) NoteArrival(now);
    hadNetwork_ = has;
  }
  if (now < *next_) return;
  ++round_;
  size_ = std::exchange(joined_, 0);
  next_.reset();
  isTold_ = false;
}

int32_t RetryRounds::Join(double now) {
  if (!next_) {
    next_ = now + pause_;
    // From 1 the waits go 1, 2, 4, 8, 16, 30, 30, since 32 is cut to 30.
    pause_ = std::min(pause_ * 2, kLongest);
  }
  ++joined_;
  return round_ + 1;
}

void RetryRounds::NoteArrival(double now) {
  size_ = 0;
  pause_ = kShortest;
  if (next_) next_ = std::min(*next_, now + kShortest);
  isTold_ = false;
}

bool RetryRounds::TakeTurnToTell() noexcept {
  return !std::exchange(isTold_, true);
}

}  // namespace Druv::Base
