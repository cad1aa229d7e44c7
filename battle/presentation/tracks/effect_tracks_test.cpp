/*
 * Checks effect tracks and their drivers on a battle stage. A test adds a track with one clip,
 * casts lists of target ids, one list for each hit, moves time on with Pass and then looks at the
 * copies of the `bolt` template that are in the scene. Other tests drive a ParticleSystemDriver
 * directly, without a skill. The pool is switched on for all of them, so an effect that was given
 * back can turn up again in a later cast.
 */
#include "battle/presentation/tracks/effect_tracks.h"

#include "battle/presentation/effects/skill_effect_config.h"
#include "battle/presentation/effects/stencil_driver.h"
#include "battle/presentation/test_stage.h"
#include "battle/presentation/tracks/card_skill_track.h"
#include "battle/presentation/tracks/particle_attack_track.h"
#include "core/config/config.h"
#include "engine/draw/material.h"
#include "engine/draw/renderer.h"
#include "engine/effects/particle_system.h"
#include "pools/game_object_pool.h"

namespace Druv::Battle {
namespace {

using scenix::Director;
using scenix::Near;
using scenix::ParticleSystem;
using scenix::Ref;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::UnorderedElementsAre;

// GoogleTest builds a new fixture for each test, so each has its own `bolt` and `burning` to
// change.
class EffectTracksTest : public TestStage {
 protected:
  void SetUp() override {
    TestStage::SetUp();
    Base::GameObjectPool::GetPrefabPool()->SetActive(Base::PoolType::ParticleSystemDriver, true);
    bolt = Template(R"({"name": "Bolt", "id": "bolt", "components": [
        {"class": "Director"}, {"class": "Animator"},
        {"class": "AnimatorHub", "fields": {"animators": ["#bolt"]}},
        {"class": "SkillEffectConfig", "fields": {"destEffects": [{"m_Effect": "#hit"}]}}],
      "children": [{"name": "Hit", "id": "hit"}, {"name": "Aura"}]})");
    burning = scenix::Create<scenix::Timeline>();
    // Longer than the clips below, so an effect that stops early does so because of its clip and
    // not because its own timeline ran out.
    burning->fixedDuration = 5;
    bolt->GetComponent<Director>()->SetTimeline(burning);
  }
  // Both switches are static and outlive the test. Left on, they would put later tests into a
  // preview or let cracks show where none are expected.
  void TearDown() override {
    Director::isPreviewing = false;
    Base::Config::EnableCrazingBehaviour = false;
  }

  static std::vector<Object> Parents() {
    std::vector<Object> parents;
    for (const Object& effect : Instances("Bolt")) parents.push_back(effect->GetParent());
    return parents;
  }
  // By the copy's number.
  static std::vector<Ref<SkillEffectConfig>> Copies() {
    auto copies = scenix::SceneObject::FindComponents<SkillEffectConfig>();
    std::ranges::sort(copies, {}, [](const auto& copy) { return copy->thisIndex; });
    return copies;
  }
  // Has no Director, so a driver finds only bare particles to run.
  static Object Sparks() {
    return Template(
        R"({"name": "Sparks", "components": [{"class": "ParticleSystem"}, {"class": "MeshRenderer"}]})");
  }

  Object bolt;
  Ref<scenix::Timeline> burning;
};

TEST_F(EffectTracksTest, EachTargetGetsACopyThatRunsWithItsClipAndGoesBackWithThePlay) {
  Add<ParticleAttackTrack, ParticleAttackClip>(0.25, 0.25)->prefab = bolt;
  skill->fixedDuration = 1;
  // No effect comes for 99, so three ids give two copies.
  Cast({{6, 99, 8}});
  const std::vector<Object> effects = Instances("Bolt");
  ASSERT_EQ(effects.size(), 2u);
  const auto director = effects[0]->GetComponent<Director>();
  // The copies are there from the cast on but stand still, as the clip starts only at 0.25.
  EXPECT_FALSE(director->IsPlaying());
  EXPECT_EQ(effects[0]->GetComponent<scenix::Animator>()->speed, 0);
  Pass(0.25);
  EXPECT_TRUE(director->IsPlaying());
  EXPECT_EQ(effects[0]->GetComponent<scenix::Animator>()->speed, 1);
  // The second copy belongs to 8, since 99 took no number.
  EXPECT_TRUE(
      Near(Copies()[1]->GetTransform()->Find("Hit")->GetPosition(), CardOf(8)->GetShoujiPoint()));
  // Now at 0.5, where the clip ends. The skill lasts until 1, so the copies stop but are not yet
  // given back.
  Pass(0.25);
  EXPECT_FALSE(director->IsPlaying());
  Pass(0.5);
  EXPECT_THAT(Instances("Bolt"), IsEmpty());
  Cast({{6, 7}});
  // The same two objects serve the next cast, in whatever order the pool gives them out.
  EXPECT_THAT(Instances("Bolt"), testing::UnorderedElementsAreArray(effects));
}

TEST_F(EffectTracksTest, ACopyThatLostPartsIsNeverUsedAgain) {
  const auto aura = std::make_shared<BodyEffectNode>();
  aura->m_Effect = bolt->GetTransform()->Find("Aura")->GetSceneObject();
  bolt->GetComponent<SkillEffectConfig>()->bodyEffects = {aura};
  Add<ParticleAttackTrack, ParticleAttackClip>(0, 1)->prefab = bolt;
  Cast({{6, 7}});
  const auto copies = Copies();
  // Ends the play early. The references taken before it show which copies outlive it: the first
  // does, the second does not.
  caster->director->Stop();
  EXPECT_TRUE(copies[0]);
  EXPECT_FALSE(copies[1]);
  EXPECT_THAT(TakeErrors(), IsEmpty());
}

TEST_F(EffectTracksTest, EveryNthFlightIsTurnedOver) {
  const auto attack = Add<ParticleAttackTrack, ParticleAttackClip>(0, 1);
  attack->prefab = bolt;
  attack->IsFlyEffectNeedReverse = true;
  // The digits follow the copies' numbers: 2 turns the second of three, 0 turns none and -1 turns
  // each of them.
  for (const auto& [multiple, expected] : {std::pair(2, "010"), {0, "000"}, {-1, "111"}}) {
    attack->needReverseMultiple = multiple;
    Cast({{6, 7, 8}});
    std::string turned;
    for (const auto& copy : Copies()) turned += copy->flyEffectNeedReverse ? '1' : '0';
    EXPECT_EQ(turned, expected);
  }
  // The multiple is still -1 from the last round, which would turn this flight, so only the switch
  // can hold it back.
  attack->IsFlyEffectNeedReverse = false;
  Cast({{6}});
  EXPECT_FALSE(Copies().at(0)->flyEffectNeedReverse);
}

TEST_F(EffectTracksTest, AHopOfAChainBeginsAtTheTargetBefore) {
  const auto attack = Add<ParticleAttackTrack, ParticleAttackClip>(0, 1);
  attack->prefab = bolt;
  attack->skillType = SkillHitType::LightChainSkill;
  // Hits count from 0: hop 2 begins at 7, the target of hit 1. Hop 0 has no hit before it and 3 is
  // past the last one, so both begin at the caster.
  for (const auto& [hop, from] : {std::pair(2, 7u), {3, kCaster}, {0, kCaster}}) {
    attack->hitIndexRound = hop;
    Cast({{6}, {7}, {8}});
    EXPECT_EQ(Copies().at(0)->SourceNode, NodeOf(from)) << hop;
  }
}

TEST_F(EffectTracksTest, ASpawnFollowsTheTargetsOfEachAction) {
  const auto spawn = Add<ParticleSpawnTrack, ParticleSpawnClip>(0, 1);
  spawn->prefab = bolt;
  spawn->offset = {0, 3, 0};
  // Set before the cast, so that the copy's child can be seen to take over the layer of the object
  // it hangs under.
  caster->roleGO->SetLayer(9);
  Cast({{6}});
  ASSERT_THAT(Parents(), ElementsAre(caster->roleGO));
  EXPECT_EQ(Instances("Bolt")[0]->GetTransform()->GetLocalPosition(), spawn->offset);
  EXPECT_EQ(Instances("Bolt")[0]->GetTransform()->Find("Hit")->GetSceneObject()->GetLayer(), 9);

  spawn.track->bindingStamp = TrackBindingStamp::Binding_Dest;
  Cast({{6, 99, 8}});
  EXPECT_THAT(Parents(), UnorderedElementsAre(RoleOf(6)->roleGO, RoleOf(8)->roleGO));
  // The new target takes the place of 6 and 8 and is not added to them.
  Cast({{7}});
  EXPECT_THAT(Parents(), ElementsAre(RoleOf(7)->roleGO));
}

TEST_F(EffectTracksTest, AHitThatAnActionLacksShowsNothingOnTheTargetsOfTheActionBefore) {
  const auto spawn = Add<ParticleSpawnTrack, ParticleSpawnClip>(0, 1);
  const auto flash = Add<FlashTrack, FlashClip>(0, 1);
  spawn->prefab = flash->prefab = bolt;
  // Segment 1 is the second hit, which a cast with a single list does not have.
  spawn.track->segment = flash.track->segment = 1;
  spawn.track->bindingStamp = TrackBindingStamp::Binding_Dest;
  for (const RoleIds& second : {RoleIds{8}, RoleIds{6, 8}}) {
    Cast({{7}, second});
    // Spawn and flash each put one effect on a target: 2 for {8}, 4 for {6, 8}.
    EXPECT_EQ(Instances("Bolt").size(), 2 * second.size());
    Cast({{7}});
    EXPECT_THAT(Instances("Bolt"), IsEmpty());
  }
}

TEST_F(EffectTracksTest, AFlashKeepsItsNodesWhenTheSkillIsBoundAgain) {
  const auto flash = Add<FlashTrack, FlashClip>(0.25, 1);
  flash->prefab = bolt;
  Cast({{6, 8}});
  flash.track->bindingStamp = TrackBindingStamp::Binding_SrcArea;
  // Cast before the first play reaches its clip at 0.25. That play still flashes 6 and 8, because
  // its behaviour holds its own copy of the nodes, while this one adds the node of 0.
  Cast({{7}}, 0);
  Pass(0.5);
  EXPECT_THAT(Parents(),
              UnorderedElementsAre(NodeOf(6)->GetSceneObject(), NodeOf(8)->GetSceneObject(),
                                   NodeOf(0)->GetSceneObject()));
}

TEST_F(EffectTracksTest, CracksNeedTheirSwitchAndOutlastTheirClip) {
  Add<CrazingTrack, CrazingClip>(0, 0.25)->prefab = bolt;
  // Keeps the play going at 0.5, when the clip has been over since 0.25.
  skill->fixedDuration = 1;
  Cast({{7}});
  EXPECT_THAT(Instances("Bolt"), IsEmpty());
  Base::Config::EnableCrazingBehaviour = true;
  Cast({{7}});
  Pass(0.5);
  EXPECT_TRUE(Instances("Bolt").at(0)->GetComponent<Director>()->IsPlaying());
}

TEST_F(EffectTracksTest, AnEffectsOwnTimelineAsksItsHolderToWait) {
  // The clip sits in the effect's own timeline, so Play fills the track, which raises the flag,
  // and Clear stops the graph, which lowers it.
  burning->AddClip<CardSkillClip>(burning->AddTrack<CardSkillTrack>(), 0, 1);
  ParticleSystemDriver driver(bolt);
  driver.Play();
  EXPECT_TRUE(driver.config_new->GetWaitShowEffect());
  driver.Clear();
  EXPECT_FALSE(driver.config_new->GetWaitShowEffect());
}

TEST_F(EffectTracksTest, ADriverReportsWhatItsEffectLacksAndLetsGoOfItForGood) {
  bolt->GetComponent<Director>()->SetTimeline(nullptr);
  ParticleSystemDriver(bolt).Destroy();
  EXPECT_THAT(TakeErrors(), ElementsAre("Error: Timeline is missing！Effect name :Bolt(Clone)"));

  const Object sparks = Sparks();
  ParticleSystemDriver former(sparks);
  const auto particles = former.particleSystem;
  former.PrepareParticleSystem(3);
  former.PrepareParticleSystem(2);
  // The longer duration stays: preparing with 2 after 3 does not shorten it.
  EXPECT_EQ(particles->duration, 3);
  former.Destroy();
  const ParticleSystemDriver next(sparks);
  ASSERT_EQ(next.particleSystem, particles);
  // The particles belong to `next` by now, so a call on the destroyed driver must not start them.
  former.Play();
  EXPECT_FALSE(particles->IsPlaying());
}

TEST_F(EffectTracksTest, OnlyAPreviewStepsBareParticlesByHand) {
  ParticleSystemDriver driver(Sparks());
  driver.Simulate(0.5f, 2);
  EXPECT_EQ(driver.particleSystem->GetTime(), 0);
  Director::isPreviewing = true;
  // The step from 1.5 to 1.503 is too small to be taken, while 0.05 is. Going back to 0.3 works
  // too. The tolerance of 1e-4 is fine enough to tell 1.503 from 1.5.
  for (const auto& [time, reached] :
       {std::pair(1.5f, 1.5f), {1.503f, 1.5f}, {1.55f, 1.55f}, {1.7f, 1.7f}, {0.3f, 0.3f}}) {
    driver.Simulate(time, 2);
    EXPECT_NEAR(driver.particleSystem->GetTime(), reached, 1e-4);
  }
}

TEST_F(EffectTracksTest, StencilChangesStayOffSharedMaterialsAndAreTakenBack) {
  auto* shared = scenix::Create<scenix::Material>();
  for (const char* name : {"_Stencil", "_StencilComp", "_StencilOp"}) shared->SetInt(name, 5);
  const Object sparks = Sparks();
  // The first material has none of the stencil properties, the second has all three at 5.
  sparks->GetComponent<scenix::Renderer>()->sharedMaterials = {scenix::Create<scenix::Material>(),
                                                               shared};
  ParticleSystemStencilDriver driver(sparks);
  driver.InitStencilData();
  driver.SetStencil(0, 3, 2);
  const auto own = driver.instance->GetComponent<scenix::Renderer>()->GetMaterials();
  // A property that a material lacks is not added to it.
  EXPECT_FALSE(own[0]->Has("_StencilComp"));
  EXPECT_EQ(own[1]->GetInt("_Stencil"), 5);  // 0 is what it believes to have written
  EXPECT_EQ(own[1]->GetInt("_StencilComp"), 3);
  EXPECT_EQ(shared->GetInt("_StencilComp"), 5);
  driver.Destroy();
  // Destroy puts back the 5 that SetStencil had replaced by 3.
  EXPECT_EQ(own[1]->GetInt("_StencilComp"), 5);
}

}  // namespace
}  // namespace Druv::Battle
