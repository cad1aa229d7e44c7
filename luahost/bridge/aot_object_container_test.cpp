#include "luahost/bridge/aot_object_container.h"

#include <functional>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "core/runtime/dont_destroy_on_load.h"
#include "engine/base/error.h"
#include "engine/base/log_recorder.h"
#include "engine/lua/lua_env.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"
#include "luahost/bridge/callable.h"
#include "luahost/bridge/method_handle.h"

namespace RegistrySample {

class Shop {
 public:
  void Open() { ++opened; }
  void Sell(int32_t count) { sold += count; }
  void SellBoth(int32_t count, float price) { sold += count * static_cast<int32_t>(price); }
  int32_t Price(int32_t count) const { return count * 3; }
  void Burn() { throw scenix::Error("no fire here"); }
  void Six(int, int, int, int, int, int) {}
  static std::string Greet(const std::string& name) { return "hello " + name; }

  int32_t opened = 0;
  int32_t sold = 0;
};

const auto kShop = scenix::Register<Shop>()
                       .Method<&Shop::Open>()
                       .Method<&Shop::Sell>()
                       .Method<&Shop::SellBoth>()
                       .Method<&Shop::Price>()
                       .Method<&Shop::Burn>()
                       .Method<&Shop::Six>()
                       .Method<&Shop::Greet>()
                       .Field<&Shop::opened>()
                       .Field<&Shop::sold>();

}  // namespace RegistrySample

namespace Wexel {
namespace {

using RegistrySample::Shop;
using scenix::Value;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using C = AotObjectContainer;

class AotObjectContainerTest : public testing::Test {
 protected:
  AotObjectContainerTest() {
    for (const scenix::MethodInfo& method : scenix::ClassOf<Shop>().GetMethods()) {
      C::Register(method.name, MethodHandle(method), false);
    }
  }
  ~AotObjectContainerTest() override {
    C::ClearAll();
    C::SetPackageStreamingVersion(0);
  }

  scenix::LogRecorder log_;
  const scenix::SharedRef<Shop> shop_ = std::make_shared<Shop>();
  const Value target_ = scenix::ToValue(shop_);
};

TEST_F(AotObjectContainerTest, AnIdIsReplacedOnlyWhenAsked) {
  C::Register("a", 1, false);
  C::Register("a", 2, false);
  EXPECT_EQ(C::GetObject("a"), Value(1));
  C::Register("Open", MethodHandle(*scenix::ClassOf<Shop>().FindMethod("Six")), false);
  EXPECT_THAT(log_.Take(), ElementsAre("Warning: Duplicate ID registration leads to registration "
                                       "failure for ID:a, object type: object",
                                       "Warning: Duplicate ID registration leads to registration "
                                       "failure for ID:Open, object type: MethodInfo"));
  C::Register("a", 2, true);
  EXPECT_EQ(C::GetObject("a"), Value(2));

  C::SetPackageStreamingVersion(4);
  EXPECT_TRUE(C::IsExist("a", 4));
  EXPECT_FALSE(C::IsExist("a", 5));
  EXPECT_FALSE(C::IsExist("b", 4));
}

TEST_F(AotObjectContainerTest, ACallableIsKeptForEachTargetAndOutlivesItsId) {
  const Value kept = C::GetDelegate("Sell", target_);
  EXPECT_EQ(C::GetDelegate("Sell", target_), kept);
  EXPECT_FALSE(C::CreateDelegate("Sell", target_) == kept);

  C::Register("Sell", 1, true);
  C::Invoke("Sell", target_, 2);
  EXPECT_TRUE(C::Remove("Sell"));
  C::Invoke("Sell", target_, 2);
  EXPECT_EQ(shop_->sold, 4);
  EXPECT_THAT(log_.Take(), IsEmpty());

  C::Invoke("Open", target_);
  EXPECT_THAT(C::GetTupleDelegateKeys(), testing::SizeIs(2));
  EXPECT_TRUE(C::RemoveDelegates(target_));
  EXPECT_TRUE(C::RemoveDelegates(target_));
  C::Invoke("Sell", target_, 2);
  EXPECT_THAT(log_.Take(),
              ElementsAre("Error: no object registered for ID:Sell  (expected Action<object>)"));
}

TEST_F(AotObjectContainerTest, ACallableMayRemoveItselfWhileItRuns) {
  int32_t sum = 0;
  C::Register("once", ToValue(Action<0>([&sum, add = std::make_shared<int32_t>(3)] {
                C::Remove("once");
                sum += *add;
              })),
              false);
  C::Invoke("once", {});
  EXPECT_EQ(sum, 3);
}

TEST_F(AotObjectContainerTest, CallsConvertArgumentsAndGiveResults) {
  EXPECT_EQ(C::InvokeWithReturn("Price", target_, 4.0), Value(12));
  EXPECT_EQ(C::InvokeWithReturn("Greet", {}, "you"), Value("hello you"));
  C::Register(
      "sum",
      ToValue(Func<2>([](const Value& a, const Value& b) { return Value(a.ToInt() + b.ToInt()); })),
      false);
  EXPECT_EQ(C::InvokeWithReturn("sum", target_, 1, 2), Value(int64_t{3}));
  EXPECT_THAT(log_.Take(), IsEmpty());
}

TEST_F(AotObjectContainerTest, FailuresAreLogged) {
  C::Register("number", 1, false);
  C::Register("none", Value(), false);
  C::Register("action", ToValue(Action<1>([](const Value&) {})), false);
  const struct {
    std::function<void()> call;
    std::string log;
  } cases[] = {
      {[] { C::Invoke("x", {}, 1, 2); },
       "no object registered for ID:x  (expected Action<object, object>)"},
      {[] { C::Invoke("number", {}); }, "type mismatch for ID:number  (expected Action), type:int"},
      {[] { C::Invoke("none", {}); }, "type mismatch for ID:none  (expected Action), type:none"},
      {[] { C::Invoke("action", {}); },
       "type mismatch for ID:action  (expected Action), type:Action<object>"},
      {[] { C::InvokeWithReturn("action", {}, 1); },
       "type mismatch for ID:action  (expected Func<object, object>), type:Action<object>"},
      {[&] { C::Invoke("Burn", target_); },
       "invoke (expected Action) error for ID:Burn, error: no fire here"},
      {[] { C::Invoke("Open", {}); },
       "invoke (expected Action) error for ID:Open, error: RegistrySample.Shop.Open needs an "
       "object"},
      {[&] {
         C::Invoke("Sell", target_, 1);
         C::InvokeWithReturn("Sell", target_, 1);  // kept as an action
       },
       "invoke (expected Func<object, object>) error for ID:Sell"},
      {[] { C::CreateDelegate("number"); },
       "CreateDelegate, type mismatch for ID:number, type:int"},
      {[] { C::CreateDelegate("Open", {}); }, "CreateDelegate, target can not null for ID:Open"},
      {[] { C::GetDelegate("Open", {}); }, "GetDelegate, target can not null for ID:Open"},
      {[&] { C::GetDelegate("Six", target_); },
       "CreateDelegate, param count too more for ID:Six, (expected Action)"},
      {[] { C::RemoveDelegates({}); }, "RemoveDelegates, target can not null"},
      {[] { C::InvokeWithParams("x", {}, {}); },
       "no object registered for ID:x  (expected Action)"},
      {[] { C::InvokeWithReturnParams("number", {}, {}); },
       "object type mismatch for ID:number  (expected Func<object[], object>), type:int"},
      {[&] { C::InvokeWithParams("Sell", target_, {}); },
       "methodInfo invoke (expected MethodInfo) error for ID:Sell, error: "},
  };
  for (const auto& each : cases) {
    each.call();
    EXPECT_THAT(log_.Take(), ElementsAre(HasSubstr("Error: " + each.log)));
  }
}

TEST_F(AotObjectContainerTest, AListOfArgumentsGetsTheNumbersThatTheMethodTook) {
  const auto args = std::make_shared<scenix::ValueList>(scenix::ValueList{3.9, 2.5});
  C::InvokeWithParams("SellBoth", target_, args);
  EXPECT_EQ(shop_->sold, 6);
  EXPECT_THAT(*args, ElementsAre(Value(3), Value(2.5f)));

  EXPECT_THAT(log_.Take(), IsEmpty());
}

TEST_F(AotObjectContainerTest, ScriptsCallAndAreCalled) {
  scenix::LuaEnv lua;
  log_.Take();
  lua.GetGlobals().Set("shop", shop_);
  C::Register("count", ToValue(ArrayFunc([](const scenix::SharedRef<scenix::ValueList>& list) {
                return Value(static_cast<int32_t>(list->size()));
              })),
              false);
  lua.Run(R"(
    local C = CS.Wexel.AotObjectContainer
    C.Invoke("Sell", shop, 5)
    assert(C.InvokeWithReturn("Price", shop, 2) == 6)
    C.InvokeWithParams("Open", shop, {})
    assert(C.InvokeWithReturnParams("count", nil, {}) == 0)
    assert(C.InvokeWithReturnParams("count", nil, {7, 8}) == 2)
    C.GetDelegate("Sell", shop)(1)
    assert(C.GetDelegate("Sell", shop) == C.GetDelegate("Sell", shop))
    assert(C.CreateDelegate("Sell", shop) ~= C.GetDelegate("Sell", shop))
    C.Register("double", function(n) return n * 2 end, false)
    C.Register("Greet2", C.GetObject("Greet"), false)
    assert(C.InvokeWithReturn("Greet2", nil, "lua") == "hello lua")
    assert(C.GetObjectMap()["double"] ~= nil and #C.GetTupleDelegateMap() == 2)
  )");
  EXPECT_EQ(shop_->sold, 6);
  EXPECT_EQ(shop_->opened, 1);
  EXPECT_EQ(C::InvokeWithReturn("double", {}, 4).ToInt(), 8);
  EXPECT_THAT(log_.Take(), IsEmpty());
  C::ClearAll();
}

TEST_F(AotObjectContainerTest, AMethodOfAnInterfaceIsCalledOnAComponentUntilThatEnds) {
  using Druv::Base::IStaticCleanup;
  const auto object = scenix::SceneObject::Create("kept");
  const Value component = object->AddComponent<Druv::Base::DontDestroyOnLoad>();
  const auto* method = scenix::ClassOf<IStaticCleanup>().FindMethod("GetCleanupTargetName");
  C::Register("Name", MethodHandle(*method), false);
  EXPECT_EQ(C::InvokeWithReturn("Name", component), Value("DontDestroyOnLoad"));
  scenix::DestroyImmediate(object);
  EXPECT_EQ(C::InvokeWithReturn("Name", component), Value());
  EXPECT_TRUE(C::RemoveDelegates(component));
  EXPECT_EQ(C::InvokeWithReturn("Name", component), Value());
  EXPECT_THAT(log_.Take(), testing::SizeIs(2));
}

}  // namespace
}  // namespace Wexel
