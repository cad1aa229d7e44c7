// Indexers, equalities, events, extensions and interfaces.
#include <gtest/gtest.h>

#include "engine/lua/script_table.h"
#include "engine/lua/test_scripts.h"
#include "engine/object/register.h"

namespace Post {

using scenix::Ref;
using scenix::Value;
using scenix::Vector2;

struct Stamp {
  int price = 0;
  friend bool operator==(const Stamp&, const Stamp&) = default;
};

class ICarrier {
 public:
  virtual ~ICarrier() = default;
  virtual int Carry(int weight) = 0;
};

// Lets a script table act as an ICarrier. Carry is looked up by name when it is called, so a table
// without it is accepted at first and throws on use.
class TableCarrier final : public ICarrier, scenix::ScriptTable {
 public:
  using ScriptTable::ScriptTable;
  int Carry(int weight) override { return Call<int>("Carry", weight); }
};

class Office {
 public:
  // A number without a box gives an empty text, so reading through the indexer doesn't fail on it;
  // Contains guards the dereference of Find.
  std::string GetBox(int number) const { return boxes.Contains(number) ? *boxes.Find(number) : ""; }
  void SetBox(int number, const std::string& letter) { boxes.Set(number, letter); }
  std::string Name() const { return "own"; }
  // Compares pointers, so it can hold for a script table only if that table gives the same C++
  // carrier again.
  bool Employs(const std::shared_ptr<ICarrier>& other) const { return other == carrier; }
  Value GetBell() const { return bell; }
  static size_t Weigh(const std::string& letter, const std::string&) { return letter.size(); }

  scenix::OrderedMap<int, std::string> boxes;
  Stamp stamp;
  scenix::Event<int> onMail;
  std::shared_ptr<ICarrier> carrier;
  // Made once per office and stored, so GetBell hands out the same delegate again and again while
  // another office has a different one.
  Value bell = scenix::ToValue(scenix::Delegate<int()>([] { return 1; }));
};

class Branch : public Office {};
class Van : public scenix::Object {};

struct Helpers {
  static std::string Name(const std::shared_ptr<Office>&) { return "office"; }
  static std::string Name(Ref<Van> van) { return van ? "van" : "no van"; }
  static int Raised(const Stamp& stamp, int more) { return stamp.price + more; }
  static float Doubled(const Vector2& vector) { return 2 * vector.x; }
  static size_t Letters(const std::vector<std::string>& list) { return list.size(); }
  static void Unmarked(Ref<Van>) {}
};

namespace {

using scenix::Overload;
using scenix::Register;
const auto kStamp = Register<Stamp>().Field<&Stamp::price>().Equality();
const auto kCarrier = Register<ICarrier>().Method<&ICarrier::Carry>().TakesTable<TableCarrier>();
// The "" after Weigh is the default for its second parameter. RefusesNil then makes a missing
// first argument an error instead of an empty text.
const auto kOffice = Register<Office>()
                         .Indexer<&Office::GetBox, &Office::SetBox>()
                         .Field<&Office::stamp>()
                         .Field<&Office::onMail>()
                         .Field<&Office::carrier>()
                         .Field<&Office::boxes>()
                         .Method<&Office::Name>()
                         .Method<&Office::Employs>()
                         .Method<&Office::GetBell>()
                         .Method<&Office::Weigh>("")
                         .RefusesNil();
const auto kBranch = Register<Branch, Office>();
const auto kVan = Register<Van, scenix::Object>();
// Extensions covers the methods listed before it. Unmarked comes after it and stays a plain static
// function, which the tests check with van.Unmarked == nil. The 1 is the default for `more` in
// Raised.
const auto kHelpers =
    Register<Helpers>()
        .Method<Overload<std::string(const std::shared_ptr<Office>&)>(&Helpers::Name)>()
        .Method<Overload<std::string(Ref<Van>)>(&Helpers::Name)>()
        .Method<&Helpers::Raised>(1)
        .Method<&Helpers::Doubled>()
        .Method<&Helpers::Letters>()
        .Extensions()
        .Method<&Helpers::Unmarked>();

}  // namespace

}  // namespace Post

namespace scenix {
namespace {

class LuaOperators : public testing::Test {
 protected:
  // Both members are built before this body runs, so `office` can be handed over here. Scripts get
  // it as a global, along with `Post` as a short name for the namespace.
  LuaOperators() {
    env.GetGlobals().Set("office", office);
    Run("Post = CS.Post");
  }

  void Run(std::string_view script) { ExpectScript(env, script); }

  LuaEnv env;
  const std::shared_ptr<Post::Branch> office = std::make_shared<Post::Branch>();
};

TEST_F(LuaOperators, AnIndexerTakesTheKeysThatAreNoMembers) {
  // office[8] is the empty text from GetBox, while `nothing` and nil can't be an int key and read
  // as nil. Writing is stricter: a key that isn't a number raises an error, and Name is found as a
  // member, so the indexer doesn't take it.
  Run(R"(
    office[7] = "bill"
    assert(office[7] == "bill" and office[8] == "" and office:Item(7) == "bill")
    assert(office.stamp.price == 0 and office.nothing == nil and office[nil] == nil)
    Fails("expected number", function() office.nothing = "x" end)
    Fails("Post.Branch.Name can't be set", function() office.Name = "x" end)
  )");
  EXPECT_EQ(office->GetBox(7), "bill");
}

TEST_F(LuaOperators, RecordsWithAnEqualityCompareByIt) {
  // office.stamp refers to the field itself: setting its price to 2 changes the office, and the
  // separate stamp with price 0 is no longer equal. Office has no registered equality, so two new
  // ones differ.
  Run(R"(
    local stamp = Post.Stamp()
    assert(stamp == Post.Stamp() and stamp == office.stamp and stamp ~= nil and stamp ~= office)
    office.stamp.price = 2
    assert(stamp ~= office.stamp and stamp ~= CS.scenix.Rect() and Post.Office() ~= Post.Office())
  )");
}

TEST_F(LuaOperators, AssigningToAnEventReplacesItsListeners) {
  // Assigning "b" drops "a", and adding "c" keeps "b". The refused 5 leaves both in place, so
  // raising 1 gives "b1c1"; after nil nobody hears the 2.
  Run(R"(
    heard = ""
    function Listener(name) return function(count) heard = heard .. name .. count end end
    office.onMail:Add(Listener "a")
    office.onMail = Listener "b"
    office.onMail:Add(Listener "c")
    Fails("expected function", function() office.onMail = 5 end)
  )");
  office->onMail(1);
  Run("office.onMail = nil");
  office->onMail(2);
  EXPECT_EQ(env.GetGlobals().Get<std::string>("heard"), "b1c1");
}

TEST_F(LuaOperators, ExtensionsAreCalledOnTheirFirstArgument) {
  // A class's own method goes before an extension: office:Name() is "own", and the helper is
  // reached by its full name. Raised adds to a price of 0, giving 4 with the argument 4 and 1 with
  // the default. After DestroyImmediate the van still finds its extension, which then gets an
  // empty Ref.
  Run(R"(
    local van = Post.Van()
    assert(van:Name() == "van" and Post.Helpers.Name(van) == "van")
    assert(office:Name() == "own" and Post.Helpers.Name(office) == "office")
    assert(Post.Stamp():Raised(4) == 4 and office.stamp:Raised() == 1)
    assert(CS.scenix.Vector2(3, 0):Doubled() == 6)
    assert(van.Unmarked == nil and van.Raised == nil and office.boxes.Letters == nil)
    Fails("Vector3 has no member Doubled", function() return CS.scenix.Vector3().Doubled end)
    CS.scenix.Object.DestroyImmediate(van)
    assert(van:Name() == "no van")
  )");
  env.GetGlobals().Set("letters", std::make_shared<std::vector<std::string>>(2));
  Run("assert(letters:Letters() == 2)");
}

TEST_F(LuaOperators, ATableStandsForAnInterfaceAndComesBack) {
  // `pace` lies in the table itself and Carry comes through the metatable, so both must be reached
  // from C++: Carry(2) gives 3 * 2 = 6. The table must come back as the very same one, and a
  // different table must not pass for this carrier.
  Run(R"(
    local Carrier = {Carry = function(self, weight) return self.pace * weight end}
    local carrier = setmetatable({pace = 3}, {__index = Carrier})
    office.carrier = carrier
    assert(rawequal(office.carrier, carrier) and office:Employs(carrier) and not office:Employs {})
  )");
  EXPECT_EQ(office->carrier->Carry(2), 6);
  Run("office.carrier = {}");
  EXPECT_THROW(office->carrier->Carry(2), Error);
  Run("office.carrier = nil");
  EXPECT_EQ(office->carrier, nullptr);
}

TEST_F(LuaOperators, ACallbackIsTheSameFunctionEachTime) {
  Run(R"(
    assert(office:GetBell() == office:GetBell() and office:GetBell()() == 1)
    assert(office:GetBell() ~= Post.Office():GetBell())
  )");
}

// Of what is garbage at the same time, the youngest ends first.
TEST_F(LuaOperators, AFinalizerMayFindACallbackEnded) {
  // The proxy is made before the bell and is therefore the older of the two: the bell has ended by
  // the time the proxy's finalizer runs. `hasRun` proves that the finalizer ran at all.
  Run(R"(
    do
      local bell
      getmetatable(newproxy(true)).__gc = function() Fails("has ended", bell) hasRun = true end
      bell = Post.Office():GetBell()
    end
    collectgarbage()
    assert(hasRun)
  )");
}

// The finalizer keeps the function, but not what it calls.
TEST_F(LuaOperators, ACallbackIsNewAfterAFinalizerFoundItEnded) {
  // Here the proxy is the younger, so its finalizer runs before the bell ends. The bell is already
  // garbage, though, and GetBell must give a new function instead of reviving it: `new` works
  // afterwards and `old` doesn't. The second round checks that this can happen again.
  Run(R"(
    for i = 1, 2 do
      local old, new
      do
        local bell = office:GetBell()
        getmetatable(newproxy(true)).__gc = function() old, new = bell, office:GetBell() end
      end
      collectgarbage()
      assert(new() == 1 and office:GetBell() == new and old ~= new)
      Fails("has ended", old)
    end
  )");
}

TEST_F(LuaOperators, AMethodMayRefuseNil) {
  // The first call leaves out the second argument, which has a default. Fails calls Weigh with no
  // arguments, so the one that may not be nil is missing.
  Run(R"(
    assert(Post.Office.Weigh "" == 0)
    Fails("argument 1 of Weigh: got nil", Post.Office.Weigh)
  )");
}

}  // namespace
}  // namespace scenix
