#include "assets/download/signals.h"

#include <bit>

namespace Druv::Base {

void Signals::Set(int index) {
  std::lock_guard lock(mutex_);
  signalled_ |= 1u << index;
  changed_.notify_one();
}

int Signals::WaitAny() {
  std::unique_lock lock(mutex_);
  changed_.wait(lock, [&] { return signalled_ != 0; });
  const int index = std::countr_zero(signalled_);
  signalled_ &= signalled_ - 1;
  return index;
}

}  // namespace Druv::Base
