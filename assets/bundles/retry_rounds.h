#pragma once

#include <cstdint>
#include <optional>

#include "engine/web/network.h"

namespace Druv::Base {

// When downloads that failed on every host are tried again: all together, in rounds that come from
// 1 to 30 seconds apart, the longer nothing arrives. So hosts and log see as little of a thousand
// of them as of one. Main thread; times are real seconds since start.
class RetryRounds {
 public:
  using HasNetwork = bool (*)();

  RetryRounds() noexcept = default;
  explicit RetryRounds(HasNetwork hasNetwork) noexcept : hasNetwork_(hasNetwork) {}

  // Each frame. Looks whether the network came back, too, which counts as an arrival.
  void Update(double now);
  // The round that a download which failed now is tried again in.
  int32_t Join(double now);
  bool HasBegun(int32_t round) const noexcept { return round <= round_; }
  void NoteArrival(double now);  // the next round comes soon

  // Whether a new try is to be told: the first one in each round is.
  bool TakeTurnToTell() noexcept;
  int32_t GetSize() const noexcept { return size_; }  // downloads that joined the present round

 private:
  HasNetwork hasNetwork_ = &scenix::HasNetwork;
  int32_t round_ = 0;
  int32_t size_ = 0;
  int32_t joined_ = 0;          // the next one
  std::optional<double> next_;  // when it begins, if anybody waits for it
  double pause_ = 1;
  bool isTold_ = false;
  bool hadNetwork_ = true;
  double lastLook_ = 0;
};

}  // namespace Druv::Base
