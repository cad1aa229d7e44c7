/*
 * Checks where the parts of an effect end up, by building a small effect from text and putting it
 * through Initialize, Tweak, frames and Reset on a battle stage. Make builds a fresh effect, and
 * Part looks a part up by name in the latest one. Flights are mostly checked by where points of
 * the part's own space land in the world, which tests position, turn and scale at once.
 */
#include "battle/presentation/effects/particle_config.h"
#include "battle/presentation/effects/particle_utility.h"
#include "battle/presentation/effects/skill_effect_config.h"
#include "battle/presentation/test_stage.h"
#include "engine/base/text.h"

namespace Druv::Battle {
namespace {

using scenix::Near;
using scenix::Ref;
using scenix::Vector3;
using testing::ElementsAre;
using testing::HasSubstr;

class PlacementTest : public TestStage {
 protected:
  // An effect with the parts "#a", "#b" and "#c"; the last has a place and scale of its own.
  template <class Config>
  Ref<Config> Make(const std::string& fields) {
    // Each Make replaces the object that Part searches, so a config made earlier can no longer be
    // checked through Part.
    effect_ = scenix::SceneObject::Instantiate(Template(
        R"({"name": "Fx", "children": [{"name": "a", "id": "a"}, {"name": "b", "id": "b"},
          {"name": "c", "id": "c", "position": [0, 0, 2], "scale": [2, 2, 2]}],
        "components": [{"class": ")" +
        scenix::ClassOf<Config>().GetFullName() + R"(", "fields": {)" + fields + "}}]}"));
    return effect_->GetComponent<Config>();
  }
  Ref<scenix::Transform> Part(std::string_view name) const {
    return effect_->GetTransform()->Find(name);
  }

  Object effect_;
};

TEST_F(PlacementTest, ACopyKeepsOnlyItsOwnParts) {
  const std::string sources =
      R"("sourceEffects": [{"m_Effect": "#a"}, {"m_Effect": "#b"}, {"m_Effect": "#c"}])";
  // Copy 2 loses the part at the team's place and the flight that isn't cloned. The empty flight
  // entry has no object and must be passed over.
  const std::string mixed =
      R"("destEffects": [{"m_Effect": "#a", "CreatePoint": "Team"}, {"m_Effect": "#b"}],
      "flyEffects": [{"m_Effect": "#c", "NeedClone": false}, {}])";
  for (const auto& [fields, index, left] :
       {std::tuple(sources, 1, "b"), {mixed, 0, "abc"}, {mixed, 2, "b"}}) {
    const auto config = Make<SkillEffectConfig>(fields);
    config->Initialize(index, caster->node);
    std::string parts;
    for (const char* name : {"a", "b", "c"}) parts += Part(name) ? name : "";
    EXPECT_EQ(parts, left);
    EXPECT_EQ(config->needDestroy, parts != "abc");
  }
  // None of the three entries belongs to copy 4, so Initialize destroys them all. Tweak must then
  // report the index, fall back to entry 0 and get by without its object.
  const auto config = Make<SkillEffectConfig>(sources);
  config->Initialize(4, nullptr);
  config->Tweak(caster->node, NodeOf(7));
  EXPECT_THAT(TakeErrors(),
              ElementsAre("Error: Source is not compare to the hitIndex，Length=3，hit=4"));
}

TEST_F(PlacementTest, AFlightReachesFromTheCastPointToTheMainTarget) {
  // "b" goes to the row, which is put at node 6, and comes last in the list. The flight must still
  // aim at "a", the main target.
  NodeOf(8)->row = NodeOf(6)->GetTransform();
  const Vector3 start = CardOf(kCaster)->GetShifaPoint(), end = CardOf(8)->GetShoujiPoint();
  for (const bool flips : {false, true}) {
    const auto config =
        Make<SkillEffectConfig>(R"("flyEffects": [{"m_Effect": "#c"}], "destEffects": [
        {"m_Effect": "#a", "isMainTarget": true}, {"m_Effect": "#b", "CreatePoint": "Row"}])");
    config->flyEffects[0]->flipFlying = flips;
    config->Tweak(caster->node, NodeOf(8));
    EXPECT_TRUE(Near(Part("b")->GetPosition(), PlaceOf(6)));
    // Its authored ends, at z = 0 and 5, are at -1 and 1.5 of its own space.
    EXPECT_TRUE(Near(Part("c")->TransformPoint({0, 0, -1}), flips ? end : start));
    EXPECT_TRUE(Near(Part("c")->TransformPoint({0, 0, 1.5f}), flips ? start : end));
    config->Reset();
    EXPECT_TRUE(Near(Part("c")->GetPosition(), {0, 0, 2}));
    // A target part without flipBySide stays where Tweak put it; only the flight went back to its
    // authored place.
    EXPECT_TRUE(Near(Part("a")->GetPosition(), end));
  }
}

TEST_F(PlacementTest, AFlightGrowsAlongTheAxesOfItsMode) {
  const std::pair<const char*, Vector3> cases[] = {
      {"Default", {2, 2, 2}}, {"XYZ", {4, 4, 4}}, {"XZ", {4, 2, 4}}, {"XY", {4, 4, 2}},
      {"X", {4, 2, 2}},       {"Y", {2, 4, 2}},   {"Z", {2, 2, 4}},  {"None", {1, 1, 1}}};
  // The authored ends are 5 apart, and overrideY takes the 3 out of the way, which leaves 10. A
  // stretched axis therefore doubles, from the part's own 2 to 4.
  for (const auto& [mode, scale] : cases) {
    const auto config = Make<SkillEffectConfig>(scenix::Replace(
        R"("flyEffects": [{"m_Effect": "#c", "overrideY": true, "stretch": "Stretch_?"}])", "?",
        mode));
    config->UpdateFlyingEffect({0, 0, 0}, {10, 3, 0}, config->flyEffects[0]);
    EXPECT_TRUE(Near(Part("c")->GetLocalScale(), scale)) << mode;
  }
  // Here both authored ends are at zero, so there is no length to stretch by: an error is logged
  // and the scale stays at 2.
  const auto config =
      Make<SkillEffectConfig>(R"("flyEffects": [{"m_Effect": "#c", "destPoint": [0, 0, 0]}])");
  config->UpdateFlyingEffect({0, 0, 0}, {10, 0, 0}, config->flyEffects[0]);
  EXPECT_TRUE(Near(Part("c")->GetLocalScale(), {2, 2, 2}));
  EXPECT_THAT(TakeErrors(), ElementsAre(HasSubstr("StretchFlyingEffect:Fx(Clone),请检查")));
}

TEST_F(PlacementTest, APartIsFlippedByTheSideInEachUseAlike) {
  const auto config = Make<SkillEffectConfig>(
      R"("sourceEffects": [{"m_Effect": "#a", "flipBySide": true, "offset": [0, 0, 1]}])");
  // The target now has a smaller z than the caster, which is the case that flips. The offset's z
  // of 1 turns into -1 and is multiplied by the model's scale.
  NodeOf(7)->GetTransform()->SetPosition({0, 0, -5});
  const float size = CardOf(kCaster)->GetTransform()->GetLocalScale().x;
  // The second use must give the same result as the first, not a further half turn.
  for (int use = 0; use < 2; ++use) {
    config->Reset();
    config->Tweak(caster->node, NodeOf(7));
    EXPECT_TRUE(Near(Part("a")->GetPosition(), PlaceOf(kCaster) - Vector3(0, 0, size)));
    EXPECT_TRUE(Near(Part("a")->GetForward(), {0, 0, -1}));
  }
}

TEST_F(PlacementTest, PartsFollowBonesUntilTheReset) {
  const auto config = Make<SkillEffectConfig>(R"(
      "bodyEffects": [{"m_Effect": "#a", "BoneName": "Body"}, {"m_Effect": "#b", "BoneName": "Tail"}],
      "flyEffects": [{"m_Effect": "#c", "StartBone": "Body"}])");
  config->Tweak(caster->node, NodeOf(7));
  // The bone moves after Tweak, so only the update in the next frame can bring the parts to it.
  const auto bone = CardOf(kCaster)->GetBonePointByName("Body");
  bone->SetPosition({3, 3, 3});
  Pass(kFrame);
  EXPECT_TRUE(Near(Part("a")->GetPosition(), {3, 3, 3}));
  // The model has no bone "Tail", so the part falls back to the model's own place.
  EXPECT_TRUE(Near(Part("b")->GetPosition(), PlaceOf(kCaster)));
  EXPECT_TRUE(Near(Part("c")->TransformPoint({0, 0, -1}), {3, 3, 3}));
  config->Reset();
  // This frame shows that the bone no longer pulls the part after Reset.
  Pass(kFrame);
  EXPECT_TRUE(Near(Part("a")->GetPosition(), {0, 0, 0}));
}

TEST_F(PlacementTest, TheOlderFormStretchesAlongYAndHidesPartsOfFurtherCopies) {
  const auto config =
      Make<ParticleConfig>(R"("bodyEffect": "#a", "centerFlipedEffect": "#b", "flyingEffect": "#c",
      "sourcePoint": [0, 0, 2], "destPoint": [0, 2, 2], "overrideSourcePoint": true, "forceDestGround": true)");
  NodeOf(7)->GetTransform()->SetPosition({3, 2.5f, 0});  // 5 from the caster
  config->Tweak(NodeOf(7), caster->node);
  Pass(kFrame);
  EXPECT_TRUE(Near(Part("a")->GetPosition(), PlaceOf(7)));
  EXPECT_TRUE(Near(Part("b")->GetUp(), {0, -1, 0}));
  // The ends are authored 2 apart and the way is 5 long, so y grows from 2 to 2 * 5 / 2 = 5 while
  // x and z stay.
  EXPECT_TRUE(Near(Part("c")->GetLocalScale(), {2, 5, 2}));
  // For a part at (0, 0, 2) with scale 2, the authored end (0, 2, 2) is (0, 1, 0) in its own
  // space.
  EXPECT_TRUE(Near(Part("c")->TransformPoint({0, 1, 0}), PlaceOf(kCaster)));

  config->Initialize(false, nullptr);
  EXPECT_FALSE(Part("a")->GetSceneObject()->IsActiveSelf());
  EXPECT_TRUE(Part("c")->GetSceneObject()->IsActiveSelf());
  config->Reset();
  EXPECT_TRUE(Part("a")->GetSceneObject()->IsActiveSelf());
  EXPECT_TRUE(Near(Part("b")->GetUp(), {0, 1, 0}));
  EXPECT_TRUE(Near(Part("c")->GetPosition(), {0, 0, 2}));
}

TEST(ParticleUtilityTest, TheFacingIsHalfTheAngleFromTheDepthAxis) {
  // For 45 degrees y is 45 * 3.14159 / 360, about 0.393. Starting at (1, 1, 1) shows that only the
  // difference of the points counts.
  for (const auto& [way, degrees] :
       {std::pair(Vector3(1, 0, 1), 45), {{1, 0, -1}, -45}, {{1, 2, 0}, 0}}) {
    const scenix::Quaternion turn = ParticleUtility::GetRotation(Vector3(1), Vector3(1) + way);
    EXPECT_TRUE(
        Near(scenix::Vector4(turn.x, turn.y, turn.z, turn.w), {0, degrees * 3.14159 / 360, 0, 1}));
  }
}

}  // namespace
}  // namespace Druv::Battle
