#include "engine/object/register.h"

#include <cstdint>
#include <vector>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/object/json.h"

namespace Sample {

enum class Mood { Calm = 2, Angry = 5 };

class Animal {
 public:
  virtual ~Animal() = default;
  virtual std::string Speak(int times, const std::string& word) {
    std::string text;
    for (int i = 0; i < times; ++i) text += word;
    return text;
  }
  bool Split(int64_t value, int& high, int& low) {
    high = static_cast<int>(value / 100);
    low = static_cast<int>(value % 100);
    return value != 0;
  }
  void Grow(scenix::InOut<double> size) { size.value *= 2; }
  static int Count(float) { return 1; }
  static int Count(const std::string&) { return 2; }
  int GetLegs() const { return legs_; }
  void SetLegs(int legs) { legs_ = legs; }

  std::vector<std::string> names;
  static inline double ms_Scale = 1.5;

 private:
  int legs_ = 4;
};

class Dog : public Animal {
 public:
  std::shared_ptr<Animal> friendOf;
};

const auto kAnimal = scenix::Register<Animal>()
                         .Field<&Animal::names>()
                         .Alias("labels")
                         .Field<&Animal::ms_Scale>()
                         .Property<&Animal::GetLegs, &Animal::SetLegs>("Legs")
                         .Method<&Animal::Speak>(std::string("ho"))
                         .Method<&Animal::Split>()
                         .Method<&Animal::Grow>()
                         .Method<scenix::Overload<int(float)>(&Animal::Count)>();
const auto kDog = scenix::Register<Dog, Animal>().Field<&Dog::friendOf>();
const bool kMood = scenix::RegisterEnum<Mood, Mood::Calm, Mood::Angry>();

struct Sack {};
struct FullSack : Sack {};
struct TornSack : FullSack {};
struct Crate {};
struct FullCrate : Crate {};

const auto kSack = scenix::Register<Sack>();
const auto kFullSack = scenix::Register<FullSack, Sack>();
const auto kFullCrate = scenix::Register<FullCrate>();

}  // namespace Sample

namespace scenix {
namespace {

TEST(Register, ARegisteredBaseCannotBeLeftOut) {
  using namespace Sample;
  const auto refusal = [](const char* text) {
    return testing::ThrowsMessage<Error>(testing::StrEq(text));
  };
  const auto withoutFullSack =
      refusal("Sample.TornSack is registered without its base Sample.FullSack");
  EXPECT_THAT([] { Register<TornSack>(); }, withoutFullSack);
  EXPECT_THAT(([] { Register<TornSack, Sack>(); }), withoutFullSack);
  EXPECT_THAT([] { Register<Crate>(); },
              refusal("Sample.FullCrate is registered without its base Sample.Crate"));
}

TEST(Register, NamesAndBasesAreFound) {
  const Class* dog = Class::Find("Sample.Dog");
  ASSERT_NE(dog, nullptr);
  EXPECT_EQ(dog, Class::Find("Dog"));
  EXPECT_TRUE(dog->IsA(ClassOf<Sample::Animal>()));
  EXPECT_EQ(dog->FindField("labels")->name, "names");
  EXPECT_EQ(dog->FindMethod("Speak")->defaults.size(), 1u);
  EXPECT_EQ(Class::Find("Sample.Mood")->GetConstants()[1].value.ToInt(), 5);
  EXPECT_EQ(Class::Find("Sample.Cat"), nullptr);
}

TEST(Register, FieldsAreReadAndWrittenByName) {
  const Class& dog = ClassOf<Sample::Dog>();
  const SharedObject object = dog.CreateShared();
  const FieldInfo* names = dog.FindField("names");
  names->Set(object.object.get(), ParseJson(R"(["Rex", "Wolf"])"));
  EXPECT_EQ(WriteJson(names->Get(object.object.get())), R"(["Rex","Wolf"])");
  dog.FindField("Legs")->Set(object.object.get(), 3);
  EXPECT_EQ(static_cast<Sample::Dog*>(object.object.get())->GetLegs(), 3);
  EXPECT_THROW(names->Set(object.object.get(), 7), Error);
}

TEST(Register, MethodsAreCalledByName) {
  Sample::Dog dog;
  const auto call = [&](const char* name, std::vector<Value> arguments) {
    return WriteJson(ClassOf<Sample::Dog>().FindMethod(name)->Call(&dog, arguments));
  };
  EXPECT_EQ(call("Speak", {2, "ha"}), R"("haha")");
  EXPECT_EQ(call("Speak", {2}), R"("hoho")");
  EXPECT_EQ(call("Split", {int64_t{1234}}), "[true,12,34]");
  EXPECT_EQ(call("Grow", {1.5}), "3.0");
  EXPECT_EQ(call("Count", {1}), "1");
  EXPECT_THROW(call("Speak", {}), Error);
  EXPECT_THROW(call("Speak", {"two"}), Error);
}

}  // namespace
}  // namespace scenix
