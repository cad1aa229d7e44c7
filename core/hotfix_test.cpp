/*
 * Checks that Lua functions can take the place of C++ methods, and that callers in both languages
 * notice. The sample classes are registered with the script system; a test passes a chunk to Run,
 * which installs or removes replacements through hotfix, and then calls the C++ methods directly.
 * The written methods give results unlike those of the replacements, so a value tells which code
 * ran. Replacements belong to the Lua environment that made them and end with it, so each test
 * starts with the written methods.
 */
#include <atomic>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <thread>
#include <utility>
#include <vector>

#include <fmt/core.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/base/log_recorder.h"
#include "engine/lua/lua_env.h"
#include "engine/object/register.h"

// Scripts stand in for methods of the game's classes. The classes here are game code like any
// other, so they carry the slots.
namespace Sample {

// Price has no body here, so it can't be replaced for Shop. Sign has one and can be, although no
// object is a plain Shop.
class Shop {
 public:
  virtual ~Shop() = default;
  virtual int Price(int count) const = 0;
  virtual std::string Sign() const;
};

class Stall : public Shop {
 public:
  int Price(int count) const override;
  // Static, so a replacement gets the price as its first argument and no object.
  static int Tax(int price);
  int Total(int count) const;  // calls the other two
  std::string Describe(const std::string& word);
  std::string Describe(int count);
  const std::string& Owner() const;
  bool Split(int price, int& coins, int& rest);
  // For scripts the two references are results and not arguments: a replacement returns the bool,
  // then coins, then rest.
  void Haggle(scenix::InOut<int> price);
  // The price is both argument and result: a replacement gets the old value, and what it returns
  // is written back to the caller's variable.
  int Closed();
  int Safe() noexcept;
  std::vector<int> Sort(std::vector<int> prices);
  int GetLevel() const;
  int Inline() { return 1; }
  std::string_view Motto() const;
  std::string Weigh(std::string ware, scenix::Vector3 size, float grams, bool isFresh, int64_t a,
                    int b, int c, const scenix::Class& kind, std::optional<int> d);

  std::string owner = "Mara";
};

class FruitStall : public Stall {
 public:
  int Price(int count) const override;
};

std::string Shop::Sign() const {
  return "open";
}
int Stall::Price(int count) const {
  return 10 * count;
}
int Stall::Tax(int price) {
  return price / 10;
}
// Goes through Price and Tax for both parts, so replacing either changes the total. Total(3) is 30
// + 3 = 33 as written.
int Stall::Total(int count) const {
  return Price(count) + Tax(Price(count));
}
std::string Stall::Describe(const std::string& word) {
  return "stall of " + word;
}
std::string Stall::Describe(int count) {
  return "stall " + std::to_string(count);
}
const std::string& Stall::Owner() const {
  return owner;
}
bool Stall::Split(int price, int& coins, int& rest) {
  // For 50 this gives 7 coins, a rest of 1 and false. The replacement in the test gives 5, 2 and
  // true.
  coins = price / 7;
  rest = price % 7;
  return rest == 0;
}
void Stall::Haggle(scenix::InOut<int> price) {
  price.value -= 1;
}
int Stall::Closed() {
  throw scenix::Error("closed");
}
int Stall::Safe() noexcept {
  return 5;
}
// Leaves the order as it is, so a sorted result can only come from a replacement.
std::vector<int> Stall::Sort(std::vector<int> prices) {
  return prices;
}
int Stall::GetLevel() const {
  return 1;
}
std::string_view Stall::Motto() const {
  return "cheap";
}
std::string Stall::Weigh(std::string ware, scenix::Vector3 size, float grams, bool isFresh,
                         int64_t a, int b, int c, const scenix::Class& kind, std::optional<int> d) {
  // The last argument must hold a value, since it is read without a check.
  return fmt::format("{} {} {} {} {} {} {} {} {}", ware, size.z, grams, isFresh, a, b, c,
                     kind.GetShortName(), *d);
}
int FruitStall::Price(int count) const {
  return 3 * count;
}

const auto kShop = scenix::Register<Shop>().Method<&Shop::Price>().Method<&Shop::Sign>();
// Describe has two overloads, so each is picked by its signature. Scripts know both under one
// name, and one hotfix covers both.
const auto kStall =
    scenix::Register<Stall, Shop>()
        .Method<&Stall::Price>()
        .Method<&Stall::Tax>()
        .Method<&Stall::Total>()
        .Method<scenix::Overload<std::string(const std::string&)>(&Stall::Describe)>()
        .Method<scenix::Overload<std::string(int)>(&Stall::Describe)>()
        .Method<&Stall::Owner>()
        .Method<&Stall::Split>()
        .Method<&Stall::Haggle>()
        .Method<&Stall::Closed>()
        .Method<&Stall::Safe>()
        .Method<&Stall::Sort>()
        .Method<&Stall::Inline>()
        .Method<&Stall::Motto>()
        .Method<&Stall::Weigh>()
        .Property<&Stall::GetLevel>("Level")
        .Field<&Stall::owner>();
// Registers no more than its own Price. Inherited methods such as Weigh or Owner can still be
// replaced for FruitStall alone, but the static Tax can't, as it has no object to tell the class
// by.
const auto kFruitStall = scenix::Register<FruitStall, Stall>().Method<&FruitStall::Price>();

class Vault {
 public:
  void Open();
};
void Vault::Open() {}
// Excludes the class from replacement, so hotfix refuses Open although it is registered and has
// code.
const auto kVault = scenix::Register<Vault>().NoHotfix().Method<&Vault::Open>();

}  // namespace Sample

namespace scenix {
namespace {

using Sample::FruitStall;
using Sample::Stall;

class Hotfix : public testing::Test {
 protected:
  // Runs a chunk that knows the sample classes; gives its error, or an empty text.
  std::string Run(const std::string& chunk) {
    try {
      // The names are put in front of the chunk on its first line, as locals that the functions in
      // it can capture.
      environment_->Run(
          "local Stall, FruitStall, Shop = CS.Sample.Stall, CS.Sample.FruitStall, "
          "CS.Sample.Shop " +
              chunk,
          "=test");
      return {};
    } catch (const LuaError& error) {
      return error.what();
    }
  }

  // Held by pointer, so that a test can end or renew the environment while replacements are in
  // place.
  std::unique_ptr<LuaEnv> environment_ = std::make_unique<LuaEnv>();
};

TEST_F(Hotfix, EveryKindOfCallGoesToTheReplacement) {
  Stall stall;
  FruitStall fruit;
  const Sample::Shop& shop = fruit;
  // With both replaced, Total(3) is 300 + 300 / 100 = 303, whether a script or C++ calls it. The
  // written Total runs and reaches the replacements through its inner calls.
  EXPECT_EQ(Run(R"(
    hotfix(Stall, "Price", function(stall, count) return count * 100 end)
    hotfix(Stall, "Tax", function(price) return price / 100 end)
    assert(Stall.Tax(400) == 4 and Stall():Total(3) == 303, "calls of scripts")
  )"),
            "");
  EXPECT_EQ(stall.Total(3), 303);
  EXPECT_EQ(shop.Price(10), 30) << "the override has a slot of its own";
  // A nil and a left-out function both take the replacement away.
  EXPECT_EQ(Run(R"(hotfix(Stall, "Price", nil) hotfix(Stall, "Tax"))"), "");
  EXPECT_EQ(stall.Total(3), 33);
}

TEST_F(Hotfix, ArgumentsAndResultsOfAllKinds) {
  Stall stall;
  Stall other;
  other.owner = "Odo";
  EXPECT_EQ(Run(R"(
    hotfix(Stall, "Describe", function(stall, what) return "new " .. what end)
    hotfix(Stall, "Owner", function(stall) return stall.owner .. "!" end)
    hotfix(Stall, "Split", function(stall, price, ...)
      assert(select("#", ...) == 0, "out parameters are no arguments")
      return true, price / 10, 2
    end)
    hotfix(Stall, "Haggle", function(stall, price) return price * 2 end)
    hotfix(Stall, "Sort", function(stall, prices) table.sort(prices) return prices end)
  )"),
            "");
  EXPECT_EQ(stall.Describe("figs"), "new figs");
  EXPECT_EQ(stall.Describe(4), "new 4") << "all overloads of the name";
  // The script makes a new string for each call, while Owner returns a reference. The first result
  // must stay intact when the second one is made.
  const std::string& first = stall.Owner();
  const std::string& second = other.Owner();
  EXPECT_EQ(first + second, "Mara!Odo!") << "results by reference stay";
  int coins = 0;
  int rest = 0;
  // The replacement returns true, 5 and 2, so the sum below is 5 * 10 + 2 = 52.
  EXPECT_TRUE(stall.Split(50, coins, rest));
  EXPECT_EQ(coins * 10 + rest, 52);
  int price = 21;
  stall.Haggle(price);
  EXPECT_EQ(price, 42);
  EXPECT_EQ(stall.Sort({3, 1, 2}), (std::vector<int>{1, 2, 3}));
}

// More than there are registers for, and a result in memory.
TEST_F(Hotfix, ManyArgumentsReachReplacementAndMethod) {
  // Calls Weigh through Stall in both cases. Weigh isn't virtual, so only the object's own type
  // can tell a FruitStall from a Stall.
  const auto weigh = [](Stall&& stall) {
    return stall.Weigh("a ware with a long name", {1, 2, 3}, 0.5f, true, 4, 5, 6, ClassOf<Stall>(),
                       7);
  };
  // The replacement hands its arguments on to a plain Stall, for which Weigh isn't replaced. The
  // written code therefore runs and the call doesn't come back to the replacement.
  EXPECT_EQ(Run(R"(
    hotfix(FruitStall, "Weigh", function(stall, ...) return "like " .. Stall():Weigh(...) end)
    hotfix(FruitStall, "Owner", function() return "Odo" end)
    hotfix(FruitStall, "Motto", function() return "fresh" end)
  )"),
            "");
  EXPECT_EQ(weigh(Stall()), "a ware with a long name 3 0.5 true 4 5 6 Stall 7");
  EXPECT_EQ(weigh(FruitStall()), "like a ware with a long name 3 0.5 true 4 5 6 Stall 7");
  const Stall stall;
  // The same address shows that a Stall still returns a reference to its own field, though Owner
  // is replaced for FruitStall.
  EXPECT_EQ(&stall.Owner(), &stall.owner);
  EXPECT_EQ(stall.Motto(), "cheap");
  EXPECT_EQ(FruitStall().Motto(), "fresh");
}

TEST_F(Hotfix, AReplacementThatCallsItselfWithoutEndIsAnError) {
  EXPECT_EQ(Run("hotfix(Stall, 'Tax', function(price) return Stall.Tax(price) end)"), "");
  // The second round shows that the first failure doesn't change how the next call ends.
  for (int i = 0; i < 2; ++i) {
    EXPECT_THAT(Run("Stall.Tax(100)"), testing::HasSubstr("calls between scripts and the client"));
  }
  EXPECT_THROW(Stall::Tax(100), LuaError);
}

TEST_F(Hotfix, ReplacementsRunTheMethodAsItWasWritten) {
  // The function takes itself out, calls the written method and puts itself back; without the
  // first step the call would return to it endlessly. Price(3) gives 30 + 1 = 31, and the 41 for
  // the next call shows that it was put back.
  EXPECT_EQ(Run(R"(
    local function price(stall, count)
      hotfix(Stall, "Price", nil)
      local written = stall:Price(count)
      hotfix(Stall, "Price", price)
      return written + 1
    end
    hotfix(Stall, "Price", price)
  )"),
            "");
  EXPECT_EQ(Stall().Price(3), 31);
  EXPECT_EQ(Stall().Price(4), 41);
}

TEST_F(Hotfix, FailuresReachTheCaller) {
  EXPECT_EQ(Run(R"(
    hotfix(Stall, "Price", function() error "broken patch" end)
    hotfix(Stall, "Tax", function() return "much" end)
    hotfix(Stall, "Safe", function() error "broken patch" end)
  )"),
            "");
  // Total itself isn't replaced: the error rises in Price and passes through Total to the caller.
  EXPECT_THROW(Stall().Total(1), LuaError);
  try {
    Stall::Tax(1);
    FAIL();
  } catch (const Error& error) {
    // A result of the wrong type is an error as well, and its text names the method that was
    // replaced.
    EXPECT_STREQ(
        error.what(),
        "replacement of Sample.Stall.Tax: result of a script function: expected number, got "
        "string");
  }
  LogRecorder log;
  // An exception that left a noexcept method would end the process. The failure goes to the log as
  // one line instead, and the written body gives the result.
  EXPECT_EQ(Stall().Safe(), 5) << "a method that can't throw does its own work";
  EXPECT_EQ(log.Take().size(), 1u);
}

TEST_F(Hotfix, ErrorsTellWhatCannotBeReplaced) {
  const std::pair<const char*, const char*> cases[] = {
      {"hotfix(CS.Sample.Stal, 'Price', print)", "hotfix: expected a class, got nil"},
      {"hotfix(Stall, 'Prise', print)", "hotfix: Sample.Stall has no method Prise"},
      {"hotfix(FruitStall, 'Tax', print)", "hotfix: Sample.FruitStall has Tax from Sample.Stall"},
      {"hotfix(CS.Sample.Vault, 'Open', print)",
       "hotfix: methods of Sample.Vault can't be replaced"},
      {"hotfix(Shop, 'Price', print)", "hotfix: Sample.Shop.Price has no code of its own"},
      {"hotfix(Stall, 'Price', 7)", "hotfix: expected a function, got number"},
      {"hotfix(Stall, 'Inline', print)",
       "Sample.Stall.Inline can't be replaced: it is defined in a header or for one file only, so "
       "that callers may hold copies of it"},
  };
  for (const auto& [chunk, error] : cases) EXPECT_EQ(Run(chunk), error) << chunk;
  EXPECT_EQ(Stall().Inline(), 1);
}

TEST_F(Hotfix, MethodsOfAllPlacesHaveSlots) {
  // GetLevel is replaced under the name of the C++ method, although scripts read it as the
  // property Level.
  EXPECT_EQ(Run(R"(
    hotfix(Shop, "Sign", function() return "closed" end)       -- of an abstract class
    hotfix(Stall, "Closed", function() return 7 end)           -- it only throws
    hotfix(Stall, "GetLevel", function() return 9 end)         -- behind a property
    assert(Stall().Level == 9)
  )"),
            "");
  EXPECT_EQ(Stall().Sign(), "closed");
  EXPECT_EQ(Stall().Closed(), 7);
}

TEST_F(Hotfix, ObjectsThatNobodySharesAreLent) {
  {
    Stall stall;
    // Price(3) calls itself with 2 and then 1, giving 1 + 1 + 1 = 3, so the object must stay
    // usable through nested calls. The innermost call stores it in a global.
    EXPECT_EQ(Run(R"(hotfix(Stall, "Price", function(stall, count)
                       if count > 1 then return stall:Price(count - 1) + 1 end
                       kept = stall
                       return 1
                     end))"),
              "");
    EXPECT_EQ(stall.Price(3), 3);
  }
  // The stall was on the stack and is gone, yet the script still holds its handle. The handle
  // reads as null, and a call on it is an error rather than an access to dead memory.
  EXPECT_EQ(Run("assert(IsNull(kept)) kept:Owner()"), "call on an absent Sample.Stall");
}

TEST_F(Hotfix, EndsWithItsEnvironment) {
  EXPECT_EQ(Run("hotfix(Stall, 'Tax', function() return 0 end)"), "");
  // Two environments hold replacements at the same time, one for Tax and one for Price.
  LuaEnv other;
  other.Run("hotfix(CS.Sample.Stall, 'Price', function() return 0 end)");
  EXPECT_EQ(Stall().Total(1), 0);
  // Ending the first environment gives Tax its written code back, 100 / 10 = 10. Price stays at 0,
  // as its replacement belongs to the other.
  environment_ = nullptr;
  EXPECT_EQ(Stall::Tax(100), 10);
  EXPECT_EQ(Stall().Price(1), 0);
}

TEST_F(Hotfix, ChangesWhileOthersCall) {
  // The callers count wrong results in an atomic, and the test compares the sum once they have
  // ended.
  std::atomic<bool> stop{false};
  std::atomic<int> wrong{0};
  std::vector<std::thread> callers;
  for (int i = 0; i < 2; ++i) {
    callers.emplace_back([&] {
      while (!stop) {
        const int tax = Stall::Tax(100);
        // A call may meet either state, so the written 10 and the replaced 11 are both right.
        // Anything else means that it saw a change half done.
        if (tax != 10 && tax != 11) ++wrong;
      }
    });
  }
  for (int i = 0; i < 50; ++i) {
    EXPECT_EQ(Run("hotfix(Stall, 'Tax', function() return 11 end)"), "");
    // On the thread that made the change the new function must work at once, so 10 isn't accepted
    // here.
    if (Stall::Tax(100) != 11) ++wrong;
    // In every tenth round the environment goes while its replacement is in place and the other
    // threads may be calling it. The nil below then meets a new environment that has replaced
    // nothing.
    if (i % 10 == 0) environment_ = std::make_unique<LuaEnv>();
    EXPECT_EQ(Run("hotfix(Stall, 'Tax', nil)"), "");
  }
  // Must come before the joins, since the callers loop until they see it.
  stop = true;
  for (std::thread& caller : callers) caller.join();
  EXPECT_EQ(wrong, 0);
}

}  // namespace
}  // namespace scenix
