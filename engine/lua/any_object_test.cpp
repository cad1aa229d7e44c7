// What scripts give as "any object", and what C++ reads of it.
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include <gmock/gmock.h>

#include "engine/base/log_recorder.h"
#include "engine/lua/test_scripts.h"
#include "engine/math/shapes.h"
#include "engine/object/json.h"
#include "engine/object/register.h"

namespace Depot {

using namespace scenix;

// Scripts hand values to C++ and get them back through this class; its static methods stand for
// different ways of passing or reading them.
struct Locker {
  static Value Same(const Value& value) { return value; }
  static ValueList Items(const ValueList& items) { return items; }
  static Value Entry(const std::shared_ptr<ValueMap>& map, const std::string& key) {
    return Value(map)[key];
  }
  static std::string Text(const Value& value) { return ToText(value); }
  static std::string Json(const Value& value) { return WriteJson(value); }
  static std::string Formatted(const ValueList& values) { return FormatValues("{0}", values); }
  static int64_t Signed(int64_t number) { return number; }
  static uint64_t Unsigned(uint64_t number) { return number; }
  // Uses at, so a list that arrives too short throws instead of being read past its end.
  static int Sum(const std::vector<int>& numbers) { return numbers.at(0) + numbers.at(1); }
  static std::optional<int> Size(const LuaTable& table) { return table.Get<int>("size"); }

  Value content;
  std::vector<std::shared_ptr<Locker>> inner;
  std::vector<const Class*> kinds;
  Event<int> onOpen;
};

const auto kLocker = Register<Locker>()
                         .Method<&Locker::Same>()
                         .Method<&Locker::Items>()
                         .Method<&Locker::Entry>()
                         .Method<&Locker::Text>()
                         .Method<&Locker::Json>()
                         .Method<&Locker::Formatted>()
                         .Method<&Locker::Signed>()
                         .Method<&Locker::Unsigned>()
                         .Method<&Locker::Sum>()
                         .Method<&Locker::Size>()
                         .Field<&Locker::content>()
                         .Field<&Locker::inner>()
                         .Field<&Locker::kinds>()
                         .Field<&Locker::onOpen>();

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// Both environments see the same locker, so what a script of one stores there a script of the
// other can read. `other` is optional so that a test can end it early. The locker is declared
// first and therefore destroyed last.
class AnyObject : public testing::Test {
 protected:
  AnyObject() {
    for (LuaEnv* each : {&env, &*other}) {
      each->GetGlobals().Set("locker", locker);
      each->Run("Locker, Vector3 = CS.Depot.Locker, CS.scenix.Vector3");
    }
  }

  const std::shared_ptr<Locker> locker = std::make_shared<Locker>();
  LuaEnv env;
  std::optional<LuaEnv> other{std::in_place};
};

// Each value comes back four ways: directly, from the field, as the second item of a list and as a
// map entry. Tables, functions and coroutines are equal only to themselves, so a copy would fail
// here. -9007199254740993 lies one beyond -2^53 and would be rounded if it passed through a
// double.
TEST_F(AnyObject, ComesBackAsItWasGiven) {
  ExpectScript(env, R"(
    local loop = {[7] = "seven", [true] = 1, [{}] = 2}
    loop.self = loop
    for _, value in ipairs {{}, {1, 2}, loop, Vector3(1, 2, 3), CS.scenix.Color(1, 0, 0, 1), 2 ^ 60,
                            coroutine.create(print), function() end, -9007199254740993LL,
                            0xFFFFFFFFFFFFFFFFULL} do
      locker.content = value
      for _, back in ipairs {Locker.Same(value), locker.content, Locker.Items(1, value)[2],
                             Locker.Entry({key = value}, "key")} do
        assert(back == value and type(back) == type(value), tostring(value))
        assert(tostring(back) == tostring(value))
      end
    end
    assert(Locker.Items(loop)[1] == loop and #Locker.Items {4, 5} == 2)
  )");
}

// `shared` is written out twice because it is merely met again, while loop.list[3] leads back into
// a table still being written and becomes null. In `web` each of 30 tables holds all 30, so
// writing it out would multiply by about 30 at every level; an error is expected instead. Where
// Json raises an error, Text gives its message as the text.
TEST_F(AnyObject, IsReadAsDataOnTheSpot) {
  ExpectScript(env, R"(
    local shared = {1}
    local loop = {list = {shared, shared}}
    loop.list[3] = loop
    assert(Locker.Json(loop) == '{"list":[[1],[1],null]}', Locker.Json(loop))
    assert(Locker.Text(loop) == Locker.Json(loop))
    assert(Locker.Json {Vector3(1, 2, 3), {}, {[5] = true}} == '[[1.0,2.0,3.0],{},{"5":true}]')
    assert(Locker.Text(Vector3(1, 2, 3)) == '(1, 2, 3)')
    assert(Locker.Text(setmetatable({}, {__tostring = function() return "own" end})) == "own")
    assert(Locker.Text(Locker) == "Depot.Locker")
    Fails("expected table, got class", Locker.Sum, Locker)
    Fails("as key", Locker.Json, {[true] = 1})
    assert(Locker.Text {[true] = 1}:find "as key")

    local web = {}
    for i = 1, 30 do web[i] = {} end
    for i = 1, 30 do for j = 1, 30 do web[i][j] = web[j] end end
    Fails("values read as data", Locker.Json, web)

    given = {a = {1, 2}}
    locker.content = given
  )");
  // ToData takes a copy. The script's change below therefore shows in `content`, which still
  // stands for the live table, but not in `before`.
  const Value before = locker->content.ToData();
  env.Run("given.a[2] = 3");
  EXPECT_EQ(WriteJson(before), R"({"a":[1,2]})");
  EXPECT_EQ(WriteJson(locker->content), R"({"a":[1,3]})");
  EXPECT_THAT(FromValue<std::vector<int>>(locker->content.OpenTable()["a"]), ElementsAre(1, 3));
  EXPECT_THAT(FromValue<std::vector<int>>(env.Run("return {}")[0]), ElementsAre());
  EXPECT_EQ(FromValue<Vector3>(env.Run("return Vector3(1, 2, 3)")[0]), Vector3(1, 2, 3));
  // A vector is a value of its own and doesn't pass for a table.
  EXPECT_THROW(FromValue<LuaTable>(env.Run("return Vector3(1, 2, 3)")[0]), Error);
}

// Null is refused by Add, by assignment to an index and in a whole list assigned at once. Setting
// the last element to nil is allowed, as it shortens the list, here from two to one, and leaves no
// gap.
TEST_F(AnyObject, AListOfObjectsHasNoGaps) {
  ExpectScript(env, R"(
    locker.inner = {Locker(), Locker()}
    Fails("no absent one", locker.inner.Add, locker.inner, nil)
    Fails("no absent one", function() locker.inner[1] = nil end)
    Fails("no absent one", function() locker.inner = {nil, Locker()} end)
    locker.inner[2] = nil
    assert(#locker.inner == 1)
    locker.kinds = {Locker}
    Fails("no absent one", locker.kinds.Add, locker.kinds, nil)
  )");
}

// 9007199254740993 is 2^53 + 1, which a double can't hold, so the text must be read as an integer.
// A fraction is cut off, hexadecimal is accepted and trailing letters are an error. The largest
// unsigned number and -1 have the same 64 bits, so the writers must also go by the type.
TEST_F(AnyObject, WideNumbersKeepEveryBit) {
  ExpectScript(env, R"(
    assert(Locker.Signed "9007199254740993" == 9007199254740993LL)
    assert(Locker.Signed " -9223372036854775807 " == -9223372036854775807LL)
    assert(Locker.Unsigned "18446744073709551615" == 0xFFFFFFFFFFFFFFFFULL)
    assert(Locker.Signed "2.9" == 2 and Locker.Signed "0x10" == 16)
    Fails("expected number", Locker.Signed, "12a")
    for _, write in ipairs {Locker.Text, Locker.Json, Locker.Formatted} do
      assert(write(0xFFFFFFFFFFFFFFFFULL) == "18446744073709551615" and write(-1LL) == "-1")
    end
  )");
}

// `other` makes a table, `env` works on it through what it finds in the locker, and `other` then
// checks its original. Finally `other` ends while `env` still holds references into it.
TEST_F(AnyObject, CrossesIntoAnotherEnvironmentAndHome) {
  ExpectScript(*other, R"(
    game = setmetatable({10, 20, size = 3, place = Vector3(1, 2, 3), inner = {}}, {
      __index = {Grow = function(self, by) self.size = self.size + by return self.size, self end},
      __call = function(self, ...) return select("#", ...) end,
    })
    game.Apply = function(work, ...) return work(...) end
    game.Fail = function() error("broken", 0) end
    locker.content = game
  )");
  // The seven keys are 1, 2, size, place, inner, Apply and Fail; Grow comes from __index, which
  // pairs doesn't visit. With 15 added the sorted list is 20, 15, 10, and removing the 10 leaves
  // two for ipairs. `mine` goes over and returns as the very same table.
  ExpectScript(env, R"(
    game = locker.content
    assert(game == locker.content and game.inner == game.inner and game.Apply == game.Apply)
    assert(#game == 2 and game[2] == 20 and game.place == Vector3(1, 2, 3) and game.none == nil)
    local size, self = game:Grow(2)
    assert(size == 5 and self == game and game(1, nil, nil) == 3)
    assert(Locker.Size(game) == 5)
    game.inner.numbers = {4, 5}

    local keys = 0
    for key, value in pairs(game) do
      keys = keys + 1
      assert(game[key] == value)
    end
    assert(keys == 7)

    table.insert(game, 15)
    table.sort(game, function(a, b) return a > b end)
    assert(table.concat(game, " ") == "20 15 10" and select(3, unpack(game)) == 10)
    assert(table.remove(game) == 10 and next(game.inner) == "numbers")
    for i, number in ipairs(game) do assert(i <= 2 and number == game[i]) end

    local mine = {}
    assert(game.Apply(function(table) table.seen = true return table end, mine) == mine)
    assert(mine.seen and type(game.Apply) == "function")
    Fails("broken", game.Fail)
    apply = game.Apply
  )");
  // The size is 3 + 2 from Grow. The table `numbers` was made in `env`, so this reads in the
  // opposite direction: 4 + 5 = 9.
  ExpectScript(*other, R"(
    assert(game.size == 5 and Locker.Sum(game.inner.numbers) == 9)
    assert(Locker.Json(game.inner) == '{"numbers":[4,5]}')
  )");
  other.reset();
  ExpectScript(env, R"(
    Fails("has ended", apply, print)
    Fails("has ended", function() return game.size end)
    assert(Locker.Text(game):find "has ended")
  )");
}

// The finalizer keeps the function, but not what it stands for.
TEST_F(AnyObject, AFunctionOfAnotherEnvironmentIsNewAfterAFinalizerFoundItEnded) {
  other->Run("locker.content = function() return 1 end");
  // Once the inner block ends, only the proxy's finalizer still holds `work`. Run by
  // collectgarbage, it stores the old function in `kept` and reads the locker again; that second
  // reading must give a function that works, and the same one afterwards.
  ExpectScript(env, R"(
    kept = {}
    for i = 1, 2 do
      local new
      do
        local work = locker.content
        getmetatable(newproxy(true)).__gc = function() kept[i], new = work, locker.content end
      end
      collectgarbage()
      assert(new() == 1 and locker.content == new)
    end
  )");
  // Others take its place in memory.
  for (int i = 0; i < 20; ++i) {
    // Emptying the field and ticking both environments lets go of the earlier content. An entry
    // left over from the function would show below as a wrong type.
    locker->content = {};
    env.Tick();
    other->Tick();
    other->Run("locker.content = {size = 3}");
    ExpectScript(env, "assert(type(locker.content) == 'userdata' and locker.content.size == 3)");
  }
}

// Calling __gc by hand ends the script's own object, not the locker or the table behind it. The
// old variable then fails, while a new reading must work, in the second round as well.
TEST_F(AnyObject, WhatAScriptHasEndedItselfIsNewTheNextTime) {
  other->Run("locker.content = {size = 3}");
  ExpectScript(env, R"(
    locker.inner = {Locker()}
    for i = 1, 2 do
      local inner, content = locker.inner[1], locker.content
      getmetatable(inner).__gc(inner)
      getmetatable(content).__gc(content)
      Fails("absent", function() return inner.content end)
      assert(locker.inner[1].content == nil and locker.content.size == 3)
    end
  )");
}

// A result that is missing becomes the zero of the type asked for: 0, false, a zero vector or a
// null pointer. An output parameter is overwritten too, from 7 to 0.
TEST_F(AnyObject, ACallbackThatReturnsNothingAnswersZero) {
  const LuaFunction nothing = env.Load("");
  EXPECT_EQ(nothing.To<float(float)>()(1), 0);
  EXPECT_EQ(nothing.Call<int64_t>("a"), 0);
  EXPECT_FALSE(nothing.Call<bool>());
  EXPECT_EQ(nothing.Call<Vector3>(), Vector3(0));
  EXPECT_EQ(nothing.Call<Rect>().width, 0);
  EXPECT_EQ(nothing.Call<std::shared_ptr<Locker>>(), nullptr);
  int further = 7;
  nothing.To<void(int&)>()(further);
  EXPECT_EQ(further, 0);
}

TEST_F(AnyObject, ListenersGoOnBehindOneThatFailsOrHasEnded) {
  LogRecorder log;
  other->Run("locker.onOpen:Add(function() error('of the other', 0) end)");
  env.Run("sum = 0 locker.onOpen:Add(function(n) sum = sum + n end)");
  // One of C++ stays, also when it fails over a function that has ended.
  locker->onOpen.Add([call = other->Load("")](int) { call.Call(); });
  locker->onOpen(1);
  EXPECT_THAT(log.Take(), ElementsAre("Exception: of the other"));
  // The first listener's error goes straight to the caller, so the summing listener behind it
  // never gets the 10.
  EXPECT_THROW(locker->onOpen.RaiseToCaller(10), LuaError);
  other.reset();
  // The script listener of the ended environment is dropped without a message; the one from C++
  // fails, is logged and stays. That leaves two of three, and a sum of 1 + 100.
  locker->onOpen(100);
  EXPECT_THAT(log.Take(), ElementsAre(HasSubstr("has ended")));
  EXPECT_EQ(locker->onOpen.Listeners()->size(), 2u);
  EXPECT_EQ(env.GetGlobals().Get<int>("sum"), 101);
}

}  // namespace
}  // namespace Depot
