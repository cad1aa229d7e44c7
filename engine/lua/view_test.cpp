// Lists, maps and records as scripts hold them.
#include <atomic>
#include <deque>
#include <map>
#include <mutex>
#include <set>
#include <thread>

#include <gtest/gtest.h>

#include "engine/lua/test_scripts.h"
#include "engine/object/json.h"
#include "engine/object/register.h"

namespace Depot {

using scenix::Class;
using scenix::Object;
using scenix::OrderedMap;
using scenix::Ref;

// Registers a tree of plain records, containers and shared containers, then runs scripts that hold
// views into it while scripts or C++ change what lies beneath. The fixture gives each test a new
// environment and one store that both sides reach. Most checks are asserts in Lua; where the C++
// side matters, the store's members are compared after the script. Globals that one script sets
// are still there for the next one in the same test, which lets C++ change the data between taking
// a view and using it.
struct Label {
  std::string text;
  std::vector<int> digits;
  int GetLength() const { return static_cast<int>(text.size()); }
  void Wipe() { text.clear(); }
};

struct Crate {
  int weight = 0;
  Label label;
  OrderedMap<std::string, Label> notes;
};

struct Mark {
  scenix::Vector2 place;
  int size = 0;
};

// Between them these fields cover the shapes a view can have: nested lists, ordered and hashed
// maps, a set, an optional, a record, a constant and shared containers. They sit in a base class,
// so errors name them after it, as in "Depot.Fields.maybe", though scripts reach them through a
// Store.
struct Fields {
  std::vector<int> numbers;
  // A deque, because std::vector<bool> packs its items into bits, and a bit has no address that a
  // pointer could hold.
  std::deque<bool> flags;
  std::vector<Crate> crates;
  std::vector<std::vector<std::string>> rows;
  OrderedMap<std::string, int> counts;
  std::map<int, Crate> slots;
  OrderedMap<Ref<Object>, int> byObject;
  std::unordered_map<const Class*, std::string> byClass;
  std::set<std::string> tags;
  Crate crate;
  Mark mark;
  OrderedMap<std::string, scenix::Vector2> places;
  std::optional<std::vector<int>> maybe;
  // Never changes, so tests can count on one crate whose label is "old", three characters long.
  const std::vector<Crate> fixed = {{.weight = 3, .label = {"old", {}}, .notes = {}}};
  // The shared containers start out empty rather than null, so scripts can add to them without
  // assigning them first.
  std::shared_ptr<std::vector<int>> sharedNumbers = std::make_shared<std::vector<int>>();
  std::shared_ptr<std::vector<Crate>> sharedCrates = std::make_shared<std::vector<Crate>>();
  std::shared_ptr<OrderedMap<std::string, int>> sharedCounts =
      std::make_shared<OrderedMap<std::string, int>>();
};

class Store : public Fields {
 public:
  // Returned by constant reference, this reaches scripts as a view that refuses writes; the copy
  // from the next method reaches them as a plain table.
  const std::vector<int>& GetNumbers() const { return numbers; }
  std::vector<int> CopyNumbers() const { return numbers; }
  std::vector<int>& LocateBusy() { return busy; }

  static double Sum(const std::vector<double>& numbers) {
    double sum = 0;
    for (const double number : numbers) sum += number;
    return sum;
  }
  // The three overloads differ only in their parameter, so the result tells which type a view was
  // matched to.
  static std::string Kind(const std::vector<int>&) { return "list"; }
  static std::string Kind(const OrderedMap<std::string, int>&) { return "map"; }
  static std::string Kind(const Crate&) { return "crate"; }
  // Hands its argument straight back, which shows whether a view comes out of a call as the very
  // same Lua value.
  static scenix::Value Same(const scenix::Value& any) { return any; }
  static std::string Json(const scenix::Value& any) { return scenix::WriteJson(any); }
  static int WeightOf(const scenix::Value& any) { return scenix::FromValue<Crate>(any).weight; }
  // Takes a pointer that can be written through, so the 9 has to end up in the viewed field itself
  // and not in a copy.
  static void Fill(const std::shared_ptr<std::vector<int>>& list) { list->push_back(9); }
  static void Load(const std::shared_ptr<Crate>& crate) { ++crate->weight; }
  // Erases the item that the caller may have passed as the argument, so the container changes
  // while the call still holds a pointer into it. There must be at least one crate.
  void DropFirst(const std::shared_ptr<Crate>&) { crates.erase(crates.begin()); }

  // Static, so it outlives a single test; whoever fills it has to empty it again.
  static inline std::vector<int> common;
  std::vector<int> busy;
  std::mutex lock;
};

// An engine object, which can be destroyed while scripts still hold views into it, unlike the
// plain records above.
class Shelf : public Object {
 public:
  std::vector<Crate> crates;
};

// Is a map and has a list of its own besides, so its entries and its field must be kept apart.
class Ledger : public OrderedMap<std::string, int> {
 public:
  std::vector<int> pages;
};

namespace {

using scenix::Overload;
using scenix::Register;
const auto kLabel = Register<Label>()
                        .Field<&Label::text>()
                        .Field<&Label::digits>()
                        .Method<&Label::GetLength>()
                        .Method<&Label::Wipe>();
const auto kCrate =
    Register<Crate>().Field<&Crate::weight>().Field<&Crate::label>().Field<&Crate::notes>();
const auto kMark = Register<Mark>().Field<&Mark::place>().Field<&Mark::size>();
const auto kFields = Register<Fields>()
                         .Field<&Fields::numbers>()
                         .Field<&Fields::flags>()
                         .Field<&Fields::crates>()
                         .Field<&Fields::rows>()
                         .Field<&Fields::counts>()
                         .Field<&Fields::slots>()
                         .Field<&Fields::byObject>()
                         .Field<&Fields::byClass>()
                         .Field<&Fields::tags>()
                         .Field<&Fields::crate>()
                         .Field<&Fields::mark>()
                         .Field<&Fields::places>()
                         .Field<&Fields::maybe>()
                         .Field<&Fields::fixed>()
                         .Field<&Fields::sharedNumbers>()
                         .Field<&Fields::sharedCrates>()
                         .Field<&Fields::sharedCounts>();
// `Overload` picks one of the three functions called Kind, whose bare name would be ambiguous as a
// template argument. `Locked` follows directly on "busy", the field that the worker thread shares.
const auto kStore =
    Register<Store, Fields>()
        .Field<&Store::common>()
        .FieldAt<&Store::LocateBusy>("busy")
        .Locked<&Store::lock>()
        .Property<&Store::GetNumbers>("Referred")
        .Property<&Store::CopyNumbers>("Copied")
        .Method<&Store::Sum>()
        .Method<Overload<std::string(const std::vector<int>&)>(&Store::Kind)>()
        .Method<Overload<std::string(const OrderedMap<std::string, int>&)>(&Store::Kind)>()
        .Method<Overload<std::string(const Crate&)>(&Store::Kind)>()
        .Method<&Store::Same>()
        .Method<&Store::Json>()
        .Method<&Store::WeightOf>()
        .Method<&Store::Fill>()
        .Method<&Store::Load>()
        .Method<&Store::DropFirst>();
const auto kShelf = Register<Shelf, Object>().Field<&Shelf::crates>();
const auto kLedger =
    Register<Ledger>().Container<OrderedMap<std::string, int>>().Field<&Ledger::pages>();

}  // namespace

}  // namespace Depot

namespace scenix {
namespace {

class Views : public testing::Test {
 protected:
  // Weights gives the crates' weights in order as one string, such as "1 2 3 4", so that a single
  // comparison checks both the values and their places.
  Views() {
    env.GetGlobals().Set("store", store);
    Run(R"(
      Store, Crate = CS.Depot.Store, CS.Depot.Crate
      function Weights(crates)
        local weights = {}
        for i, crate in ipairs(crates) do weights[i] = crate.weight end
        return table.concat(weights, " ")
      end
    )");
  }

  void Run(std::string_view script) { ExpectScript(env, script); }

  LuaEnv env;
  // Shared with the script's global, so what a script writes can be read here directly and the
  // other way round.
  const std::shared_ptr<Depot::Store> store = std::make_shared<Depot::Store>();
};

// The longest path, store.crates[2].notes.a.digits[2], passes through a list item, a map entry and
// a field before it reaches the list. Writing to the place just after the last item appends, which
// is how numbers[1] = 5 works on an empty list.
TEST_F(Views, WritesArriveAtAnyDepth) {
  Run(R"(
    store.numbers[1] = 5
    store.crate.label.text = "up"
    store.crates = {{weight = 1}, {weight = 2, notes = {a = {digits = {1}}}}}
    store.crates[2].notes.a.digits[2] = 7
    store.rows:Add {}
    table.insert(store.rows[1], "x")
    store.slots[4] = Crate()
    store.slots[4].weight = 8
    store.sharedCrates = {{}}
    store.sharedCrates[1].label.text = "shared"
    store.flags:Add(false) store.flags:Insert(1, true)
    Store.common[1] = 6
    assert(rawequal(store.crates[2].label, store.crates[2].label))
    Fails("Depot.Crate.wieght can't be set", function() store.crate = {wieght = 1} end)
    Fails("expected number", function() store.numbers[1] = "five" end)
  )");
  // Also shows that the two refused assignments left their targets alone: numbers is still {5},
  // and the label below is still "up".
  EXPECT_EQ(store->numbers, std::vector{5});
  EXPECT_EQ(store->crate.label.text, "up");
  EXPECT_EQ(store->crates.at(1).notes["a"].digits, (std::vector{1, 7}));
  EXPECT_EQ(store->rows.at(0).at(0), "x");
  EXPECT_EQ(store->slots.at(4).weight, 8);
  EXPECT_EQ(store->sharedCrates->at(0).label.text, "shared");
  EXPECT_EQ(store->flags, (std::deque{true, false}));
  // Empties the static list while comparing it, so that other tests don't find the 6.
  EXPECT_EQ(std::exchange(Depot::Store::common, {}), std::vector{6});
}

TEST_F(Views, AViewFindsItsFieldAnew) {
  Run(R"(
    store.crates = {{weight = 1}}
    numbers, first = store.numbers, store.crates[1]
    assert(store.maybe == nil)
    store.maybe = {1}
    maybe = store.maybe
  )");
  // Replacing the list and growing the other to 1000 crates can move their items in memory. An
  // address kept by a view would be stale now, so the views must look up their field and index
  // again.
  store->numbers = {4, 5};
  store->crates.resize(1000);
  Run(R"(
    assert(#numbers == 2 and numbers[2] == 5)
    first.weight = 2
    store.maybe = nil
    Fails("use of Depot.Fields.maybe that is gone", function() return #maybe end)
  )");
  EXPECT_EQ(store->crates[0].weight, 2);
  // C++ takes the item away without telling the views, so the view of the first crate has to
  // notice on its next use that the list has become too short.
  store->crates.clear();
  Run(R"(Fails("use of an item of Depot.Fields.crates that is gone", function() first.weight = 3 end))");
}

TEST_F(Views, AViewKeepsAPlainOwnerAndOutlivesAnEngineObject) {
  // Nothing but the view `digits` refers to the Store it came from, so the view itself must keep
  // that store through the collections. The shelf's views are taken here because they must exist
  // before it is destroyed.
  Run(R"(
    digits = Store().crate.label.digits
    shelf = CS.Depot.Shelf()
    shelf.crates = {{}}
    crates, label = shelf.crates, shelf.crates[1].label
    collectgarbage() collectgarbage()
  )");
  env.Tick();
  DestroyImmediate(*env.GetGlobals().Get<Ref<Object>>("shelf"));
  ObjectTable::EndFrame();
  // The list and the label inside one of its items are both tried, by reading, writing, walking
  // and assigning: each use has to end in an error and not touch the memory of the shelf.
  Run(R"(
    digits:Add(1)
    assert(digits[1] == 1)
    for _, use in ipairs {
      function() return #crates end, function() return label.text end,
      function() label.text = "x" end, function() table.insert(crates, {}) end,
      function() return next(crates) end, function() store.crates = crates end,
    } do Fails("call on an absent Depot.Shelf", use) end
  )");
}

// The weights run 3 1 2, then 4 3 1 2 after the insertion and 1 2 3 4 after the sort, with `three`
// now at place 3. Removing the first leaves 2 3 4 and ends `one`. Assigning `two` to its own place
// keeps its view, so setting its weight gives 5 3 4, and the swap makes it 4 3 5. Adding `one`
// back uses its last value, hence 4 3 5 1.
TEST_F(Views, TheViewOfAnItemStaysWithIt) {
  // A swap reads both views before it writes, and the first write replaces an item that the second
  // still needs; it works because a view of a replaced item keeps its last value. In `slots` the
  // key 2 is filled again after its removal, yet `second` stays gone: a view belongs to the item
  // and not to whatever has its key later.
  Run(R"(
    for _, name in ipairs {"crates", "sharedCrates"} do
      store[name] = {{weight = 3}, {weight = 1}, {weight = 2}}
      local crates = store[name]
      local three, one, two = crates[1], crates[2], crates[3]
      local label = three.label
      table.insert(crates, 1, {weight = 4})
      table.sort(crates, function(a, b) return a.weight < b.weight end)
      assert(Weights(crates) == "1 2 3 4" and rawequal(crates[3], three))
      label.text = "three"
      assert(table.remove(crates, 1).weight == 1 and two.weight == 2 and crates[2].label.text == "three")
      Fails("that is gone", function() one.weight = 5 end)

      crates[1] = two
      two.weight = 5
      crates[1], crates[3] = crates[3], crates[1]
      crates:Add(one)
      assert(Weights(crates) == "4 3 5 1", Weights(crates))
      crates:Clear()
      crates[1] = three
      assert(Weights(crates) == "3")
      Fails("that is gone", function() return label.text end)
    end

    local slots = store.slots
    slots[1], slots[2] = {weight = 1}, {weight = 2}
    slots[1], slots[2] = slots[2], slots[1]
    local second = slots[2]
    assert(slots[1].weight == 2 and second.weight == 1)
    slots[2] = nil
    slots[2] = {}
    Fails("that is gone", function() return second.weight end)
  )");
}

TEST_F(Views, AssigningAFieldReplacesItsItems) {
  // Assigning a field to itself keeps the views of its items, while assigning a new list ends
  // them, along with `digits` deeper inside. The ended `first` can still be copied, with its
  // weight of 3. In the record, `label` is a field and shows the new text, but `note` is a map
  // entry and ends, even though the new map has the key a as well.
  Run(R"(
    store.crates = {{weight = 1, label = {digits = {1}}}, {weight = 2}}
    local first, digits = store.crates[1], store.crates[1].label.digits
    store.crates = store.crates
    first.weight = 3
    store.crates = {store.crates[2], first}
    Fails("that is gone", function() first.weight = 9 end)
    Fails("that is gone", function() digits[1] = 9 end)
    assert(Weights(store.crates) == "2 3")
    store.crates:Add(first)
    assert(store.crates[3].weight == 3)

    store.crate = {notes = {a = {text = "old"}}}
    local label, note = store.crate.label, store.crate.notes.a
    store.crate = {label = {text = "new"}, notes = {a = {text = "new"}}}
    Fails("that is gone", function() note.text = "lost" end)
    assert(label.text == "new" and store.crate.notes.a.text == "new")
  )");
}

// What is read of a table may be a script's function, which changes that table.
TEST_F(Views, ATableIsReadAsItWasAtFirst) {
  // Reading place.x calls Change, which removes every key of the outer table and adds 100 others,
  // enough to make Lua rebuild it during the read. The size of 7 must still arrive, and `places`
  // must get its one entry and none of x1 to x100.
  Run(R"(
    local function Changing(fields)
      local function Change()
        for key in pairs(fields) do fields[key] = nil end
        for i = 1, 100 do fields["x" .. i] = i end
        return 1
      end
      fields.place = setmetatable({}, {__index = Change})
      return fields
    end
    store.mark = Changing {size = 7}
    assert(store.mark.size == 7 and store.mark.place.x == 1)
    store.places = Changing {}
    assert(store.places.place.x == 1 and store.places.Count == 1)
  )");
}

TEST_F(Views, WhatIsReadOnlyRefusesWrites) {
  // Being read-only passes down from the list to its items, their maps and their labels. GetLength
  // is const and so allowed, while Wipe is not, and Load wants a crate that it can change. Sorting
  // is refused even though a single item would never have to move. Assigning `fixed` makes a copy,
  // which can be wiped while the original keeps "old".
  Run(R"(
    local fixed = store.fixed
    assert(fixed[1].label:GetLength() == 3)
    for _, write in ipairs {
      function() fixed[1] = {} end, function() fixed:Clear() end, function() table.remove(fixed) end,
      function() table.insert(fixed, {}) end, function() table.sort(fixed) end,
      function() fixed[1].weight = 1 end, function() fixed[1].notes.a = {} end,
      function() fixed[1].label:Wipe() end, function() Store.Load(fixed[1]) end,
      function() store.Referred[1] = 1 end,
    } do Fails("is read-only", write) end
    store.crates = fixed
    store.crates[1].label:Wipe()
    assert(store.crates[1].label.text == "" and fixed[1].label.text == "old")
    assert(type(store.Copied) == "table")
  )");
}

TEST_F(Views, ListsAreAlikeWhetherViewedOrShared) {
  // The additions give 3, 3 5, 4 3 5, 4 3 5 1 and 4 3 5 1 3. Each walk sums place times number: 4
  // + 6 + 15 + 4 + 15 = 44. Remove takes out only the first 3, so sorting gives 1 3 4 5. Only the
  // place right after the end can be appended to, so with one item left, place 3 is an error. The
  // comparison function that adds an item must make the sort fail.
  Run(R"(
    for _, list in ipairs {store.numbers, store.sharedNumbers} do
      local function Is(text) assert(table.concat(list, " ") == text, table.concat(list, " ")) end
      assert(next(list) == nil and table.remove(list) == nil and select("#", unpack(list)) == 0)
      list:Add(3) table.insert(list, 5) table.insert(list, 1, 4) list:Insert(4, 1) list[5] = 3
      Is "4 3 5 1 3"
      assert(#list == 5 and list.Count == 5 and list[0] == nil and list[6] == nil and list.x == nil)
      assert(list:Contains(5) and not list:Contains(9) and not list:Contains {})
      assert(list:IndexOf(3) == 2 and list:IndexOf(9) == -1)
      assert(table.concat({unpack(list, 2, 3)}) == "35" and table.concat(list, "", 4) == "13")
      for _, walk in ipairs {pairs, ipairs, function(t) return next, t end} do
        local sum = 0
        for place, number in walk(list) do sum = sum + place * number end
        assert(sum == 44)
      end
      assert(list:Remove(3) and not list:Remove(9))
      table.sort(list) Is "1 3 4 5"
      assert(table.remove(list) == 5 and table.remove(list, 1) == 1 and table.remove(list, 7) == nil)
      list:RemoveAt(1) Is "4"
      Fails("no item 3 in a list of 1", function() list[3] = 1 end)
      Fails("no item 0 in a list of 1", list.RemoveAt, list, 0)
      Fails("no item x in a list of 1", function() list.x = 1 end)
      Fails("no item 3", table.insert, list, 3, 1)
      list:Add(1)
      Fails("changed while it was sorted", table.sort, list, function() list:Add(1) end)
      list[#list] = nil
      list:Clear() Is ""
    end
  )");
}

TEST_F(Views, MapsAreAlikeWhetherViewedOrShared) {
  // An entry comes before a member of the same name, so map.Count gives 7 once it is set, and
  // Clear can be called again only after its entry is removed. Each walk removes the entry it
  // stands on and still has to reach the rest in the order they were added: b, a, Count, Clear.
  // Putting them back in that order lets the second walk expect the same.
  Run(R"(
    for _, map in ipairs {store.counts, store.sharedCounts, CS.Depot.Ledger()} do
      map.b = 1 map:Add("a", 2) map.c = 3
      assert(#map == 3 and map.Count == 3 and map.a == 2 and map.x == nil and map[{}] == nil)
      assert(map:ContainsKey "a" and not map:ContainsKey "x" and map.Contains == nil)
      local isThere, count = map:TryGetValue "c"
      assert(isThere and count == 3 and not map:TryGetValue "x")
      Fails("the key a is there already", map.Add, map, "a", 5)
      Fails("expected list, got map", table.insert, map, 1)
      Fails("invalid key", next, map, "x")
      assert(next(map, (next(map))) == "a")  -- a walk that is given up
      assert(map:Remove "c" and not map:Remove "c")
      map.Count = 7 map.Clear = 8
      assert(map.Count == 7 and map.Clear == 8 and #map == 4)
      for _, walk in ipairs {pairs, function(t) return next, t end} do
        local keys, entries = "", {}
        for key, count in walk(map) do
          keys = keys .. key .. " "
          entries[#entries + 1], map[key] = {key, count}, nil
          assert((next(map) == nil) == (key == "Clear"))
        end
        assert(keys == "b a Count Clear " and #map == 0, keys)
        for _, entry in ipairs(entries) do map[entry[1]] = entry[2] end
      end
      map.Clear = nil
      map:Clear()
      assert(next(map) == nil)
    end
    local ledger = CS.Depot.Ledger()
    ledger.pages:Add(1)
    assert(#ledger.pages == 1 and #ledger == 0 and Store.Kind(ledger) == "map")
  )");
}

TEST_F(Views, KeysMayBeObjectsAndClasses) {
  // byClass is a hashed map without a fixed order, so the loop checks that each class has its own
  // name and not which comes first. A table for a set may give its members as items or as keys
  // with the value true, as "a" and b do here.
  Run(R"(
    shelf = CS.Depot.Shelf()
    store.byObject[shelf] = 1
    store.byClass = {[Crate] = "crate"}
    store.byClass:Add(CS.scenix.Vector3, "vector")
    assert(next(store.byObject) == shelf and store.byObject[shelf] == 1 and store.byObject.x == nil)
    assert(store.byClass[Crate] == "crate" and store.byClass[Store] == nil)
    local other = Store()
    other.byClass = store.byClass
    for class, name in pairs(other.byClass) do assert((class == Crate) == (name == "crate")) end
    assert(other.byClass[CS.scenix.Vector3] == "vector")

    store.tags = {"a", b = true}
    assert(store.tags:Add "c" and not store.tags:Add "a" and store.tags:Remove "b")
    assert(store.tags.a == true and store.tags:Contains "c" and not store.tags:Contains "b")
  )");
  EXPECT_EQ(store->byClass.at(&ClassOf<Depot::Crate>()), "crate");
  EXPECT_EQ(store->tags, (std::set<std::string>{"a", "c"}));
  // The key's object ends while the map still has the entry, and the script must be able to remove
  // it by that same key.
  DestroyImmediate(store->byObject.begin()->first);
  Run("assert(store.byObject:Remove(shelf) and #store.byObject == 0)");
}

// Sum wants doubles, so the list of ints has to be converted, while Fill and Load get the fields
// themselves: numbers becomes 1 2 9 and the crate's weight goes from 0 to 1. sharedNumbers was
// assigned before that as a copy and so still has two items.
TEST_F(Views, AViewIsTakenWhereItsValueIs) {
  // DropFirst gets a view of the crate that it erases. The weights were 1 2 1, the last a copy of
  // store.crate, so 2 1 remain.
  Run(R"(
    store.numbers, store.counts = {1, 2}, {a = 1}
    assert(Store.Sum(store.numbers) == 3)
    assert(Store.Kind(store.numbers) .. Store.Kind(store.counts) .. Store.Kind(store.crate) == "listmapcrate")
    assert(rawequal(Store.Same(store.crate), store.crate) and Store.WeightOf(store.crate) == 0)
    assert(Store.Json {store.numbers, store.counts} == '[[1,2],{"a":1}]')
    store.sharedNumbers = store.numbers
    Store.Fill(store.numbers)
    Store.Load(store.crate)
    assert(table.concat(store.numbers) == "129" and #store.sharedNumbers == 2 and store.crate.weight == 1)

    store.crates = {{weight = 1}, {weight = 2}, store.crate}
    assert(store.crates:IndexOf(store.crates[2]) == 2 and store.crates:Contains(store.crate))
    store:DropFirst(store.crates[1])
    assert(Weights(store.crates) == "2 1")
    Fails("expected table, got Depot.Crate", Store.Sum, store.crate)
  )");
}

TEST_F(Views, AnArgumentMayTakeItsContainerAway) {
  // Turning `sly` into a color reads its components, and that calls a function that empties
  // curve.keys in the middle of the assignment. In the first case the item that was to be written
  // is gone. In the second the list has become empty, and the write must fail and not turn into an
  // append at place 1.
  Run(R"(
    local curve = CS.scenix.ColorGradient()
    curve.keys = {{}}
    local sly = setmetatable({}, {__index = function() curve.keys = {} return 1 end})
    Fails("that is gone", function() curve.keys[1].color = sly end)
    curve.keys = {{}}
    Fails("no item 1 in a list of 0", function() curve.keys[1] = {color = sly} end)
  )");
}

// The compiler records these calls as if only tables could come.
TEST_F(Views, TheStandardLibraryTakesThemInCompiledCodeToo) {
  // Without the compiler running, the loops would show nothing, hence the first assert. Each of
  // the 300 rounds adds its number twice and removes it once, which leaves 1 to 300 with the sum
  // 300 * 301 / 2 = 45150. Views and plain tables take turns, so code compiled for one kind then
  // meets the other.
  Run(R"(
    assert(jit.status())
    local function Push(list, item) return table.insert(list, item) end
    local function First(list) return next(list) end
    local function Work(list)
      for i = 1, 300 do
        table.insert(list, i) Push(list, i)
        assert(table.remove(list) == i and select(2, First(list)) == 1 and unpack(list) == 1)
        assert(table.concat(list, "", i) == tostring(i))
      end
      local sum = 0
      for _, number in next, list do sum = sum + number end
      assert(#list == 300 and sum == 45150)
    end
    for _, list in ipairs {store.numbers, {}, store.sharedNumbers, {}, Store().numbers} do Work(list) end
    Fails("table expected, got userdata", table.insert, store, 1)
    Fails("table expected, got userdata", next, store)
  )");
}

TEST_F(Views, AScriptsHookGetsWhatItAsksForAndChangesNothing) {
  // The call hook reads one label while another label is being read, so a nested lookup must not
  // disturb the outer one: `text` has to be "right", and `seen` shows that the hook did run. The
  // second hook counts instructions, and a loop made of calls to next must still let it come due.
  Run(R"(
    store.crate.label.text, store.numbers = "right", {1, 2}
    local label, own = store.crate.label, Crate()
    own.label.text = "wrong"
    local hooked = own.label
    local seen
    debug.sethook(function() seen = hooked.text end, "c")
    local text = label.text
    debug.sethook()
    assert(text == "right" and seen == "wrong", text)

    local isDue = false
    debug.sethook(function() isDue = true end, "", 1000)
    for i = 1, 10000 do next(store.numbers) end
    debug.sethook()
    assert(isDue)
  )");
}

TEST_F(Views, AFieldThatWorkersShareIsUsedUnderItsLock) {
  std::atomic<bool> isDone = false;
  std::thread worker([&] {
    while (!isDone) {
      // The list is empty between these two assignments, so whoever reads it without the lock
      // could miss all its items.
      std::unique_lock lock(store->lock);
      const std::vector<int> kept = std::exchange(store->busy, {});
      store->busy = kept;
      lock.unlock();
      std::this_thread::yield();
    }
  });
  // Every 50th round reads and writes the same field in one statement. Both sides then need the
  // same std::mutex, which a thread must not lock twice.
  Run(R"(
    for i = 1, 200 do
      store.busy:Add(i)
      if i % 50 == 0 then store.busy = store.busy end
      assert(store.busy[i] == i)
    end
  )");
  // The worker has to be joined before the size is read below, because that read takes no lock.
  isDone = true;
  worker.join();
  EXPECT_EQ(store->busy.size(), 200u);
}

}  // namespace
}  // namespace scenix
