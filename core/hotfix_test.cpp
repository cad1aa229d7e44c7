
#include <atomic>
#include <memory>
#include <string>
#include <string_view>
#include <thread>
#include <utility>
#include <vector>

#include <gtest/gtest.h>

#include "engine/base/log.h"
#include "engine/object/register.h"

// Scripts stand in for methods of the game's classes. The classes here are game code like any
// other, so they carry the slots.
namespace Sample {

class Shop {
 public:
  virtual ~Shop() = default;
  virtual int Price(int count) const = 0;
  virtual std::string Sign() const;
};

class Stall : public Shop {
 public:
  int Price(int count) const override;
  static int Tax(int price);
  int Total(int count) const;  // calls the other two
  std::string Describe(const std::string& word);
  std::string Describe(int count);
  const std::string& Owner() const;
  bool Split(int price, int& coins, int& rest);
  void Haggle(scenix::InOut<int> price);
  int Closed();
  int Safe() noexcept;
  int Inline() { return 1; }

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
int FruitStall::Price(int count) const {
  return 3 * count;
}

const auto kShop = scenix::Register<Shop>().Method<&Shop::Price>().Method<&Shop::Sign>();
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
        .Method<&Stall::Inline>();
const auto kFruitStall = scenix::Register<FruitStall, Stall>().Method<&FruitStall::Price>();

}  // namespace Sample

namespace scenix {
namespace {

using Sample::FruitStall;
using Sample::Stall;

// Fills all slots of a method for its own life.
class Replaced {
 public:
  Replaced(std::string_view method, HotfixSlot::Replacement replacement,
           const Class& type = ClassOf<Stall>())
      : slots_(type.FindSlots(method)) {
    const auto shared = std::make_shared<const HotfixSlot::Replacement>(std::move(replacement));
    for (HotfixSlot* slot : slots_) slot->Fill(shared);
  }
  ~Replaced() {
    for (HotfixSlot* slot : slots_) slot->Empty();
  }

 private:
  std::vector<HotfixSlot*> slots_;
};

TEST(HotfixSlot, EveryKindOfCallGoesToTheReplacement) {
  Stall stall;
  FruitStall fruit;
  const Stall& anyStall = fruit;
  {
    const Replaced price("Price", [](ValueList a) { return ValueList{a[1].ToInt() * 100}; });
    const Replaced tax("Tax", [](ValueList a) { return ValueList{a[0].ToInt() / 100}; });
    EXPECT_EQ(stall.Total(3), 303);
    EXPECT_EQ(anyStall.Total(10), 30) << "the override has a slot of its own";
    EXPECT_EQ(ClassOf<Stall>().FindMethod("Tax")->Call(nullptr, std::vector<Value>{400}), Value(4));
  }
  EXPECT_EQ(stall.Total(3), 33);
  EXPECT_EQ(anyStall.Total(10), 33);
}

TEST(HotfixSlot, ResultsAndArgumentsOfAllKinds) {
  Stall stall;
  const Replaced describe("Describe", [](ValueList a) { return ValueList{"new " + ToText(a[1])}; });
  EXPECT_EQ(stall.Describe("figs"), "new figs");
  EXPECT_EQ(stall.Describe(4), "new 4");

  const Replaced owner("Owner", [](ValueList a) {
    const Stall* self = static_cast<const Stall*>(a[0].As<SharedObject>()->object.get());
    return ValueList{self->owner + "!"};
  });
  Stall other;
  other.owner = "Odo";
  const std::string& first = stall.Owner();
  const std::string& second = other.Owner();
  EXPECT_EQ(first + second, "Mara!Odo!");

  const Replaced split("Split", [](ValueList a) {
    EXPECT_EQ(a.size(), 2u) << "out parameters are no arguments";
    return ValueList{true, 1, 2};
  });
  int coins = 0;
  int rest = 0;
  EXPECT_TRUE(stall.Split(50, coins, rest));
  EXPECT_EQ(coins * 10 + rest, 12);

  const Replaced haggle("Haggle", [](ValueList a) { return ValueList{a[1].ToInt() * 2}; });
  int price = 21;
  stall.Haggle({price});
  EXPECT_EQ(price, 42);
}

TEST(HotfixSlot, FailuresReachTheCaller) {
  Stall stall;
  const auto fail = [](ValueList) -> ValueList { throw Error("broken patch"); };
  const Replaced price("Price", fail);
  EXPECT_THROW(stall.Total(1), Error);
  const Replaced tax("Tax", [](ValueList) { return ValueList{"much"}; });
  try {
    Stall::Tax(1);
    FAIL();
  } catch (const Error& error) {
    EXPECT_STREQ(error.what(),
                 "result of the replacement of Sample.Stall.Tax: expected number, got text");
  }
  Log::SetTerminal(false);
  const Replaced safe("Safe", fail);
  EXPECT_EQ(stall.Safe(), 5) << "a method that can't throw does its own work";
  Log::SetTerminal(true);
}

TEST(HotfixSlot, MethodsThatOnlyThrowCanBeReplaced) {
  Stall stall;
  {
    const Replaced closed("Closed", [](ValueList) { return ValueList{7}; });
    EXPECT_EQ(stall.Closed(), 7);
  }
  EXPECT_THROW(stall.Closed(), Error);
}

TEST(HotfixSlot, AbstractClassesHaveSlotsForWhatTheyDefine) {
  const Replaced sign(
      "Sign", [](ValueList) { return ValueList{"closed"}; }, ClassOf<Sample::Shop>());
  EXPECT_EQ(Stall().Sign(), "closed");
  EXPECT_TRUE(ClassOf<Sample::Shop>().FindSlots("Price").empty());
}

TEST(HotfixSlot, RefusesWhatCallersMayHaveCopied) {
  EXPECT_THROW(Replaced("Inline", [](ValueList) { return ValueList{7}; }), Error);
  EXPECT_EQ(Stall().Inline(), 1);
}

TEST(HotfixSlot, ChangesWhileOthersCall) {
  std::atomic<bool> stop{false};
  std::atomic<int> wrong{0};
  std::vector<std::thread> callers;
  for (int i = 0; i < 3; ++i) {
    callers.emplace_back([&] {
      while (!stop) {
        const int tax = Stall::Tax(100);
        if (tax != 10 && tax != 11) ++wrong;
        try {
          if (Stall().Closed() != 7) ++wrong;
        } catch (const Error&) {
        }
      }
    });
  }
  for (int i = 0; i < 300; ++i) {
    const Replaced tax("Tax", [](ValueList) { return ValueList{11}; });
    const Replaced closed("Closed", [](ValueList) { return ValueList{7}; });
    if (Stall::Tax(100) != 11) ++wrong;
  }
  stop = true;
  for (std::thread& caller : callers) caller.join();
  EXPECT_EQ(wrong, 0);
}

}  // namespace
}  // namespace scenix
