/*
 * Reads small texts into two sample classes, a component and a data asset, and checks what arrives
 * in their fields. Templates go through the fixture's Read, which supplies one known asset. Where
 * callbacks or the remapping of references matter, the template is copied with Instantiate and
 * both trees are compared. Damaged texts have to throw an Error and leave the count of living
 * objects as it was.
 */
#include "engine/scene/stored.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/base/log_recorder.h"
#include "engine/frame/frame_loop.h"
#include "engine/object/register.h"

namespace StoredSample {

using scenix::Ref;

enum class Mood { Calm, Angry };

struct Item {
  int next = 0;
  Ref<scenix::SceneObject> target;
};

class Panel : public scenix::Component {
 public:
  // Keeps the title as it stands when the callback runs. Empty shows that the callback hasn't run;
  // the stored title shows that the fields were set before it.
  void OnLoaded() override { loadedWith = title; }

  std::string title;
  std::string loadedWith;
  float speed = 1;
  Mood mood = Mood::Calm;
  scenix::Vector3 place{0};
  std::vector<bool> flags;
  scenix::Bytes key;
  Ref<scenix::Transform> transform;
  Ref<Panel> other;
  std::vector<Ref<scenix::Object>> objects;
  std::vector<Item> items;
  int notStored = 0;
  scenix::SharedRef<Item> own;

  int GetLevel() const { return level_; }
  // The cap makes the setter visible: a stored 12 comes back as 9 only if it went through here and
  // not straight into level_.
  void SetLevel(int level) { level_ = std::min(level, 9); }

 private:
  int level_ = 0;
};

class Table : public scenix::Object {
 public:
  // Counts at the moment of the call, so the total would stay 0 if the callback came before the
  // fields.
  void OnLoaded() override { total = static_cast<int>(names.Size()); }
  scenix::OrderedMap<std::string, std::string> names;
  int total = 0;
};

const bool kMood = scenix::RegisterEnum<Mood, Mood::Calm, Mood::Angry>();
// A record with a reference inside, so that references are also looked for below the top level of
// a field.
const auto kItem = scenix::Register<Item>().Field<&Item::next>().Field<&Item::target>();
// Stored, NotStored and Alias belong to the entry just before them. A text may set own and level
// because they are marked Stored, and is refused when it names notStored.
const auto kPanel = scenix::Register<Panel, scenix::Component>()
                        .Field<&Panel::title>()
                        .Alias("m_Title")
                        .Field<&Panel::speed>()
                        .Field<&Panel::mood>()
                        .Field<&Panel::place>()
                        .Field<&Panel::flags>()
                        .Field<&Panel::key>()
                        .Field<&Panel::transform>()
                        .Field<&Panel::other>()
                        .Field<&Panel::objects>()
                        .Field<&Panel::items>()
                        .Field<&Panel::notStored>()
                        .NotStored()
                        .Field<&Panel::own>()
                        .Stored()
                        .Property<&Panel::GetLevel, &Panel::SetLevel>("level")
                        .Stored();
const auto kTable = scenix::Register<Table, scenix::Object>().Field<&Table::names>();

}  // namespace StoredSample

namespace scenix {
namespace {

using StoredSample::Panel;
using StoredSample::Table;
using testing::ElementsAre;
using testing::HasSubstr;

class StoredTest : public testing::Test {
 protected:
  void SetUp() override { asset_ = Create<Table>(); }
  void TearDown() override { FrameLoop::Reset(); }

  // The resolver knows a single name and answers any other with an absent reference, which is the
  // case of a missing asset. The source "art/panel" is what errors and log entries have to name.
  Ref<SceneObject> Read(std::string_view text) {
    return ReadTemplate(text, "art/panel", [this](std::string_view name) {
      return name == "art/table" ? asset_ : Ref<Object>();
    });
  }

  Ref<Object> asset_;
};

// "#second" and "#label" are used before the objects with these ids appear, so references can be
// settled only once the whole tree has been read. The class is written once without and once with
// its namespace, and the title under its former name.
constexpr const char* kPanelText = R"({
  "name": "Panel", "id": "panel", "active": false, "layer": 5, "tag": "Grid",
  "position": [1, 2, 3], "rotation": [0, 90, 0], "scale": [2, 2, 2],
  "components": [
    {"class": "Panel", "enabled": false, "fields": {
      "m_Title": "old name", "speed": 2, "mood": "Angry", "place": [0, 0.5, 1],
      "flags": [true, false], "key": [0, 255], "transform": "#label", "other": "#second",
      "objects": ["#second", "#label", "art/table", null],
      "items": [{"next": 1}, {"next": 2, "target": "#label"}]}},
    {"class": "StoredSample.Panel", "id": "second"}],
  "children": [{"name": "Label", "id": "label"}]})";

TEST_F(StoredTest, PropertiesAndSharedObjectsAreStoredWhereTheClassSaysSo) {
  const auto original = ReadTemplate(R"({"name": "Bar", "id": "bar", "components": [
      {"class": "Panel", "fields": {"level": 12, "own": {"next": 3, "target": "#bar"}}}]})",
                                     "bar", {});
  const auto copy = SceneObject::Instantiate(original);
  const auto panel = copy->GetComponent<Panel>();
  // The text says 12; SetLevel makes it min(12, 9) = 9.
  EXPECT_EQ(panel->GetLevel(), 9);
  EXPECT_EQ(panel->own->next, 3);
  // The copy has a shared Item of its own: its target is the copied root, while the template's
  // Item, checked next, still points to the template.
  EXPECT_EQ(panel->own->target, copy);
  EXPECT_EQ(original->GetComponent<Panel>()->own->target, original);
}

TEST_F(StoredTest, ATemplateHoldsFieldsAndReferences) {
  const auto root = Read(kPanelText);
  EXPECT_EQ(root->GetName(), "Panel");
  EXPECT_FALSE(root->IsActiveSelf());
  EXPECT_EQ(root->GetLayer(), 5);
  EXPECT_EQ(root->GetTag(), "Grid");
  EXPECT_EQ(root->GetTransform()->GetLocalPosition(), Vector3(1, 2, 3));
  // Degrees become a quaternion and are turned back again, so the angle is only nearly 90.
  EXPECT_NEAR(root->GetTransform()->GetLocalEulerAngles().y, 90, 1e-4);
  const auto label = root->GetTransform()->GetChild(0);
  const auto panels = root->GetComponents(ClassOf<Panel>());
  const Panel& panel = *root->GetComponent<Panel>();
  EXPECT_FALSE(panel.IsEnabled());
  EXPECT_EQ(panel.title, "old name");
  EXPECT_EQ(panel.speed, 2);
  EXPECT_EQ(panel.mood, StoredSample::Mood::Angry);
  EXPECT_EQ(panel.place, Vector3(0, 0.5, 1));
  EXPECT_THAT(panel.flags, ElementsAre(true, false));
  EXPECT_THAT(panel.key, ElementsAre(0, 255));
  EXPECT_EQ(panel.transform, label);
  EXPECT_EQ(panel.other, panels[1]);
  // The same "#label" that gave a Transform above gives the scene object here, as the list takes
  // any Object. The null keeps its place as the fourth item.
  EXPECT_THAT(panel.objects, ElementsAre(panels[1], label->GetSceneObject(), asset_, nullptr));
  ASSERT_EQ(panel.items.size(), 2u);
  EXPECT_EQ(panel.items[1].target, label->GetSceneObject());
  // Nothing has called OnLoaded on the template's panel, although its title is set.
  EXPECT_EQ(panel.loadedWith, "");

  const auto copy = SceneObject::Instantiate(root);
  const Panel& copied = *copy->GetComponent<Panel>();
  // Instantiate copied the fields first and then ran OnLoaded.
  EXPECT_EQ(copied.loadedWith, "old name");
  EXPECT_EQ(copied.items[1].next, 2);
  EXPECT_EQ(copied.items[1].target, copy->GetTransform()->GetChild(0)->GetSceneObject());
  // The asset lies outside the copied tree, so both panels share it.
  EXPECT_EQ(copied.objects[2], asset_);
  // Making the copy must not redirect the template's own references.
  EXPECT_EQ(panel.items[1].target, label->GetSceneObject());
}

TEST_F(StoredTest, ADataAssetIsToldWhenItsFieldsAreSet) {
  const Ref<Object> asset =
      ReadDataAsset(R"({"class": "StoredSample.Table", "fields": {"names": {"b": "1", "a": "2"}}})",
                    "bconfig", {});
  const auto* table = dynamic_cast<const Table*>(asset.Get());
  ASSERT_NE(table, nullptr);
  EXPECT_EQ(table->total, 2);
  // "b" stays ahead of "a": the map keeps the order of the text and doesn't sort its keys.
  EXPECT_EQ(table->names.begin()->first, "b");
}

TEST_F(StoredTest, AMissingAssetIsLoggedAndLeavesItsFieldAbsent) {
  LogRecorder log;
  const auto root = Read(
      R"({"name": "a", "components": [{"class": "Panel", "fields": {"objects": ["art/none"]}}]})");
  // The missing asset leaves an empty item behind, so the list still has one entry and later items
  // would keep their index.
  EXPECT_THAT(root->GetComponent<Panel>()->objects, ElementsAre(nullptr));
  EXPECT_THAT(log.Take(), ElementsAre(AllOf(HasSubstr("art/panel"), HasSubstr("art/none"))));
}

TEST_F(StoredTest, ADamagedTextNamesItsFaultAndLeavesNothing) {
  // Each text is paired with a part of the message it must cause. Some parts include the path to
  // the faulty object, as "a/b" for the child b of a, so that a fault deep in a tree can be found.
  const struct {
    const char* text;
    const char* fault;
  } cases[] = {
      {"", "not JSON"},
      {R"({"name": "a")", "not JSON"},
      {"[]", "expected map"},
      {R"({"name": 7})", "expected text"},
      {R"({"name": "a", "childern": []})", "childern"},
      {R"({"name": "a", "layer": 32})", "no layer 32"},
      {R"({"name": "a", "position": [1, 2]})", "a: expected list of numbers"},
      {R"({"name": "a", "children": [{"name": "b", "components": [{"class": "Pannel"}]}]})",
       "a/b: no class \"Pannel\""},
      {R"({"name": "a", "components": [{"class": "Transform"}]})", "Transform"},
      {R"({"name": "a", "components": [{"class": "Table"}]})", "Table"},
      {R"({"name": "a", "components": [{"class": "Panel", "fields": {"sped": 1}}]})", "sped"},
      {R"({"name": "a", "components": [{"class": "Panel", "fields": {"notStored": 1}}]})",
       "notStored"},
      {R"({"name": "a", "components": [{"class": "Panel", "fields": {"speed": "fast"}}]})",
       "a: StoredSample.Panel: speed: expected number"},
      {R"({"name": "a", "components": [{"class": "Panel", "fields": {"mood": "Merry"}}]})",
       "Merry"},
      {R"({"name": "a", "components": [{"class": "Panel", "fields": {"other": "#b"}}]})", "#b"},
      {R"({"name": "a", "components": [{"class": "Panel", "fields": {"other": "art/table"}}]})",
       "expected StoredSample.Panel, got StoredSample.Table"},
      {R"({"name": "a", "id": "x", "components": [{"class": "Panel", "fields": {"other": "#x"}}],
          "children": [{"name": "b", "id": "x"}]})",
       "\"x\""},
      {R"({"name": "a", "components": [{"class": "Panel", "fields": {"other": "#b"}}],
          "children": [{"name": "b", "id": "b"}]})",
       "#b has no StoredSample.Panel"},
  };
  // Taken after SetUp, so the fixture's asset is already counted and only what a failed read
  // leaves behind could change the number.
  const size_t living = ObjectTable::LivingCount();
  for (const auto& [text, fault] : cases) {
    try {
      Read(text);
      // Reached only if Read didn't throw. It records the text and lets the remaining cases run.
      ADD_FAILURE() << text;
    } catch (const Error& error) {
      EXPECT_THAT(error.what(), AllOf(testing::StartsWith("art/panel: "), HasSubstr(fault)));
    }
    // Checked after the catch block, when unwinding has already let go of the half-built tree.
    EXPECT_EQ(ObjectTable::LivingCount(), living) << text;
  }
  // Panel is a component and can't be read as a data asset.
  EXPECT_THROW(ReadDataAsset(R"({"class": "Panel"})", "x", {}), Error);
  // The roots have to be a list; an empty map isn't taken for an empty list.
  EXPECT_THROW(ReadScene(R"({"objects": {}})", "x", {}), Error);
}

}  // namespace
}  // namespace scenix
