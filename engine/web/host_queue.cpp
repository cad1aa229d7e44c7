/*
 * Decides which transfers of a queue run and hands those to libcurl's multi handle. Advance first
 * drops the transfers that are over or late and then fills the free places from the front of
 * waiting_. GetNextChange tells when time alone calls for the next Advance. Transfers change lists
 * by splice, which leaves them at their address.
 */
#include "engine/web/host_queue.h"

#include <algorithm>

namespace scenix {

// Takes the first transfer of `from`, which must not be empty. Of two urgent ones, the later goes
// first.
void HostQueue::Add(Transfers& from) {
  const bool isUrgent = from.front().GetExchange().GetOptions().isUrgent;
  waiting_.splice(isUrgent ? waiting_.begin() : waiting_.end(), from, from.begin());
}

void HostQueue::Resume() {
  for (HttpTransfer& transfer : running_) transfer.Resume();
}

void HostQueue::Advance(TimePoint now) {
  const auto isOver = [&](HttpTransfer& transfer) {
    if (now >= transfer.GetDeadline()) transfer.EndAsLate();
    return transfer.GetExchange().GetResult() != WebResult::Running;  // its caller may end it, too
  };
  std::erase_if(waiting_, isOver);
  std::erase_if(running_, [&](HttpTransfer& transfer) {
    if (!isOver(transfer)) return false;
    // libcurl has to let go of the handle before erasing destroys the transfer.
    curl_multi_remove_handle(multi_, transfer.GetHandle());
    return true;
  });
  while (!waiting_.empty() && HasPlace(now)) {
    running_.splice(running_.end(), waiting_, waiting_.begin());
    running_.back().Begin(now);
    curl_multi_add_handle(multi_, running_.back().GetHandle());
  }
}

// Needs a transfer in waiting_. One that has been silent for longer than `patience` no longer
// counts as working, but still takes up one of kMostConnections.
bool HostQueue::HasPlace(TimePoint now) const {
  if (running_.size() >= kMostConnections) return false;
  if (waiting_.front().GetExchange().GetOptions().isUrgent) return true;
  const auto isWorking = [&](const HttpTransfer& transfer) {
    return now < transfer.GetLastSign() + patience.load();
  };
  return static_cast<size_t>(std::ranges::count_if(running_, isWorking)) < kWorking;
}

void HostQueue::End(const char* reason) {
  for (Transfers* transfers : {&running_, &waiting_}) {
    for (HttpTransfer& transfer : *transfers) {
      transfer.GetExchange().End(WebResult::ConnectionError, reason);
    }
  }
  // All have a result by now, so this empties both lists and starts nothing.
  Advance({});
}

HostQueue::TimePoint HostQueue::GetNextChange(TimePoint now) const {
  TimePoint next = TimePoint::max();
  for (const HttpTransfer& transfer : waiting_) next = std::min(next, transfer.GetDeadline());
  for (const HttpTransfer& transfer : running_) {
    next = std::min(next, transfer.GetDeadline());
    const TimePoint givesUpPlace = transfer.GetLastSign() + patience.load();
    // A moment that has passed already counts in HasPlace; returning it would have the caller wake
    // again at once.
    if (!waiting_.empty() && givesUpPlace > now) next = std::min(next, givesUpPlace);
  }
  return next;
}

}  // namespace scenix
