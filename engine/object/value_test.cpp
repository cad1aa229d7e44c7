/*
 * Checks the difference between a Value that holds nothing and one whose engine object has ended.
 */
#include "engine/object/value.h"

#include <memory>

#include <gtest/gtest.h>

#include "engine/object/register.h"

namespace scenix {
namespace {

class HeldObject final : public Object {};

TEST(Value, HoldsNothingOrSomethingThatMayEnd) {
  for (const Value& nothing :
       {Value(Ref<HeldObject>()), Value(std::shared_ptr<ValueList>()),
        Value(std::shared_ptr<ValueMap>()), Value(std::shared_ptr<const AnyDelegate>()),
        Value(SharedObject()), ToValue(Delegate<void()>())}) {
    // Empty references, pointers and delegates of every sort must end up as the one kind None, and
    // so equal each other.
    EXPECT_TRUE(nothing.IsNone());
    EXPECT_EQ(nothing, Value());
  }
  const Ref<HeldObject> thing = Create<HeldObject>();
  const Value value(thing);
  EXPECT_FALSE(value.IsAbsent());
  DestroyImmediate(thing);
  ObjectTable::EndFrame();
  EXPECT_TRUE(value.IsAbsent());
  // The kind stays Object after the end.
  EXPECT_FALSE(value.IsNone());
  EXPECT_EQ(value, Value(thing));
}

}  // namespace
}  // namespace scenix
