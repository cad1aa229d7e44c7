// A battle opens as the first one in a fresh client does, wherever the one before was cut short.
#include <algorithm>
#include <iterator>

#include <gmock/gmock.h>

#include "battle/playback/test_battle.h"

namespace Druv::Battle {
namespace {

using namespace scenix;
using testing::Each;
using testing::HasSubstr;
using testing::IsEmpty;

// The opening brings the camera in from afar, and a blow shakes it.
constexpr const char* kCameraMoves = R"({"class": "AnimationClip", "fields": {"channels": [
    {"path": "Camera", "property": "localPosition", "curves": [{}, {"keys": [
      {"time": 0, "value": 5}, {"time": 1, "value": 0}]}]}]}})";
// The asset path "stage/camera" is the bundle path without its folder "bundles" and its ending.
// The one-second clip is the whole opening, so a cut at 0.5 s falls in its middle.
constexpr const char* kOpening = R"({"class": "Timeline", "fields": {"tracks": [
  {"class": "AnimationTrack", "fields": {"clips": [{"start": 0, "duration": 1, "asset": {
    "class": "AnimationClipAsset", "fields": {"clip": "stage/camera"}}}]}}]}})";
// The Quake state plays the same camera clip as the opening, and goes back to Idle when that has
// run once. The parameter has to carry the name that the shake in kSlam gives as its trigger.
constexpr const char* kStageMoves = R"({"class": "AnimatorController", "fields": {
  "parameters": [{"name": "Quake"}],
  "transitions": [{"to": "Quake", "conditions": [{"parameter": "Quake"}]}],
  "states": [{"name": "Idle"}, {"name": "Quake", "clip": "stage/camera",
                                "transitions": [{"to": "Idle", "exitTime": 1}]}]}})";
// The shake runs from 0.25 to 0.75 s and the hit comes at 0.5 s. With the one-second opening
// before it, the first shake lasts from 1.25 to 1.75 s of the battle, and the cuts at 1.5 and
// 1.625 s fall inside it.
constexpr const char* kSlam = R"({"class": "Timeline", "fields": {"fixedDuration": 2, "tracks": [
  {"class": "CameraShakeTrack", "fields": {"clips": [{"start": 0.25, "duration": 0.5, "asset": {
    "class": "CameraShakeClip", "fields": {"template": {"trigger": "Quake"}}}}]}},
  {"class": "ShrinkTrack", "fields": {"clips": [{"start": 0, "duration": 1, "asset": {
    "class": "ShrinkClip"}}]}},
  {"class": "EventTrack", "fields": {"clips": [
    {"start": 0.5, "duration": 0.1, "asset": {"class": "EventClip", "fields": {"template": {"eventName": "OnHit"}}}},
    {"start": 1.5, "duration": 0.1, "asset": {"class": "EventClip", "fields": {"template": {"eventName": "OnNext"}}}}]}}]}})";

// Each role is set up with 100. The first slam takes 30 from role 7, and the last takes the other
// 70, so it is marked as a kill; role 2 loses all 100 at once. Keep these sums and flags in step
// when changing the damage. The fixed random seed lets one run be compared with the next.
constexpr const char* kModule = R"lua(
local function Slam(caster, target, damage, kills)
  player:BeginSkill(caster, {target}, "slam", 0)
  local reaction = player:AppendAction(target, kills and "die" or "hurt", 0)
  if kills then reaction:SetSkillProperty("die", 1) end
  player:AppendHud(target, -damage, 0, 0, 0, caster, damage)
  player:AppendHud(caster, 0, 100, 0, 0, caster, 0)
  player:AppendFloatText(target, "damage", "-" .. damage, 0, 0, 10, 0, nil)
  player:AppendBuffFx(target, "spark.prefab", 0)
  player:AppendAddSustainedBuffFx(caster, 5, 1, "spark.prefab", 0, 0)
  player:AppendAddBuff(caster, 5, "fire", 0)
  player:AppendTalkingBubble(caster, "Take that", -1, 0)
  player:EndSkill()
end

function Describe()
  player:BattleBegin("layouts/stage.prefab")
  player:InitializeRandom(11)
  for id, position in pairs{[1] = 0, [2] = 4, [7] = 6} do
    player:RegisterActor(id, position, "hero.prefab")
    player:SetActorHudData(id, 100, 0, 100, 100, 20, "ziran", false, 1, false)
  end
  player:RegisterSummoned(20, 1, "hero.prefab")
  player:SetupPrelude("zoom")
  Slam(1, 7, 30, false)
  player:InsertHightLight(7, true)
  Slam(7, 2, 100, true)
  player:InsertHightLight(7, false)
  Slam(1, 7, 70, true)
end
)lua";

// Turns the whole stage into sorted lines of text, so that two battles can be compared without
// knowing which fields matter. A new field of a component is covered without a change here.
class NextBattle : public TestBattle {
 protected:
  NextBattle()
      : TestBattle(
            {Layout("layouts/stage.prefab", {.animatorFields = R"("controller": "stage/moves")"}),
             {"bundles/stage/moves.data.json", kStageMoves},
             {"bundles/stage/camera.data.json", kCameraMoves},
             {"bundles/zoom.data.json", kOpening},
             {"bundles/slam.data.json", kSlam}}) {}

  // This only defines the functions. The battle itself is described anew by each call of
  // Describe() in the test.
  void SetUp() override {
    TestBattle::SetUp();
    RunScript(kModule);
  }

  // All that can be seen of the stage, and every field behind it.
  Texts Look() const {
    Texts lines;
    const auto stage = player->hub->GetSceneObject();
    for (const auto& place : stage->GetComponentsInChildren<Transform>()) {
      const SceneObject& object = *place->GetSceneObject();
      const std::string path = PathOf(place);
      // The bare path shows an object that is missing or left over, even apart from its fields.
      lines.push_back(path);
      for (const auto& component : object.GetComponents(ClassOf<Component>())) {
        // Goes up through the base classes, so that inherited fields are listed too, under the
        // name of the class they come from.
        for (const Class* type = component->GetClass(); type != nullptr; type = type->GetBase()) {
          for (const FieldInfo& field : type->GetFields()) {
            if (field.isStatic) continue;
            lines.push_back(Format("{0} {1}.{2} {3}", path, type->GetShortName(), field.name,
                                   Show(field.Get(static_cast<Object*>(component.Get())))));
          }
        }
      }
    }
    // Differences needs sorted input. Sorting also makes the order in which the objects were found
    // irrelevant.
    std::ranges::sort(lines);
    return lines;
  }
  // Gives the lines that only one side has, without telling which side. Repeated lines are
  // counted: one that is seen three times but expected twice comes out once.
  static Texts Differences(const Texts& seen, const Texts& expected) {
    Texts differences;
    std::ranges::set_symmetric_difference(seen, expected, std::back_inserter(differences));
    return differences;
  }

 private:
  static std::string PathOf(const Ref<Transform>& place) {
    const auto parent = place->GetParent();
    return (parent ? PathOf(parent) + "/" : "") + place->GetName();
  }
  // Writes values so that equal states give equal text. Engine objects appear by name and shared
  // ones by class, since a new battle may hold other instances. Numbers keep three decimals, so
  // 0.5001 and 0.5 both read 0.500.
  static std::string Show(const Value& value) {
    if (value.IsAbsent()) return "none";
    if (const auto* list = value.AsList()) {
      std::string text = "[";
      for (const Value& item : *list) text += Show(item) + " ";
      return text + "]";
    }
    if (const auto* object = value.As<Ref<Object>>()) return (*object)->GetName();
    if (const auto* shared = value.As<SharedObject>()) return shared->type->GetFullName();
    if (value.GetKind() == Value::Kind::Float || value.GetKind() == Value::Kind::Double)
      return Format("{0:F3}", value.ToDouble());
    return ToText(value);
  }
};

// The first load and play give the yardstick, and must come before any cut, while there is nothing
// to be left over. Six cuts, each with and without Stop() before the clearing, then make twelve
// rounds.
TEST_F(NextBattle, OpensAsInAFreshClientWhereverTheLastWasCut) {
  const auto load = [&] {
    RunScript("Describe()");
    Load();
    return Look();
  };
  const auto playFor = [&](double seconds) {
    player->Play();
    Pass(seconds);
    return Look();
  };
  const Texts fresh = load();
  const Texts opened = playFor(1.75);
  player->ClearBattle();

  // In the opening, a shake, a half-way bar, the dark before a skill, a death, and at the end.
  for (const double cut : {0.5, 1.5, 1.625, 2.75, 3.5, 9.0}) {
    for (const bool isSkipped : {true, false}) {
      SCOPED_TRACE(Format("cut after {0} s", cut));
      load();
      playFor(cut);
      if (isSkipped) player->Stop();
      player->ClearBattle();
      // Checks the stage right after loading, and once more after playing, since something left
      // over may only show once the steps run.
      EXPECT_THAT(Differences(load(), fresh), IsEmpty());
      EXPECT_THAT(Differences(playFor(1.75), opened), IsEmpty());
      player->ClearBattle();
    }
  }
  // Highlights miss their roles, which are cleared first.
  EXPECT_THAT(TakeErrors(), Each(HasSubstr("找不到对象")));
}

}  // namespace
}  // namespace Druv::Battle
