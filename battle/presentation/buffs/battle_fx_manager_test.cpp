/*
 * Checks the buffs' effects through the hub's own manager, by counting the instances of a template
 * that are on the stage. Fire comes with particles and a binding of its own, while Ice is a bare
 * object that gets its ParticleBuff when a stack first makes an entry for it. The tests follow the
 * counting, the reuse of pooled effects, the rule of one effect for each template and style, and
 * the cleanup.
 */
#include "battle/presentation/buffs/battle_fx_manager.h"

#include "battle/presentation/buffs/particle_buff.h"
#include "battle/presentation/test_stage.h"
#include "engine/effects/particle_system.h"

namespace Druv::Battle {
namespace {

class BuffFxTest : public TestStage {
 protected:
  BattleFxManager& Fx() const { return *player->hub->fxManager; }
  static size_t Shown(const char* name) { return Instances(name).size(); }

  const Object fire = Template(R"({"name": "Fire", "components": [{"class": "ParticleSystem"},
      {"class": "ParticleBuff", "fields": {"binding": "center", "bindingOffset": [0, 0.2, 0]}}]})");
  const Object ice = Template(R"({"name": "Ice"})");
};

TEST_F(BuffFxTest, ALevelShowsUntilItsLastReferenceGoes) {
  Fx().AddBuffFx(7, 10, 1, fire);
  Fx().AddBuffFx(7, 10, 1, ice);  // only counted
  // A negative level is not counted, so it shows no Ice either.
  Fx().AddBuffFx(7, 10, -1, ice);
  ASSERT_EQ(Shown("Fire"), 1u);
  EXPECT_EQ(Shown("Ice"), 0u);
  const Object effect = Instances("Fire")[0];
  // Fire is bound to the card's center, and its offset of 0.2 upwards is added in world units.
  EXPECT_TRUE(scenix::Near(effect->GetTransform()->GetPosition() - CardOf(7)->GetBuffCenterPoint(),
                           {0, 0.2f, 0}));
  EXPECT_TRUE(effect->GetComponent<scenix::ParticleSystem>()->IsPlaying());

  Fx().AddBuffFx(7, 10, 2, ice);
  // Level 1 was added twice: the first removal leaves Fire, the second takes it, and the third
  // finds no entry. Level 2 has its own count, so Ice stays.
  for (const size_t left : {1, 0, 0}) {
    Fx().RemoveBuffFx(7, 10, 1);
    EXPECT_EQ(Shown("Fire"), left);
  }
  EXPECT_EQ(Shown("Ice"), 1u);
}

// With the pool switched on, the same object goes from actor 1 to 7 and back. Its scale has to be
// set anew each time, or it would keep the size of its last bearer.
TEST_F(BuffFxTest, APooledEffectHasTheSizeOfItsPresentBearer) {
  RunScript(
      "CS.Druv.Base.BattleObjectPool.GetPrefabPool():SetActive(CS.Druv.Base.PoolType.BuffFx, "
      "true)");
  Object first;
  for (const uint32_t actor : {1, 7, 1}) {
    const float size = CardOf(actor)->thisOrderSize;
    fire->GetTransform()->SetLocalScale(scenix::Vector3(size));  // as the episode does
    Fx().AddBuffFx(actor, 10, 1, fire);
    const Object effect =
        CardOf(actor)->GetSceneObject()->GetComponentInChildren<ParticleBuff>()->GetSceneObject();
    if (!first) first = effect;
    EXPECT_EQ(effect, first);
    // The card's scale multiplies that of its child, so the effect's local scale must make up for
    // it to reach the wanted size.
    EXPECT_NEAR(effect->GetTransform()->GetLocalScale().x *
                    CardOf(actor)->GetTransform()->GetLocalScale().x,
                size, 1e-5);
    Fx().RemoveBuffFx(actor, 10, 1);
  }
}

// Buffs 11 and 12 are counted without an instance, because 10 already shows Fire. When 10 goes, 12
// does not take over by itself; adding it once more raises its count to 2 and shows Fire.
TEST_F(BuffFxTest, ATemplateIsNeverShownTwiceInAStyle) {
  Fx().AddBuffFx(7, 10, 1, fire);
  Fx().AddBuffFx(7, 11, 1, fire);
  Fx().RemoveBuffFx(7, 11, 1);
  Fx().AddBuffFx(7, 12, 1, fire);
  EXPECT_EQ(Shown("Fire"), 1u);
  Fx().RemoveBuffFx(7, 10, 1);
  EXPECT_EQ(Shown("Fire"), 0u);
  Fx().AddBuffFx(7, 12, 1, fire);
  EXPECT_EQ(Shown("Fire"), 1u);
}

// Of the four ids, 99 has no actor and shows nothing, and the death of 6 leaves two effects. The
// one on 7 must go although its template is destroyed by then, and Reset takes the one on 8.
TEST_F(BuffFxTest, EffectsGoWithTheirActorTheBattleAndAnUnloadedTemplate) {
  for (const uint32_t actor : {6, 7, 8, 99}) Fx().AddBuffFx(actor, 10, 1, fire);
  RoleOf(6)->NotifyDead();
  player->hub->NotifyDead(6);
  EXPECT_EQ(Shown("Fire"), 2u);
  scenix::DestroyImmediate(fire);
  Fx().RemoveBuffFx(7, 10, 1);
  EXPECT_EQ(Shown("Fire"), 1u);
  Fx().Reset();
  EXPECT_EQ(Shown("Fire"), 0u);
}

}  // namespace
}  // namespace Druv::Battle
