/*
 * Drives the animator through script calls and checks what arrives at the renderers, the entity
 * draws and the log. The fixture spawns a soldier from a baked model, gives its logic to the
 * scripts as "logic", and reads the shown frame from the property block. With the SkinMeshSystem
 * switched off the routine plays; otherwise an entity does, and the draws are examined instead.
 */
#include <bit>

#include "engine/physics/colliders.h"
#include "world/animation/gpu_animator_behv_logic.h"
#include "world/ecs/systems/render_systems.h"
#include "world/ecs/test_entities.h"

namespace GPUAnimationBaker::Engine {
namespace {

using namespace scenix;

class GpuAnimatorTest : public Scenix::Entities::EntityMapTest {
 protected:
  void Spawn() {
    soldier = SceneObject::Instantiate(model);
    body = soldier->GetComponentInChildren<MeshRenderer>();
    Give("logic", soldier->GetComponent<Wexel::ScriptConnector>()->GetLogicObj());
  }
  void SpawnWithoutEntities() {
    // Has to happen before Spawn, since Awake looks at the flag once and then keeps to its choice.
    world->Find<Scenix::Entities::SkinMeshSystem>()->Enabled = false;
    Spawn();
  }
  // Steps of a quarter second, so 1.25 takes five; the value is exact in binary and the loop
  // gathers no rounding error.
  float FrameAfter(double seconds) {
    for (; seconds > 0; seconds -= 0.25) FrameLoop::Step(0.25);
    return body->GetPropertyBlock().GetVector("_AnimationState").z;
  }

  Object model = BakedModel();
  Object soldier;
  Ref<MeshRenderer> body;
};

TEST_F(GpuAnimatorTest, TheNamesOfStatesDecideWhatLoopsAndWhatEnds) {
  SpawnWithoutEntities();
  FrameAfter(0.25);
  // State 7 isn't in the table, so state 1 stays selected.
  Run("logic:SetAnimatorState(1) logic:SetAnimatorState(7)");
  // 1.5 s at 30 frames a second are 45 steps; the loop of 30 leaves 15, and the state starts at
  // 100.
  EXPECT_EQ(FrameAfter(1.5), 115);
  Run("logic:SetAttackLoopInterval(true, 2)");
  // The attack goes on from its middle, ends after 0.5 s, and state 0 plays the other 0.5 s: frame
  // 15.
  EXPECT_EQ(FrameAfter(1), 15);
  // The interval must exceed 2, so the attack restarts in the step that reaches 2.25. That step
  // plays 7.5 frames, shown as 107.
  EXPECT_EQ(FrameAfter(1.25), 107);
  Run("logic:SetAnimatorState(2) logic.speedFactor = 2");
  EXPECT_EQ(FrameAfter(0.25), 215);
  // The state ends on its last step, 29, with a full transition, and stays there.
  EXPECT_EQ(FrameAfter(5), 229);
  Run("logic:SetAttackLoopInterval(false, 0) logic.enabled = false");
  EXPECT_EQ(FrameAfter(1), 229);
}

TEST_F(GpuAnimatorTest, DissolvingLendsTheRenderersCopiesThatEndWithThePlayer) {
  SpawnWithoutEntities();
  const auto originals = body->sharedMaterials;
  // State 2 stands still at its end, so the changed block alone has to bring the dissolve to the
  // renderer.
  Run("logic:SetAnimatorState(2) Step(100) logic:SetDissolve(0.5) Step()");
  const auto copies = body->sharedMaterials;
  EXPECT_TRUE(copies[0]->IsKeywordOn("DISSOLVE_ON") && !copies[1]->IsKeywordOn("DISSOLVE_ON"));
  EXPECT_EQ(body->GetPropertyBlock().GetColor("_Shadow_Color").a, 0.2f);
  Run("logic:SetDissolve(-1) Step()");
  EXPECT_EQ(body->sharedMaterials, originals);
  EXPECT_EQ(body->GetPropertyBlock().GetFloat("_SliceAmount"), 0);
  Destroy(soldier);
  Step();
  // The copies were destroyed with the player, and their references now read as null.
  EXPECT_TRUE(!copies[0] && originals[0]);
}

TEST_F(GpuAnimatorTest, WithAWorldOfEntitiesAnEntityPlaysInItsPlace) {
  model->AddComponent<BoxCollider>();
  Spawn();
  soldier->GetTransform()->SetPosition({5, 0, 0});
  // The getter still gives 1 because the new speed went to the entity, as the draw's _SpeedFactor
  // shows below.
  Run("logic:SetAttackLoopInterval(true, 3) logic.speedFactor = 2 Same(logic.speedFactor, 1) "
      "logic:SetLayer(4)");
  std::vector<Draw> draws = Drawn();
  // Leaves the draws that come from no renderer, which are the entity's.
  std::erase_if(draws, [](const Draw& draw) { return bool(draw.renderer); });
  ASSERT_EQ(draws.size(), 2u);
  EXPECT_FALSE(body->IsEnabled());
  EXPECT_EQ(std::pair(draws[0].toWorld[3].x, draws[0].layer), std::pair(5.f, 4));
  EXPECT_EQ(draws[0].properties->GetFloat("_SpeedFactor"), 2);
  const Vector4 state = draws[0].properties->GetVector("_AnimationState");
  // The floats carry packed integers, so their bits are compared and not their values.
  EXPECT_EQ(std::bit_cast<uint32_t>(state.y), 100u | 31 << 10 | 90 << 20);
  EXPECT_EQ(std::bit_cast<uint32_t>(state.z), 0u | 31 << 10);

  const size_t all = Drawn().size();
  Utility::SetPlanarShadowCullDist(50);
  EXPECT_EQ(Drawn().size(), all - 1);
  soldier->SetActive(false);
  EXPECT_TRUE(Drawn().empty());
  DestroyImmediate(soldier);
  EXPECT_EQ(store.GetCount(), 0u);
}

TEST_F(GpuAnimatorTest, MissingTablesAreLoggedOnce) {
  model->GetComponent<Wexel::ScriptConnector>()->fieldValues = {nullptr};
  Spawn();
  // The first entry is the one from CreateInstance, ahead of anything Awake's exception may add.
  EXPECT_EQ(log.Take().at(0),
            "Error: assetObj is null for fieldName: gpuAniAsset, gameObject: soldier(Clone)");

  const auto player = soldier->AddComponent<GpuAnimatorBehaviour>();
  // The empty table makes the first frame throw, which ends the routine.
  Step(3);
  EXPECT_TRUE(Logged("gpu animator soldier(Clone) 动画错误. 0"));
  player->animations = {{10, 31, 0, true, -1}};
  Give("player", player);
  Run("player:StartUpdate() player:SetRenderPropertiesFloat('_Glow', 3)");
  // StartUpdate began a new routine: 0.5 s are 15 frames, from 10 on.
  EXPECT_EQ(FrameAfter(0.5), 25);
  EXPECT_EQ(body->GetPropertyBlock().GetFloat("_Glow"), 3);
}

}  // namespace
}  // namespace GPUAnimationBaker::Engine
