/*
 * Registers a small zoo of classes and runs Lua scripts of assertions against them. The
 * registrations are constants at namespace scope, so they are done during static initialisation,
 * before a fixture makes its environment. The scripts then reach the classes through CS.Zoo, call
 * them and compare what comes back. Static members such as living and keeper outlast a test's
 * environment, so the tests that change them put them back at the end.
 */
#include <gtest/gtest.h>

#include "engine/lua/lua_env.h"
#include "engine/object/register.h"

// Everything that scripts can do with a registered class.
namespace Zoo {

using scenix::Bytes;
using scenix::Class;
using scenix::Delegate;
using scenix::Error;
using scenix::Event;
using scenix::InOut;
using scenix::Object;
using scenix::OrderedMap;
using scenix::Ref;
using scenix::Value;
using scenix::ValueList;
using scenix::Vector3;

enum class Diet { Grass = 1, Meat = 4 };

struct Size {
  float width = 1, height = 2;
};

class Animal {
 public:
  Animal() = default;
  Animal(std::string its, int age) : name(std::move(its)), age_(age) {}
  virtual ~Animal() = default;

  std::string Speak(int times, const std::string& word) const {
    std::string text;
    for (int i = 0; i < times; ++i) text += word;
    return text;
  }
  // Scripts get the C++ result first and then the two outputs: 1234 gives true, 1234 / 100 = 12
  // and 1234 % 100 = 34.
  bool Split(int64_t value, int& high, int& low) const {
    high = static_cast<int>(value / 100);
    low = static_cast<int>(value % 100);
    return value != 0;
  }
  void Grow(InOut<double> size) const { size.value *= 2; }
  std::string Eat(const std::string&) const { return "text"; }
  std::string Eat(int) const { return "int"; }
  std::string Eat(float) const { return "float"; }
  std::string Eat(const Vector3&) const { return "vector"; }
  std::string Eat(const std::shared_ptr<Animal>&) const { return "animal"; }
  std::string Eat(const std::shared_ptr<scenix::ValueMap>&) const { return "map"; }
  std::string Eat(int, int) const { return "two"; }
  void Fail(const std::string& why) const { throw Error(why); }
  int GetAge() const { return age_; }
  void SetAge(int age) { age_ = age; }
  std::shared_ptr<Animal> GetFriend() const { return friend_; }
  void SetFriend(std::shared_ptr<Animal> friendOf) { friend_ = std::move(friendOf); }

  std::string name = "nobody";
  Diet diet = Diet::Grass;
  Size size;
  Vector3 place{1, 2, 3};
  std::optional<std::string> title;
  Delegate<int(int)> count;
  Event<const std::string&> onCall;
  std::shared_ptr<std::vector<int>> marks = std::make_shared<std::vector<int>>();
  std::shared_ptr<OrderedMap<std::string, std::shared_ptr<Animal>>> herd =
      std::make_shared<OrderedMap<std::string, std::shared_ptr<Animal>>>();

  static inline int living = 0;
  static constexpr int kLegs = 4;

 private:
  int age_ = 3;
  std::shared_ptr<Animal> friend_;
};

class Hound : public Animal {
 public:
  std::string Bark() const { return name + "!"; }
};

class Keeper : public Object {
 public:
  int GetLevel() const { return level; }
  int level = 5;
};

class Tools {
 public:
  // The trailing ValueList gathers the remaining arguments, nil among them: ("", 1, nil, 3) counts
  // 3. A single table is taken as the list itself, so ("", {1, 2}) counts 2.
  static size_t Count(const std::string&, const ValueList& values) { return values.size(); }
  static Value Same(const Value& value) { return value; }
  static int64_t SameWide(int64_t value) { return value; }
  static uint64_t SameMask(uint64_t value) { return value; }
  static Bytes Reversed(const Bytes& bytes) { return Bytes(bytes.rbegin(), bytes.rend()); }
  static Vector3 Twice(const Vector3& vector) { return vector * 2.0f; }
  static std::vector<std::string> Sorted(std::vector<std::string> texts) {
    std::ranges::sort(texts);
    return texts;
  }
  static OrderedMap<int, Vector3> Places(const OrderedMap<int, Vector3>& places) { return places; }
  static std::string NameOfClass(const Class& type) { return type.GetFullName(); }
  static Ref<Keeper> GetKeeper() { return keeper; }
  static int Apply(const Delegate<int(int, const std::string&)>& callback) {
    return callback(2, "abc");
  }
  static Delegate<int(int)> Adder(int amount) {
    return [amount](int number) { return number + amount; };
  }
  static inline Ref<Keeper> keeper;
};

// The default "ho" stands in for the last parameter of Speak, so Speak(2) gives "hoho". Overload
// picks one signature of Eat, because &Animal::Eat alone is ambiguous; all seven are registered
// under one name, and the choice among them is made at the call.
const auto kAnimal =
    scenix::Register<Animal>()
        .Constructor<>()
        .Constructor<std::string, int>()
        .Method<&Animal::Speak>(std::string("ho"))
        .Method<&Animal::Split>()
        .Method<&Animal::Grow>()
        .Method<scenix::Overload<std::string(const std::string&) const>(&Animal::Eat)>()
        .Method<scenix::Overload<std::string(int) const>(&Animal::Eat)>()
        .Method<scenix::Overload<std::string(float) const>(&Animal::Eat)>()
        .Method<scenix::Overload<std::string(const Vector3&) const>(&Animal::Eat)>()
        .Method<scenix::Overload<std::string(const std::shared_ptr<Animal>&) const>(&Animal::Eat)>()
        .Method<scenix::Overload<std::string(const std::shared_ptr<scenix::ValueMap>&) const>(
            &Animal::Eat)>()
        .Method<scenix::Overload<std::string(int, int) const>(&Animal::Eat)>()
        .Method<&Animal::Fail>()
        .Property<&Animal::GetAge, &Animal::SetAge>("Age")
        .Property<&Animal::GetFriend, &Animal::SetFriend>("Friend")
        .Field<&Animal::name>()
        .Field<&Animal::diet>()
        .Field<&Animal::size>()
        .Field<&Animal::place>()
        .Field<&Animal::title>()
        .Field<&Animal::count>()
        .Field<&Animal::onCall>()
        .Field<&Animal::marks>()
        .Field<&Animal::herd>()
        .Field<&Animal::living>()
        .Constant<&Animal::kLegs>();
// Naming Animal as the base lets a hound be passed where an animal is wanted and lets scripts call
// Speak on it. No constructor is registered, yet Zoo.Hound() works through the default one.
const auto kHound = scenix::Register<Hound, Animal>().Method<&Hound::Bark>();
// The given name puts Size under Animal for scripts, though in C++ it is Zoo::Size.
const auto kSize =
    scenix::Register<Size>("Zoo.Animal.Size").Field<&Size::width>().Field<&Size::height>();
const bool kDiet = scenix::RegisterEnum<Diet, Diet::Grass, Diet::Meat>();
const auto kKeeper =
    scenix::Register<Keeper, Object>().Method<&Keeper::GetLevel>().Field<&Keeper::level>();
const auto kTools = scenix::Register<Tools>()
                        .Method<&Tools::Count>()
                        .Method<&Tools::Same>()
                        .Method<&Tools::SameWide>()
                        .Method<&Tools::SameMask>()
                        .Method<&Tools::Reversed>()
                        .Method<&Tools::Twice>()
                        .Method<&Tools::Sorted>()
                        .Method<&Tools::Places>()
                        .Method<&Tools::NameOfClass>()
                        .Method<&Tools::GetKeeper>()
                        .Method<&Tools::Apply>()
                        .Method<&Tools::Adder>();

}  // namespace Zoo

namespace scenix {
namespace {

// Each test is a script of assertions.
class LuaClass : public testing::Test {
 protected:
  // The two lines put in front are locals of this chunk, so each script gets Zoo, Tools and Animal
  // anew, and line numbers in errors are two higher than in the script's own text. An error in the
  // script becomes a test failure with its Lua traceback.
  void Run(std::string_view script) {
    try {
      env_.Run(
          "local Zoo = CS.Zoo\nlocal Tools, Animal = Zoo.Tools, Zoo.Animal\n" + std::string(script),
          "=test");
    } catch (const LuaError& error) {
      ADD_FAILURE() << error.what() << "\n" << error.Trace();
    }
  }

  LuaEnv env_;
};

TEST_F(LuaClass, MethodsWithDefaultsAndFurtherResults) {
  Run(R"(
    local animal = Animal()
    assert(animal:Speak(2, "ha") == "haha")
    assert(animal:Speak(2) == "hoho")
    local isSome, high, low = animal:Split(1234)
    assert(isSome == true and high == 12 and low == 34)
    assert(animal:Grow(1.5) == 3)
    assert(Tools.Count("", 1, nil, 3) == 3 and Tools.Count("", "a") == 1)
    assert(Tools.Count("", {1, 2}) == 2 and Tools.Count("") == 0)
    local isGood, text = pcall(animal.Speak, animal, "two")
    assert(text == "argument 1 of Speak: expected number, got string", text)
    isGood, text = pcall(animal.Speak, {}, 2)
    assert(text:find "expected Zoo.Animal", text)
    isGood, text = pcall(animal.Fail, animal, "broken")
    assert(not isGood and text == "broken")
  )");
}

// A whole number goes to the int overload and 7.5 to the float one, while a table with names goes
// to the map. A boolean fits none, and the message tells the kinds that were given.
TEST_F(LuaClass, OverloadsAreChosenByKindAndCount) {
  Run(R"(
    local animal = Animal()
    assert(animal:Eat("7") == "text")
    assert(animal:Eat(7) == "int")
    assert(animal:Eat(7.5) == "float")
    assert(animal:Eat(CS.scenix.Vector3(1, 2, 3)) == "vector")
    assert(animal:Eat(Zoo.Hound()) == "animal")
    assert(animal:Eat({hay = 2}) == "map")
    assert(animal:Eat(1, 2) == "two")
    local isGood, text = pcall(animal.Eat, animal, true)
    assert(text == 'no Eat takes (boolean)', text)
  )");
}

// Reading an unknown member gives nil, but writing one raises, as does writing a constant. A
// struct is copied when assigned: after animal.size = size, setting size.width to 8 leaves the
// animal's width at 7.
TEST_F(LuaClass, FieldsPropertiesConstantsAndEnumerations) {
  Run(R"(
    local animal = Animal("Rex", 9)
    assert(animal.name == "Rex" and animal.Age == 9)
    animal.name, animal.Age = "Max", 10
    assert(animal.name == "Max" and animal.Age == 10)
    assert(animal.title == nil)
    animal.title = "king"
    assert(animal.title == "king")
    assert(animal.diet == Zoo.Diet.Grass and Zoo.Diet.Meat == 4 and Zoo.Diet[4] == "Meat")
    assert(Animal.living == 0 and Animal.kLegs == 4)
    Animal.living = 8
    assert(Animal.living == 8)
    Animal.living = 0
    assert(animal.nothing == nil and Animal.nothing == nil and Zoo.Nothing == nil)
    assert(not pcall(function() animal.nothing = 1 end))
    assert(not pcall(function() Animal.kLegs = 5 end))
    assert(animal.place.y == 2)
    animal.place = {x = 4, y = 5, z = 6}
    assert(animal.place == CS.scenix.Vector3(4, 5, 6))
    local size = Animal.Size()
    size.width = 7
    animal.size = size
    size.width = 8
    assert(animal.size.width == 7)
  )");
}

class Arrival {
 public:
  int GetPlatform() const { return 9; }
};

TEST_F(LuaClass, ClassesAndMembersThatComeLaterAreFound) {
  // Looks the names up before they exist: a miss must not be remembered, or the second Run would
  // still see nil.
  Run("assert(Zoo.Late == nil) assert(Animal.Train == nil)");
  Register<Arrival>("Zoo.Late.Arrival").Method<&Arrival::GetPlatform>();
  Extend<Zoo::Animal>().Constant<&Zoo::Animal::kLegs>("Train");
  Run("assert(Zoo.Late.Arrival():GetPlatform() == 9) assert(Animal.Train == 4)");
}

// After dog = nil only the animal's C++ pointer keeps the hound alive. The object that comes back
// must still be a Hound with its name, although GetFriend is declared to return an Animal.
TEST_F(LuaClass, SharedObjectsKeepTheirIdentityAndClass) {
  Run(R"(
    local animal, dog = Animal(), Zoo.Hound()
    animal.Friend = dog
    assert(animal.Friend == dog and rawequal(animal.Friend, dog))
    dog.name = "Rex"
    dog = nil
    collectgarbage() collectgarbage()
    assert(animal.Friend:Bark() == "Rex!")
    assert(animal.Friend:Speak(1) == "ho")
    animal.Friend = nil
    assert(animal.Friend == nil)
  )");
}

// The keeper goes through two stages. After Destroy, IsNull is true but members still work; after
// EndFrame, calls and field reads raise, while comparing with another reference to it still gives
// true. The script's keeper is a global because it must last from one Run to the next.
TEST_F(LuaClass, EngineObjectsTurnNull) {
  auto* keeper = Create<Zoo::Keeper>();
  Zoo::Tools::keeper = keeper;
  Run(R"(
    keeper = Tools.GetKeeper()
    assert(keeper == Tools.GetKeeper() and keeper:GetLevel() == 5 and keeper.level == 5)
    assert(not IsNull(keeper) and IsNull(nil) and not IsNull(0))
  )");
  Destroy(keeper);
  Run("assert(IsNull(keeper) and keeper:GetLevel() == 5)");
  ObjectTable::EndFrame();
  Run(R"(
    assert(IsNull(keeper) and keeper == Tools.GetKeeper())
    local isGood, text = pcall(keeper.GetLevel, keeper)
    assert(text == "call on an absent Zoo.Keeper", text)
    assert(not pcall(function() return keeper.level end))
  )");
  Zoo::Tools::keeper = nullptr;
}

// A function stored in a delegate comes back as the same function, not as a wrapper. Apply calls
// with 2 and "abc", hence 2 + 3 = 5. Level 0 in error leaves out the position, so the text must
// pass through C++ and arrive as plain "no".
TEST_F(LuaClass, FunctionsAsCallbacksAndEvents) {
  Run(R"(
    local animal = Animal()
    local function Count(number) return number * 2 end
    animal.count = Count
    assert(animal.count == Count and animal.count(4) == 8)
    animal.count = Tools.Adder(10)
    assert(animal.count(4) == 14)
    assert(Tools.Apply(function(number, text) return number + #text end) == 5)
    local isGood, text = pcall(Tools.Apply, function() error("no", 0) end)
    assert(text == "no", text)
  )");
  auto animal = std::make_shared<Zoo::Animal>();
  env_.GetGlobals().Set("animal", animal);
  env_.Run(R"(
    heard = {}
    listener = function(text) heard[#heard + 1] = text end
    animal.onCall:Add(listener)
  )");
  animal->onCall("a");
  // Remove is given the same Lua function as Add, which must lead to an equal callback for the
  // listener to be found; "b" is then not heard and one text remains.
  env_.Run("animal.onCall:Remove(listener)");
  animal->onCall("b");
  EXPECT_EQ(env_.Run("return #heard, heard[1]"), (ValueList{int64_t{1}, "a"}));
}

// The marks are 5, 6 and 7; setting the last to nil shortens the list, so the sum is 1 * 5 + 2 * 6
// = 17. Writing at 9 would leave a gap and raises. The map is walked in order of insertion, b
// before a, and the entry just visited may be removed during the walk.
TEST_F(LuaClass, SharedListsAndMapsAreChangedInPlace) {
  Run(R"(
    local animal = Animal()
    local marks, herd = animal.marks, animal.herd
    for i = 1, 3 do marks[i] = i + 4 end
    assert(#marks == 3 and animal.marks[3] == 7 and marks[4] == nil)
    marks[3] = nil
    local sum = 0
    for index, mark in pairs(marks) do sum = sum + index * mark end
    assert(sum == 17)
    assert(not pcall(function() marks[9] = 1 end))
    herd.b = Animal("B", 1)
    herd.a = Animal("A", 1)
    assert(herd.b.name == "B" and #herd == 2 and herd.c == nil)
    local names = ""
    for key, value in pairs(herd) do
      names = names .. key .. value.name
      herd[key] = nil
    end
    assert(names == "bBaA" and #herd == 0, names)
  )");
}

// 2^53 still fits a Lua number exactly, but 2^53 + 1 does not, so it has to return as a 64-bit
// integer. The raw string leaves \0 for Lua to read as a zero byte, which shows that lengths are
// kept. The table that contains itself must come back as the same table.
TEST_F(LuaClass, ValuesKeepWhatTheyAreOnTheWay) {
  Run(R"(
    assert(Tools.SameWide(-7) == -7 and type(Tools.SameWide(2^53)) == "number")
    assert(Tools.SameWide(9007199254740993LL) == 9007199254740993LL)
    assert(Tools.SameMask(0xFFFFFFFFFFFFFFFFULL) == 0xFFFFFFFFFFFFFFFFULL)
    assert(Tools.Reversed("a\0b") == "b\0a")
    assert(Tools.Twice({1, 2, 3}) == CS.scenix.Vector3(2, 4, 6))
    local sorted = Tools.Sorted {"b", "c", "a"}
    assert(#sorted == 3 and sorted[1] == "a" and type(sorted) == "table")
    assert(Tools.Places {[7] = {1, 2, 3}}[7].z == 3)
    assert(Tools.NameOfClass(Zoo.Hound) == "Zoo.Hound")

    local object = setmetatable({}, {})
    local animal = Animal()
    for _, value in ipairs {true, 3, 2.5, "text", print, object, animal, Zoo.Hound} do
      assert(Tools.Same(value) == value, tostring(value))
    end
    assert(Tools.Same(nil) == nil)
    local map = Tools.Same {a = 1, list = {4, {b = 5}}}
    assert(map.a == 1 and map.list[1] == 4 and map.list[2].b == 5 and #map.list == 2)
    local loop = {}
    loop.loop = loop
    assert(Tools.Same(loop) == loop)
  )");
}

}  // namespace
}  // namespace scenix
