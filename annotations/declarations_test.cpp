/*
 * Reads one header text that packs the cases HeaderReader tells apart, then checks what
 * Declarations stored. The fixture reads it anew for each test, and Read turns a declaration into
 * one text to compare.
 */
#include "annotations/declarations.h"

#include <gtest/gtest.h>

namespace scenix::annotations {
namespace {

// The layout counts as much as the text: the columns of the two comments beside Wait must match,
// and closing braces must stand at the indentation of their statements.
constexpr std::string_view kHeader = R"(
#include <string>

namespace Zoo {

class Keeper;

// Feeds the animals.
//
// One for each house.
class alignas(64) House final : public Place {
 public:
  using Answer = scenix::Delegate<bool(int32_t meals, const std::string& who)>;

  explicit House(int rooms) : rooms_(rooms) {
    if (rooms > 0) Open(rooms);
  }
  House(const House&) = delete;

  // --- Food, which
  // is fresh.
  void Buy(int);

  // At once.
  void Feed(const std::map<int, std::string>& food, int,
            const Answer& answer = {});
  void Wait(int32_t, bool isLong = Is(1, 2));  // until they have eaten,
                                               // or sleep
  template <class T>
  T* Find() const noexcept {
    return nullptr;
  }
  enum class Door : int32_t { Open, Shut };
  enum class Noise {
    Low = 1,
    High  // hurts
  };

  int32_t rooms = 4, doors = 2;  // of stone
  scenix::Event<int> onFed;

 private:
  int rooms_;
};

struct House::Room {
  int size;
};

}  // namespace Zoo

// How loud.
int Roar(std::string_view animal);
)";

class Headers : public testing::Test {
 protected:
  Headers() { headers_.ReadHeader(kHeader); }

  // "comment|type name, type name" of the only declaration.
  std::string Read(const std::string& fullName) const {
    const auto found = headers_.Get(fullName);
    // A number stands for none or for several: the deleted copy constructor must not count, or
    // House::House would read as "2".
    if (found.size() != 1) return std::to_string(found.size());
    std::string text = found[0].comment + "|" + found[0].type;
    for (const Declaration& each : found[0].parameters) text += each.type + " " + each.name + ",";
    return text;
  }

  Declarations headers_;
};

TEST_F(Headers, GiveNamesAndComments) {
  EXPECT_EQ(Read("Zoo::House"), "Feeds the animals.\n\nOne for each house.|");
  EXPECT_EQ(Read("Zoo::House::House"), "|int rooms,");
  // The comment is empty, since one that begins with "---" is a heading.
  EXPECT_EQ(Read("Zoo::House::Buy"), "|int ,");
  EXPECT_EQ(Read("Zoo::House::Feed"),
            "At once.|const std::map<int, std::string>& food,int ,const Answer& answer,");
  EXPECT_EQ(Read("Zoo::House::Wait"), "until they have eaten,\nor sleep|int32_t ,bool isLong,");
  // The template line joins the next one, and the body is skipped up to its brace, so `return
  // nullptr;` is no declaration.
  EXPECT_EQ(Read("Zoo::House::Find"), "|");
  EXPECT_EQ(Read("Zoo::House::Noise::High"), "hurts|");
  EXPECT_EQ(Read("Zoo::House::rooms"), "of stone|int32_t");
  EXPECT_EQ(Read("Zoo::House::onFed"), "|scenix::Event<int>");
  EXPECT_EQ(Read("Zoo::House::Room::size"), "|int");
  EXPECT_EQ(Read("Roar"), "How loud.|std::string_view animal,");
}

TEST_F(Headers, GiveTheNamesInCallbackTypes) {
  for (const char* type : {"const Answer&", "Delegate<void(int meals, std::string who)>"}) {
    const auto parameters = headers_.FindParameters("Zoo::House", type);
    ASSERT_EQ(parameters.size(), 2u) << type;
    EXPECT_EQ(parameters[0].name + " " + parameters[1].name, "meals who");
  }
  // The search goes outward from a scope, so Zoo doesn't see the alias inside of House.
  EXPECT_TRUE(headers_.FindParameters("Zoo", "const Answer&").empty());
}

}  // namespace
}  // namespace scenix::annotations
