#include "core/runtime/scoped_callback.h"

#include <gtest/gtest.h>

namespace Druv::Base {
namespace {

TEST(ScopedCallback, DoesNothingAfterItsEnd) {
  int sum = 0;
  scenix::Delegate<void(int)> kept;
  {
    const ScopedCallback<decltype(kept)> add([&](int number) { sum += number; });
    kept = add;
    kept(1);
  }
  kept(10);
  EXPECT_EQ(sum, 1);
}

}  // namespace
}  // namespace Druv::Base
