/*
 * Runs small battles frame by frame and checks what becomes of the models in them: how roles load,
 * how cards are placed, changed and restored, and how nodes carry them. Each test starts from the
 * fixture's loaded battle with roles 1 and 7, and most work on role 1's card, its body renderer
 * and the two materials of that body. Loads and moves need frames to finish, so a test checks the
 * pending state first, then passes time or runs the game until a condition holds, and checks the
 * result after that.
 */
#include <gmock/gmock.h>

#include "battle/playback/actors/acting_config.h"
#include "battle/playback/actors/card_config.h"
#include "battle/playback/actors/card_mesh_simplify.h"
#include "battle/playback/actors/ui_actor_node.h"
#include "battle/playback/test_battle.h"
#include "engine/animation/animator.h"
#include "engine/draw/renderer.h"
#include "engine/frame/frame_loop.h"
#include "engine/math/test_near.h"
#include "engine/timeline/director.h"

namespace Druv::Battle {
namespace {

using namespace scenix;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

// The body carries two materials, the skin at index 0 and the shadow at index 1. Tests that
// compare its whole material list rely on that order.
class Actors : public TestBattle {
 protected:
  // Two more bundle entries for the base: an object named Blot as the simple shadow, and the mesh
  // `full` for the mesh simplification test.
  Actors()
      : TestBattle({{"bundles/" + Card::simpleShadowRes + ".template.json", R"({"name": "Blot"})"},
                    {"bundles/full.data.json", R"({"class": "Mesh"})"}}) {}

  void SetUp() override {
    TestBattle::SetUp();
    Describe({1, 7});
    player->BeginSkill(1, "opening", 0);
    Load();
    // Only possible after Load, as the card comes with the model. The `at` calls below throw if
    // the model lacks a part, so a changed test model fails here and not somewhere inside a test.
    card = RoleOf(1)->GetCard();
    body = card->skinnedMeshes.at(0);
    skin = body->sharedMaterials.at(0);
    shadow = body->sharedMaterials.at(1);
  }
  // A model that is nobody's.
  Ref<SceneObject> CopyModel() { return SceneObject::Instantiate(RoleOf(7)->roleGO); }

  Ref<Card> card;
  Ref<SkinnedMeshRenderer> body;
  Ref<Material> skin, shadow;
};

// ---- Roles ----

TEST_F(Actors, ARoleWithoutItsModelTakesTheDefaultOne) {
  // Has to be set before the roles load, as it is the model they fall back on. Role 2 needs it
  // because its own resource can't be found, role 3 because LoadDefault is called while its own
  // model is still pending.
  Role::roleProto = CopyModel();
  Role::roleProto->SetName("Default");
  player->RegisterActor(2, 2, "no.hero");
  player->RegisterActor(3, 3, "hero.prefab");
  RoleOf(2)->Load();
  RoleOf(3)->Load();
  RoleOf(3)->LoadDefault();  // the scripts don't wait
  ASSERT_TRUE(game.RunUntil([&] { return RoleOf(2)->IsLoaded(); }));
  // Leaves time for an answer to role 3's own request. It must neither replace the default model
  // nor join it, hence the single child expected below.
  Pass(0.25);
  for (const uint32_t id : {2u, 3u}) {
    EXPECT_THAT(RoleOf(id)->GetCard()->GetName(), HasSubstr("Default"));
    EXPECT_EQ(RoleOf(id)->node->GetTransform()->GetChildCount(), 1u);
  }
}

// The state compared covers both attachment points, the number of materials, the simple shadow and
// an animator flag, so anything that the first play leaves behind in one of them shows up after
// Replay.
TEST_F(Actors, AReplayFindsThemAsTheFirstPlayDid) {
  player->ClearBattle();
  player->EnableSimpleShadow(true);
  Describe({1});
  player->SetupPrelude("opening");
  Load();
  card = RoleOf(1)->GetCard();
  const auto looks = [&] {
    return std::tuple(card->GetAnchorPoint().y, card->GetShoujiPoint().y,
                      card->skinnedMeshes.at(0)->sharedMaterials.size(), card->isSimpleShadow,
                      card->animator->GetBool("Show"));
  };
  // Taken before Play, since it stands for what the first play found.
  const auto first = looks();
  player->Play();
  PassUntilEnd();
  player->Replay();
  EXPECT_EQ(looks(), first);
}

// The layout has no node 40. The error names the position, the layout and the role, and the model
// must still be there for ClearBattle to put away.
TEST_F(Actors, APositionWithoutANodeIsReportedAndTheRoleStillLoads) {
  player->RegisterActor(2, 40, "hero.prefab");
  Load();
  EXPECT_THAT(TakeErrors(), ElementsAre("Error: Node is null!，position=40,player.hub = "
                                        "Layout(Clone)\nid=2，pos=40，res=hero.prefab"));
  const auto model = RoleOf(2)->roleGO;
  player->ClearBattle();
  EXPECT_FALSE(model->IsActiveInHierarchy());
}

// ---- Cards ----

TEST_F(Actors, ACardTakesTheScaleOfItsRowBand) {
  // The config's size times the scale of the band gives 2.6. The anchor is the card's height of
  // -1.5 plus an offset of 2.6, which makes 1.1.
  EXPECT_EQ(card->GetTransform()->GetLocalScale(), Vector3(2 * 1.3f));
  EXPECT_TRUE(Near(card->GetAnchorPoint(), {0, -1.5f + 2.6f, 0}));
  card->layerScale = {10, 20, 30, 40};
  // One order from each band, with the last entry of `layerScale` going to the lowest orders.
  // Order 13 lies beyond the bands and keeps the 10 that order 12 has set before it, so the
  // sequence matters.
  for (const auto& [order, scale] : {std::pair(2, 40), {3, 30}, {8, 20}, {12, 10}, {13, 10}}) {
    card->SetupTransform({}, RoleOf(1)->node->GetTransform(), order);
    EXPECT_EQ(card->thisOrderSize, scale) << order;
  }
  card->GetTransform()->SetEulerAngles({0, 90, 0});
  EXPECT_TRUE(Near(card->config->SetupAngle({1, 0, 0}), {0, 0, -1}));
}

TEST_F(Actors, APendingMoveLandsWithTheNextFrameAndLeavesTheHitPoint) {
  const Vector3 hit = card->GetShoujiPoint();
  card->SetDrityPosition({5, 6, 0});
  // A scale of zero counts as not given, so the card must keep its 2.6.
  card->SetDrityScale(Vector3(0));
  // Nothing has moved yet, as the setters only store values until Update.
  EXPECT_EQ(card->GetTransform()->GetLocalPosition(), Vector3(0));
  Pass(kFrame);
  EXPECT_TRUE(Near(card->GetTransform()->GetPosition(), {5, 6, 0}));
  EXPECT_EQ(card->GetTransform()->GetLocalScale(), Vector3(2.6f));
  // The ground of the shadow follows the new height of 6. The hit point is measured from the node,
  // which hasn't moved, so it stays the same.
  EXPECT_EQ(shadow->GetFloat("_GroundY"), 6);
  EXPECT_EQ(card->GetShoujiPoint(), hit);
}

TEST_F(Actors, ResetUndoesTheLooksThatWereMarked) {
  card->SetGrayness(0.75f);
  card->SetDissolve(0.5f);
  card->SetSpriteSelfLight(1);
  card->SetSpriteColor({1, 0, 0, 1}, -1);
  // SetSpriteColor leaves the marking to its caller. Without this line Reset would keep the red.
  card->MarkResetting(CardResetting::CardColor);
  card->animator->speed = 3;
  EXPECT_TRUE(skin->IsKeywordOn("DISSOLVE_ON"));
  // A body that is half dissolved has half of the shadow's 0.4.
  EXPECT_FLOAT_EQ(shadow->GetColor("_Shadow_Color").a, 0.2f);
  EXPECT_EQ(RoleOf(7)->GetCard()->materials[0][0]->GetFloat("_Grayness"), 0);  // its own

  card->Reset();
  EXPECT_EQ(skin->GetFloat("_Grayness"), 0);
  EXPECT_TRUE(skin->IsKeywordOn("GRAY_ON"));
  EXPECT_EQ(skin->GetFloat("_SliceAmount"), 0);
  EXPECT_FALSE(skin->IsKeywordOn("DISSOLVE_ON"));
  EXPECT_EQ(skin->GetMainColor(), Color());
  EXPECT_FLOAT_EQ(shadow->GetColor("_Shadow_Color").a, 0.4f);
  // Self light is recorded among the marks but not undone, so the value stays.
  EXPECT_EQ(skin->GetFloat("_SelfLightness"), 1);
  EXPECT_EQ(card->animator->speed, 3);  // nobody marked it
  EXPECT_EQ(card->resetFlag, 0);
}

TEST_F(Actors, PartsOfOneNameEachGetTheirOwnMaterialBack) {
  const auto twin = SceneObject::Instantiate(body->GetSceneObject(), card->GetTransform());
  // With the same name on both parts, a record kept by name alone could hold just one of the two
  // materials. The twin is also inactive and was added after the card collected its parts, and it
  // has to be reached all the same.
  twin->SetName(body->GetName());
  twin->SetActive(false);
  const auto other = twin->GetComponent<SkinnedMeshRenderer>();
  other->SetSharedMaterial(shadow);
  const Ref stone(Create<Material>());
  card->SetupTempMaterial(stone);
  // The second call finds `stone` already in place and must not record it as the original.
  card->SetupTempMaterial(stone);
  EXPECT_EQ(other->GetSharedMaterial(), stone);
  card->RestoreOriginMaterial();
  EXPECT_EQ(body->GetSharedMaterial(), skin);
  EXPECT_EQ(other->GetSharedMaterial(), shadow);
}

TEST_F(Actors, ShadowAndStandEffectComeAndGoWithTheAttachment) {
  const auto node = RoleOf(1)->node;
  card->config->standEffectPath = "spark.prefab";
  // Affects only models attached afterwards, which is why the card is attached once more.
  node->EnableSimpleShadow(true);
  node->AttachActor(card->GetSceneObject(), true, false);
  ASSERT_TRUE(game.RunUntil([&] { return card->simpleShadowObject && card->standEffectObject; }));
  // The loaded object replaces the shadow material, so just the skin is left.
  EXPECT_THAT(body->sharedMaterials, ElementsAre(skin));
  EXPECT_EQ(card->standEffectObject->GetTransform()->GetParent(), node->GetTransform());
  card->EnableShadow(false);
  const auto blot = card->simpleShadowObject, effect = card->standEffectObject;
  EXPECT_FALSE(blot->IsActiveSelf());

  // Left pending on purpose: the battle is cleared before a frame can apply it, and the card must
  // not take the move along.
  card->SetDrityPosition({9, 9, 9});
  player->ClearBattle();
  EXPECT_FALSE(blot || effect);
  EXPECT_THAT(body->sharedMaterials, ElementsAre(skin, shadow));
  EXPECT_FALSE(card->isTransDirt);
}

TEST_F(Actors, AFullMeshIsLoadedOnceAndShownOnlyWhileItIsWanted) {
  const auto addPart = [&] {
    // Asking for the full mesh at once starts its load, so each part made here has a request under
    // way.
    const auto part = body->GetSceneObject()->AddComponent<CardMeshSimplify>();
    part->simplifyMesh = Create<Mesh>();
    part->originalMeshABName = "full";
    part->SetMeshSimplify(false);
    return part;
  };
  const auto part = addPart();
  // A repeated request must not take a second hold on the bundle, and the change back to the
  // simple mesh must still count when the answer arrives. The one holder checked below also shows
  // that the part destroyed early kept none.
  part->SetMeshSimplify(false);
  part->SetMeshSimplify(true);
  DestroyImmediate(addPart());  // before its answer
  ASSERT_TRUE(game.RunUntil([&] { return bool(part->originalMesh); }));
  EXPECT_EQ(body->sharedMesh, part->simplifyMesh);
  part->SetMeshSimplify(false);
  EXPECT_EQ(body->sharedMesh, part->originalMesh);
  EXPECT_EQ(CountHolders("full"), 1);
  DestroyImmediate(part);
  EXPECT_EQ(CountHolders("full"), 0);
}

TEST_F(Actors, TheAnimatorTakesAnAttackerToItsTargetAndBack) {
  const auto position = [&] { return card->GetTransform()->GetPosition(); };
  card->actConfig = std::make_shared<ActingConfig>();
  card->actConfig->ActingNode = RoleOf(1)->node;
  card->animator->SetTrigger("Move");
  // Long enough for a whole move, so the unchanged height shows that a missing target stops it
  // from starting.
  Pass(1.25);
  EXPECT_THAT(TakeErrors(), ElementsAre("Error: Card组件中TargetCard未初始化，无法移动"));
  EXPECT_EQ(position().y, -1.5f);

  card->actConfig->TargetNodes = {RoleOf(7)->node};
  card->animator->SetTrigger("Move");
  Pass(0.5);
  // Half way from -1.5 to 0.5 after half a second. On the way back, a quarter of a second covers a
  // quarter of the same distance, from 0.5 to 0.
  EXPECT_NEAR(position().y, -0.5, 0.1);
  Pass(0.75);
  EXPECT_TRUE(Near(position(), {0, 0.5f, 0}));  // its range before the target
  card->animator->SetTrigger("Return");
  Pass(0.25);
  EXPECT_NEAR(position().y, 0, 0.1);
  Pass(1);
  EXPECT_TRUE(Near(position(), {0, -1.5f, 0}));
}

// ---- Nodes ----

TEST_F(Actors, ANodeWeakensItsScaleAndKnowsTriangles) {
  const auto node = RoleOf(1)->node;
  node->scaleAttenuation = 0.5f;
  // (2 - 1) * 0.5 + 1 gives 1.5.
  node->SetScale(2);
  EXPECT_EQ(node->GetTransform()->GetLocalScale(), Vector3(1.5f));
  // In turn a corner, a point inside, a point on the long edge and one beyond it. For (1.5, 1.5)
  // the sign at the long edge is 0, for (2, 2) it is -3 while the other two are 6.
  for (const auto& [point, isInside] :
       {std::pair(Vector2(0, 0), true), {{1, 1}, true}, {{1.5f, 1.5f}, true}, {{2, 2}, false}}) {
    EXPECT_EQ(BattleActorNode::PointInTriangle(point, {0, 0}, {3, 0}, {0, 3}), isInside);
  }
}

TEST_F(Actors, AHeroOnAScreenSwaysAndGetsHisStandEffectBackAfterAShow) {
  const auto node = SceneObject::Create("Stage")->AddComponent<UIActorNode>();
  node->AttachActor(CopyModel(), false, false);
  node->AttachSummonActor(CopyModel(), false);
  node->SetAngleYRotate(20);
  node->maxAngleY = 10;
  // Start values beyond the expected range, so that the first frame replaces both.
  float lowest = 360, highest = 0;
  for (int frame = 0; frame < 40; ++frame) {
    FrameLoop::Step(0.1);
    lowest = std::min(lowest, node->GetTransform()->GetEulerAngles().y);
    highest = std::max(highest, node->GetTransform()->GetEulerAngles().y);
  }
  // The sway reaches 10 degrees to either side of 200, which is the limit in `maxAngleY`.
  EXPECT_NEAR(lowest, 190, 0.1);
  EXPECT_NEAR(highest, 210, 0.1);
  EXPECT_EQ(node->card->skinnedMeshes[0]->GetSharedMaterial()->GetRenderQueue(), 2450);

  player->episodes[0]->Play(true);
  const auto show = SceneObject::Create("Show");
  show->AddComponent<Director>()->SetTimeline(RoleOf(1)->director->GetTimeline());
  node->card->config->standEffectPath = "spark.prefab";
  node->PlayShowUIEffect(show);
  Pass(0.75);
  // The stand effect has to wait until the show is over.
  EXPECT_FALSE(node->card->standEffectObj_Loader);
  // One long frame that jumps past the end. The end must be noticed even if no frame falls exactly
  // on it.
  FrameLoop::Step(0.3);  // over the whole end of the timeline
  ASSERT_TRUE(game.RunUntil([&] { return bool(node->card->standEffectObject); }));
  node->DettachActor();
  EXPECT_FALSE(node->card || node->summonCard);
}

}  // namespace
}  // namespace Druv::Battle
