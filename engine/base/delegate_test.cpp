/*
 * Pins what Delegate and Event promise when things change under them: equality by function and
 * target, a throw once the target is destroyed, and callables or listeners that remove themselves
 * while they run. The small types above the tests only record what reached them.
 */
#include "engine/base/delegate.h"

#include <string>

#include <gtest/gtest.h>

#include "engine/base/event.h"
#include "engine/object/ref.h"

namespace scenix {
namespace {

int Twice(int n) {
  return 2 * n;
}
int Thrice(int n) {
  return 3 * n;
}

struct Counter : Object {
  int Add(int n) { return total += n; }
  int Sub(int n) { return total -= n; }
  int total = 0;
};

struct Plain {
  void Hear(int n) { heard += n; }
  int heard = 0;
};

TEST(Delegate, EqualWhenFunctionAndTargetAre) {
  using Call = Delegate<int(int)>;
  Ref<Counter> a = new Counter, b = new Counter;
  EXPECT_EQ(Call(&Twice), Call(&Twice));
  EXPECT_NE(Call(&Twice), Call(&Thrice));
  EXPECT_EQ(Bind<&Counter::Add>(a), Bind<&Counter::Add>(a));
  EXPECT_NE(Bind<&Counter::Add>(a), Bind<&Counter::Add>(b));
  EXPECT_NE(Bind<&Counter::Add>(a), Bind<&Counter::Sub>(a));
  int offset = 5;
  // A lambda has no function and target to compare, so equality is shown on a copy of the
  // delegate.
  const Call lambda = [&](int n) { return n + offset; };
  const Call copy = lambda;
  EXPECT_EQ(copy, lambda);
  EXPECT_EQ(copy(1), 6);
  EXPECT_FALSE(Call());
  EXPECT_THROW(Call()(1), NullReference);

  const Call bound = Bind<&Counter::Add>(a);
  EXPECT_EQ(bound(2), 2);
  // `bound` still refers to the counter after this, and calling it must throw rather than touch
  // the destroyed object.
  DestroyImmediate(a);
  DestroyImmediate(b);
  EXPECT_THROW(bound(2), NullReference);
  ObjectTable::EndFrame();
}

TEST(Delegate, MayBeDroppedByWhatItCalls) {
  Delegate<size_t()> call;
  // The lambda reads its captured text after it has emptied the delegate that holds it. The
  // running callable must therefore live until the call returns.
  call = [&call, text = std::string(100, 'x')] {
    call = nullptr;
    return text.size();
  };
  EXPECT_EQ(call(), 100u);
  EXPECT_FALSE(call);
}

TEST(Event, ListenersMayChangeTheListWhileItIsRaised) {
  Event<int> event;
  auto plain = std::make_shared<Plain>();
  const auto hear = Bind<&Plain::Hear>(plain);
  event.Add(hear);
  event.Add([&](int) { event.Remove(hear); });
  event.Add(hear);
  // This walks hear, lambda, hear as they stood at the start: two are heard, though the lambda
  // removes the latest one meanwhile. The next raise hears the remaining one and removes it, so
  // the last Remove finds none.
  event(1);
  EXPECT_EQ(plain->heard, 2);
  event(1);
  EXPECT_EQ(plain->heard, 3);
  EXPECT_FALSE(event.Remove(hear));
}

}  // namespace
}  // namespace scenix
