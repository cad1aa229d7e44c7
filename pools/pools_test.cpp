/*
 * Drives the object pools through a small test game and checks what they hand out, keep and
 * destroy. Requests are mostly answered in a later frame, so the tests step the game until a
 * callback has run and then compare references: the same reference means an object was used again.
 * The pools are static and shared by the whole process, which is why the fixture starts a game and
 * clears the cached kinds before each of its tests. Tests with a Lua environment of their own stop
 * the game before that environment ends.
 */
#include <algorithm>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "assets/bundles/asset_bundle_manager.h"
#include "assets/bundles/asset_loader.h"
#include "assets/bundles/test_game.h"
#include "core/runtime/message_manager.h"
#include "core/runtime/static_cleanup.h"
#include "engine/animation/animation_clip.h"
#include "engine/asset/asset.h"
#include "engine/asset/asset_bundle.h"
#include "engine/draw/texture.h"
#include "engine/frame/frame_loop.h"
#include "engine/lua/lua_env.h"
#include "engine/object/object_table.h"
#include "engine/object/register.h"
#include "pools/game_object_pool.h"
#include "pools/io_system_loader.h"
#include "pools/load_game_object_loader.h"
#include "pools/prefab_object_pool.h"
#include "pools/template_copy.h"

namespace Druv::Base {
namespace {

using scenix::Ref;
using scenix::SceneObject;
using testing::ElementsAre;

class PoolsTest : public testing::Test {
 protected:
  static constexpr char kHero[] = "art/hero";

  void SetUp() override {
    // A failure here leaves SetUp at once, and gtest then skips the test body.
    ASSERT_TRUE(game_.Start());
    GameObjectPool::Initialize();
    GameObjectPool::cachedPool->cachedPool.clear();  // kinds keep their caps for the whole process
  }

  static bool RunUntil(const std::function<bool()>& condition) {
    return TestGame::RunUntil([&] {
      IOSystem_Loader::Instance()->InitCheckLoader();  // as the client's frame loop does
      return condition();
    });
  }

  // Turns the asynchronous request into a blocking one. The optional tells "no answer yet" from
  // "answered with nothing", so a failed load ends the wait too and comes back as an empty
  // reference.
  static Ref<SceneObject> Get(const std::string& bundle, bool* fromCache = nullptr,
                              const std::string& asset = "") {
    std::optional<Ref<scenix::Object>> answer;
    GameObjectPool::GetAsync(
        bundle, asset,
        [&](const Ref<scenix::Object>& object, bool cached) {
          answer = object;
          if (fromCache != nullptr) *fromCache = cached;
        },
        false);
    // The answer may not come inside the call, not even when an idle object is at hand.
    // GetAsyncWithCache differs in this.
    EXPECT_FALSE(answer);
    EXPECT_TRUE(RunUntil([&] { return answer.has_value(); }));
    return dynamic_cast<SceneObject*>(answer->Get());
  }

  // The delay of 2 in flash is what the steps of 1.5 and 1 are measured against. The lord bundle
  // is listed as onlyOnServer, and the retry test lets the server refuse it.
  TestGame game_{{{"bundles/art/hero.template.json", R"({"name": "Hero"})"},
                  {"bundles/art/bow.template.json", R"({"name": "Bow"})"},
                  {"bundles/art/flash.template.json", R"({"name": "Flash", "components": [
                      {"class": "Druv.Base.AutoReleaseToPool", "fields": {"m_Delay": 2}}]})"},
                  {"bundles/art/motto.txt", "onward"},
                  {"bundles/late/lord.template.json", R"({"name": "Lord"})"}},
                 R"({"onlyOnServer": ["late/"]})"};
};

TEST_F(PoolsTest, ObjectsComeBackAndAreUsedAgain) {
  const auto hero = Get(kHero);
  ASSERT_TRUE(hero);
  GameObjectPool::Release(hero);
  EXPECT_FALSE(hero->IsActiveSelf());
  GameObjectPool::Release(hero);  // reported, not stored twice
  bool fromCache = false;
  EXPECT_EQ(Get(kHero, &fromCache), hero);
  EXPECT_TRUE(fromCache);
  // Had the second release stored hero again, this request would get it too, although the request
  // before still has it.
  EXPECT_NE(Get(kHero), hero);

  GameObjectPool::Release(hero);
  // The object ends while it lies idle, so the pool has to pass over its entry and answer with a
  // living one.
  scenix::DestroyImmediate(hero);
  const auto next = Get(kHero);
  ASSERT_TRUE(next);
  GameObjectPool::Release(next);
  scenix::Destroy(next);  // it is still there when the pool answers
  EXPECT_TRUE(Get(kHero));
  EXPECT_FALSE(Get("art/nobody"));
}

TEST_F(PoolsTest, ATemplateThatWasDestroyedIsLoadedAgainForAllWhoWait) {
  const auto hero = Get(kHero);
  GameObjectPool::Release(hero);
  // Asks by asset name as well, so both ways to name the template have been used before it is
  // destroyed.
  GameObjectPool::Release(Get(kHero, nullptr, "Hero"));
  for (const auto& bundle : scenix::AssetBundle::AllLoaded()) {
    for (const auto& asset : bundle->LoadAllAssets()) {
      if (asset->GetName() == "Hero") scenix::DestroyImmediate(asset);
    }
  }
  // Counts only answers that bring an object. At most two copies lie idle, so three requests can't
  // all be met without loading the template again.
  int answers = 0;
  for (const char* asset : {"", "", "Hero"}) {
    GameObjectPool::GetAsync(
        kHero, asset, [&](const Ref<scenix::Object>& object, bool) { answers += object ? 1 : 0; },
        false);
  }
  EXPECT_TRUE(RunUntil([&] { return answers == 3; }));
}

TEST_F(PoolsTest, ATemplateThatCouldNotBeHadIsTriedAgain) {
  game_.misbehave = [](const auto&) { return scenix::TestServer::Answer{.status = 404}; };
  // The 404 must still lead to an answer, an empty one. The same name succeeds below once the
  // server behaves, which shows that the failure was not kept.
  EXPECT_FALSE(Get("late/lord"));
  game_.misbehave = nullptr;
  EXPECT_TRUE(Get("late/lord"));
  EXPECT_FALSE(Get(""));
}

TEST_F(PoolsTest, AnAnswerMayRestartTheGame) {
  int answers = 0;
  for (int i = 0; i < 3; ++i) {
    GameObjectPool::GetAsync(
        kHero, "",
        [&](const Ref<scenix::Object>&, bool) {
          ++answers;
          // Runs while two more callbacks wait for the same template. The cleanup takes the pools
          // away in the middle of answering, and the others must then stay unanswered.
          StaticVariableCleanupManager::CleanupAll();
        },
        false);
  }
  EXPECT_TRUE(RunUntil([&] { return answers > 0; }));
  // One more frame, in which a late second answer would show up.
  scenix::FrameLoop::Step(0.1);
  EXPECT_EQ(answers, 1);
}

TEST_F(PoolsTest, AnObjectGoesBackByItselfToWhomItBelongs) {
  const auto flash = Get("art/flash");
  // An idle object hangs below a parent of the pool, while one that was handed out has none until
  // its user gives it one.
  const auto isOut = [&flash] { return !flash->GetTransform()->GetParent(); };
  scenix::FrameLoop::Step(1.5);
  flash->SetActive(false);  // its time goes on
  flash->SetActive(true);
  flash->SetActive(false);
  // 1.5 + 1 = 2.5 is past the delay of 2, so the object goes back although it is inactive. Had
  // switching it on and off restarted the time, only 1 would have passed.
  scenix::FrameLoop::Step(1);
  EXPECT_FALSE(isOut());

  ASSERT_EQ(Get("art/flash"), flash);
  flash->SetActive(true);
  scenix::FrameLoop::Step(1.5);
  GameObjectPool::Release(flash);
  ASSERT_EQ(Get("art/flash"), flash);
  flash->SetActive(true);
  // For the new holder 1 of 2 has passed. The time of the holder before would stand at 2.5 and
  // would have ended the object here. The next step brings the new time to 2.5.
  scenix::FrameLoop::Step(1);
  EXPECT_TRUE(isOut()) << "the time of its last holder ended it";
  scenix::FrameLoop::Step(1.5);
  EXPECT_FALSE(isOut());
}

TEST_F(PoolsTest, AHolderGetsWhatItAskedForLast) {
  const auto parent = SceneObject::Create("parent")->GetTransform();
  std::vector<std::string> names;
  const auto note = [&names](const Ref<scenix::Object>& go) { names.push_back(go->GetName()); };
  const auto holder = std::make_shared<BaseLoadGameObject_Loader>();
  // The two rounds swap the last argument between the requests, so either way of loading is once
  // the one replaced and once the one that wins.
  for (const bool own : {true, false}) {
    holder->LoadResource(kHero, "", note, parent, "test", own);
    holder->LoadResource("art/bow", "", note, parent, "test", !own);
    EXPECT_TRUE(RunUntil([&] { return !names.empty(); }));
    // Gives the replaced request five more frames in which its object could still turn up.
    for (int i = 0; i < 5; ++i) scenix::FrameLoop::Step(0.1);
    EXPECT_THAT(names, ElementsAre("Bow(Clone)"));
    // In the second round this also shows that the bow of the first round has left the parent.
    EXPECT_EQ(parent->GetChildCount(), 1u);
    names.clear();
  }
  // The only pointer of the caller ends with this statement, yet the callback must still come.
  std::make_shared<BaseLoadGameObject_Loader>()->LoadResource(kHero, "", note, parent, "test",
                                                              true);
  EXPECT_TRUE(RunUntil([&] { return !names.empty(); })) << "nobody else held the holder";
}

TEST_F(PoolsTest, AHolderGetsNothingAfterItsEnd) {
  auto holder = std::make_shared<BaseLoadGameObject_Loader>();
  const auto parent = SceneObject::Create("parent")->GetTransform();
  int calls = 0;
  const auto count = [&calls](const Ref<scenix::Object>&) { ++calls; };
  for (const bool own : {true, false}) {
    holder->LoadResource(kHero, "", count, parent, "test", own);
    holder->Dispose();
    // Waiting for an unrelated object lets frames pass in which the disposed request could still
    // deliver.
    Get("art/bow");
    EXPECT_EQ(parent->GetChildCount(), 0u);
    EXPECT_EQ(calls, 0);
    // A disposed holder can be used again, and this time the object arrives.
    holder->LoadResource(kHero, "", count, parent, "test", own);
    EXPECT_TRUE(RunUntil([&] { return calls == 1; }));
    EXPECT_EQ(holder->gameObject->GetTransform()->GetParent(), parent);
    // Now there is an object to give up, whereas the first Dispose of the round only called off a
    // request.
    holder->Dispose();
    EXPECT_EQ(parent->GetChildCount(), 0u);
    calls = 0;
  }
}

TEST_F(PoolsTest, TheCachedPoolKeepsTheLatestUpToItsCap) {
  CachedGameObjectPool::ResetAllMaxCachedCount(2);
  std::vector<Ref<scenix::Object>> heroes;
  const auto take = [&heroes](const Ref<scenix::Object>& hero, bool) { heroes.push_back(hero); };
  for (int i = 0; i < 3; ++i) GameObjectPool::GetAsyncWithCache("test", kHero, "", take, false);
  ASSERT_TRUE(RunUntil([&] { return heroes.size() == 3; }));
  // With a cap of 2, releasing 0, 1 and 2 in this order pushes out 0 at the third release. 1 and 2
  // stay, and the next request takes 1.
  for (const auto& hero : std::vector(heroes)) GameObjectPool::ReleaseWithCache("test", hero);
  GameObjectPool::GetAsyncWithCache("test", kHero, "", take, false);
  ASSERT_EQ(heroes.size(), 4u) << "an idle one comes inside the call";
  EXPECT_EQ(heroes[3], heroes[1]) << "the first was evicted, so the second is the oldest";

  // Set before the kind "uncached" is first asked for. An object released to it then goes to the
  // ordinary pool, where Get finds it.
  CachedGameObjectPool::AllMaxCachedCount = -1;
  GameObjectPool::GetAsyncWithCache("uncached", "art/bow", "", take, false);
  ASSERT_TRUE(RunUntil([&] { return heroes.size() == 5; }));
  GameObjectPool::ReleaseWithCache("uncached", heroes[4]);
  EXPECT_EQ(Get("art/bow"), heroes[4]);
  // The caps outlive this test, and ScriptsReachThePools expects to read 60.
  CachedGameObjectPool::ResetAllMaxCachedCount(60);
}

TEST_F(PoolsTest, ACachedObjectHasOneUserHoweverOftenItWasReleased) {
  scenix::LuaEnv lua;
  lua.Run(R"(
    Pool = CS.Druv.Base.GameObjectPool
    function take(object) got[#got + 1] = object end
    function cached(kind) Pool.GetAsyncWithCache(kind, "art/hero", "", take) end
    got = {}
    cached("other")
  )",
          "test");
  const auto has = [&](int count) {
    return RunUntil([&] { return lua.Run("return #got", "test")[0].ToInt() == count; });
  };
  ASSERT_TRUE(has(1));
  // After the regular release the object is released once more: to the same kind, to another kind,
  // or to the ordinary pool. The kind "other" was used above, so it is known by then.
  for (const char* again : {"Pool.ReleaseWithCache('twice', hero)",
                            "Pool.ReleaseWithCache('other', hero)", "Pool.Release(hero)"}) {
    SCOPED_TRACE(again);
    lua.Run("got = {} cached('twice')", "test");
    ASSERT_TRUE(has(1));
    lua.Run(std::string("local hero = got[1] Pool.ReleaseWithCache('twice', hero) ") + again,
            "test");
    // Takes one object from the ordinary pool and then one from the kind. If the extra release had
    // stored hero in a second place, both requests could get the same object.
    lua.Run("got = {} Pool.GetAsync('art/hero', '', take)", "test");
    ASSERT_TRUE(has(1));
    lua.Run("cached('twice')", "test");
    ASSERT_TRUE(has(2));
    EXPECT_TRUE(lua.Run("return got[1] ~= got[2]", "test")[0].ToBool());
  }
  // The local lua ends with the test body, but game_ is a member of the fixture and would live on
  // past it.
  game_.Stop();  // before the environment
}

TEST_F(PoolsTest, AnAssetThatIsNoSceneObjectIsCopiedAndRecordedToo) {
  scenix::LuaEnv lua;
  lua.Run(R"(
    Pool, got = CS.Druv.Base.GameObjectPool, {}
    function get() Pool.GetAsync("art/motto.txt", "", function(text) got[#got + 1] = text end) end
    get() get()
  )",
          "test");
  const auto has = [&](int count) {
    return RunUntil([&] { return lua.Run("return #got", "test")[0].ToInt() == count; });
  };
  ASSERT_TRUE(has(2));
  // Both copies differ from each other and from the loaded asset, so a script that changes its
  // copy leaves the original alone. A released text is handed out again just as a scene object is.
  lua.Run(R"(
    local original = CS.Druv.Base.IOSystem_Loader.Instance.IOSystemCache["art/motto.txt"].assetObj
    assert(got[1] ~= got[2] and got[1] ~= original and got[2].text == "onward")
    assert(Pool.GetABNameViaObj(got[1]) == "art/motto.txt")
    Pool.Release(got[1])
    get()
  )",
          "test");
  ASSERT_TRUE(has(3));
  // got[3] is got[1], so these two releases bring back everything that is out. Only then may Clear
  // without force drop the cache entry.
  lua.Run("assert(got[3] == got[1]) Pool.Release(got[2]) Pool.Release(got[3]) Pool.Clear(false)",
          "test");
  EXPECT_FALSE(IOSystem_Loader::Instance()->IOSystemCache.Contains("art/motto.txt"));
  game_.Stop();  // before the environment
}

class Banner : public scenix::DataAsset {
 public:
  std::vector<std::string> words;
};
// CopyTemplate sees a Banner only as a DataAsset. Making the right type and copying its words both
// go through this registration, which runs before the tests start.
const auto kBanner = scenix::Register<Banner, scenix::DataAsset>().Field<&Banner::words>();

TEST(TemplateCopies, HaveTheContentOfTheirKindOfAsset) {
  auto* banner = scenix::Create<Banner>();
  banner->SetName("Banner");
  banner->words = {"a", "b"};
  auto* picture = scenix::Create<scenix::Texture>(3, 2);
  // The far corner of a picture 3 wide and 2 high, so a copy with swapped or smaller sides would
  // not have this pixel.
  picture->SetPixel(2, 1, {1, 0, 0, 1});
  // Holds the originals beside their copies, so that the loop at the end destroys all four.
  const Ref<scenix::Object> all[] = {CopyTemplate(*banner), CopyTemplate(*picture), banner,
                                     picture};
  EXPECT_EQ(all[0]->GetName(), "Banner(Clone)");
  EXPECT_THAT(dynamic_cast<Banner&>(*all[0]).words, ElementsAre("a", "b"));
  EXPECT_EQ(dynamic_cast<scenix::Texture&>(*all[1]).GetPixel(2, 1), picture->GetPixel(2, 1));
  for (const auto& asset : all) scenix::DestroyImmediate(asset);
}

TEST_F(PoolsTest, BattleObjectsArePooledOnceTheirKindIsSwitchedOn) {
  const auto bow = SceneObject::Create("Bow");
  const auto parent = SceneObject::Create("parent")->GetTransform();
  const auto get = [&] {
    return GameObjectPool::GetPrefabPoolGameObject(bow, PoolType::BuffFx, parent, false);
  };
  GameObjectPool::GetPrefabPool()->SetActive(PoolType::BuffFx, true);
  GameObjectPool::GetPrefabPool()->SetMaxCachedCount(PoolType::BuffFx, 1);
  const auto first = get();
  const auto second = get();
  EXPECT_EQ(first->gameObject->GetTransform()->GetParent(), parent);
  // With a cap of 1, first is stored, its second release changes nothing, and the release of
  // second pushes out first, whose object is destroyed.
  GameObjectPool::ReleasePrefabPoolGameObject(PoolType::BuffFx, first);
  GameObjectPool::ReleasePrefabPoolGameObject(PoolType::BuffFx, first);
  GameObjectPool::ReleasePrefabPoolGameObject(PoolType::BuffFx, second);
  EXPECT_FALSE(first->gameObject) << "one too many";
  EXPECT_EQ(get(), second);
  // The pool is empty again, so this one has to be a new copy.
  EXPECT_NE(get(), second);

  GameObjectPool::GetPrefabPool()->SetActive(PoolType::HudEffect, true);
  GameObjectPool::ReleasePrefabPoolGameObject(PoolType::BuffFx, second);
  // The object already lies idle in the other kind, so this release must not store it here as
  // well.
  GameObjectPool::ReleasePrefabPoolGameObject(PoolType::HudEffect, second);
  EXPECT_EQ(get(), second);
  EXPECT_NE(GameObjectPool::GetPrefabPoolGameObject(bow, PoolType::HudEffect, parent, false),
            second)
      << "two users have it";

  // One that ended, with its parent for example, doesn't come back.
  scenix::DestroyImmediate(second->gameObject);
  // Here the object ended while it was out. Further down one ends while it lies idle, and neither
  // may be handed out again.
  GameObjectPool::ReleasePrefabPoolGameObject(PoolType::BuffFx, second);
  const auto idle = get();
  GameObjectPool::ReleasePrefabPoolGameObject(PoolType::BuffFx, idle);
  scenix::DestroyImmediate(idle->gameObject);
  EXPECT_TRUE(get()->gameObject);
}

// Between two battles their bundles are unloaded; the next one brings its templates anew.
TEST_F(PoolsTest, NothingPilesUpOfTemplatesThatHaveEnded) {
  // Lowered for this test and put back in its last line, as the value is static and other tests
  // share it.
  const int32_t least = std::exchange(AssetBundleManager::MEM_UNLOAD_COUNT, 1);
  GameObjectPool::GetPrefabPool()->SetActive(PoolType::BuffFx, true);
  // Weak pointers, so that watching the infos does not keep them alive.
  std::vector<std::weak_ptr<GenericObjectPool::GameObjectInfo>> effects;
  size_t living = 0;
  for (int battle = 0; battle < 10; ++battle) {
    Ref<SceneObject> hero;
    AssetLoader::LoadAssetAsync(kHero, "", [&](const scenix::Value& asset) {
      hero = dynamic_cast<SceneObject*>(asset.As<Ref<scenix::Object>>()->Get());
    });
    ASSERT_TRUE(RunUntil([&] { return static_cast<bool>(hero); }));
    const auto stage = SceneObject::Create("stage");
    const auto get = [&](const Ref<scenix::Transform>& parent) {
      const auto effect =
          GameObjectPool::GetPrefabPoolGameObject(hero, PoolType::BuffFx, parent, false);
      effects.push_back(effect);
      return effect;
    };
    get(stage->GetTransform());  // ends with it
    // Stays out until its template has ended, while the effect after it is idle by then. The two
    // model copies below repeat both cases for PrefabObjectPool.
    const auto late = get(nullptr);
    GameObjectPool::ReleasePrefabPoolGameObject(PoolType::BuffFx, get(nullptr));
    const auto lateModel = PrefabObjectPool::Get(hero);
    PrefabObjectPool::Release(PrefabObjectPool::Get(hero), false);

    scenix::DestroyImmediate(stage);
    AssetLoader::UnloadAssetBundle(kHero, false);
    AssetBundleManager::UnloadAllUnusedBundle(100);
    // Makes sure that the unloading really ended the template. Otherwise the late releases below
    // would only store their copies again.
    ASSERT_FALSE(hero);
    GameObjectPool::ReleasePrefabPoolGameObject(PoolType::BuffFx, late);
    PrefabObjectPool::Release(lateModel, false);
    // Destroy takes effect with the frame, so the objects are counted only after it.
    scenix::FrameLoop::Step(0.1);
    // Measured after the second battle. PrefabObjectPool forgets ended templates only when it
    // meets an unknown one, so what a battle leaves behind goes during the next, and the first
    // battle has nothing to clear.
    if (battle == 1) living = scenix::ObjectTable::LivingCount();
  }
  EXPECT_EQ(scenix::ObjectTable::LivingCount(), living);
  // Ten battles make 3 effects each, 30 in all, of which no more than 3 may still live.
  EXPECT_LE(std::ranges::count_if(effects, [](const auto& effect) { return !effect.expired(); }), 3)
      << "those of the last battle";
  AssetBundleManager::MEM_UNLOAD_COUNT = least;
}

TEST_F(PoolsTest, AnEffectStartsOverForEachUser) {
  const auto flame = SceneObject::Create("Flame");
  // A duration of 10 keeps the effect running through the single step of 1, so it never ends by
  // itself here.
  flame->AddComponent<scenix::ParticleSystem>()->duration = 10;
  const auto wings = SceneObject::Create("wings");
  auto* flap = scenix::Create<scenix::AnimationClip>();
  flap->duration = 10;
  auto* states = scenix::Create<scenix::AnimatorController>();
  states->states = {{"Flap", flap}};
  wings->AddComponent<scenix::Animator>()->controller = states;
  wings->AddComponent<scenix::Animation>()->clip = flap;
  wings->GetTransform()->SetParent(flame->GetTransform());
  const auto parent = SceneObject::Create("parent")->GetTransform();
  GameObjectPool::GetPrefabPool()->SetActive(PoolType::Stay, true);
  for (int user = 0; user < 2; ++user) {
    const auto effect =
        GameObjectPool::GetPrefabPoolGameObject(flame, PoolType::Stay, parent, false);
    const auto& particles = effect->particleSystemSet.at(0);
    const auto& animator = effect->animtors.at(0);
    const auto& animation = effect->animations.at(0);
    EXPECT_TRUE(particles->IsPlaying() && animation->IsPlaying());
    EXPECT_TRUE(animator->IsActiveAndEnabled());
    // For the second user this means that particles, animator and animation were all set back,
    // since the first user let them run.
    for (const float time :
         {particles->GetTime(), animator->GetCurrentState().normalizedTime, animation->GetTime()}) {
      EXPECT_EQ(time, 0) << "user " << user;
    }
    scenix::FrameLoop::Step(1);
    EXPECT_GT(animation->GetTime(), 0);
    // Leaves the wings switched off at the release. The next user must find the animator active
    // again.
    animator->GetSceneObject()->SetActive(false);
    GameObjectPool::ReleasePrefabPoolGameObject(PoolType::Stay, effect);
  }
}

TEST_F(PoolsTest, ClearingEndsWhatIsIdleAndByForceGivesTheBundleBack) {
  const auto held = [] { return IOSystem_Loader::Instance()->IOSystemCache.Contains(kHero); };
  const auto out = Get(kHero);
  const auto idle = Get(kHero);
  GameObjectPool::Release(idle);
  GameObjectPool::Clear(false);
  scenix::FrameLoop::Step(0.1);
  EXPECT_FALSE(idle);
  EXPECT_TRUE(out && held());

  bool isAnswered = false;
  GameObjectPool::GetAsync(
      kHero, "", [&](const Ref<scenix::Object>&, bool) { isAnswered = true; }, false);
  // Force also drops the request that is still waiting, and gives up the cache entry although an
  // object is out.
  GameObjectPool::Clear(true);
  scenix::FrameLoop::Step(0.1);
  EXPECT_FALSE(isAnswered || held());
  // The pool of this object is gone. The release still hides it, but nothing keeps it for the next
  // request.
  GameObjectPool::Release(out);
  EXPECT_FALSE(out->IsActiveSelf());
  EXPECT_NE(Get(kHero), out) << "its pool is gone";
  GameObjectPool::Clear(false);
  EXPECT_TRUE(held()) << "one is out";
}

TEST_F(PoolsTest, CopiesOfATemplateAreUsedAgainWhileTheyLive) {
  const auto bow = SceneObject::Create("Bow");
  const auto first = PrefabObjectPool::Get(bow);
  PrefabObjectPool::Release(first, false);
  // The first release took the copy out of ms_Object2Pools, so this one finds no pool for it and
  // does nothing. Stored twice, it would be handed out to both requests below.
  PrefabObjectPool::Release(first, false);
  EXPECT_FALSE(first->IsActiveInHierarchy());
  EXPECT_EQ(PrefabObjectPool::Get(bow), first);
  const auto second = PrefabObjectPool::Get(bow);
  EXPECT_NE(second, first);
  PrefabObjectPool::Release(first, false);
  scenix::DestroyImmediate(first);
  // The pool drops the destroyed entry, which takes countAll from 2 to 1, and then makes a new
  // copy, which brings it back to 2.
  const auto third = PrefabObjectPool::Get(bow);
  EXPECT_TRUE(third);
  PrefabObjectPool::Release(third, false);
  // Ends third, the only idle copy. second is still out, so countAll stays at 1 and the pool is
  // kept for its return.
  PrefabObjectPool::Clear();
  scenix::FrameLoop::Step(0.1);
  EXPECT_FALSE(third);
  EXPECT_TRUE(second);
}

TEST_F(PoolsTest, ScriptsReachThePools) {
  // The script reads the cache entry without waiting, so the template has to be loaded first.
  ASSERT_TRUE(Get(kHero));
  scenix::LuaEnv().Run(R"(
    local held = CS.Druv.Base.IOSystem_Loader.Instance.IOSystemCache["art/hero"]
    assert(held.cacheTagName.ObjectPool == 1 and held.assetObj.name == "Hero")
    local Cached, Pool = CS.Druv.Base.CachedGameObjectPool, CS.Druv.Base.GameObjectPool
    assert(Cached.Cached_Type_Character == "character" and Cached.AllMaxCachedCount == 60)
    Cached.ResetAllMaxCachedCount(60)
    assert(Pool.GetABNameViaObj(nil) == nil)
    Pool.cachedPool:GetAsyncWithCache("test", "art/hero", "", function() end)
    Pool.cachedPool:Clear()
  )",
                       "test");
}

TEST_F(PoolsTest, ScriptsSeeWhatTheCachedPoolHolds) {
  scenix::LuaEnv lua;
  lua.Run(R"(Pool = CS.Druv.Base.GameObjectPool
             Pool.GetAsyncWithCache("seen", "art/hero", "", function(object) hero = object end))",
          "test");
  ASSERT_TRUE(RunUntil([&] { return lua.Run("return hero ~= nil", "test")[0].ToBool(); }));
  // The release moves the object from usedObj, which is keyed by the object, to the list
  // unusedObj. The callback added by hand is checked with no frame in between, so the load has to
  // call it at once.
  lua.Run(R"(
    local kind = Pool.cachedPool.cachedPool.seen
    assert(kind.maxCachedCount == 20 and kind.usedObj[hero].orgObjName == 'Hero(Clone)')
    Pool.ReleaseWithCache("seen", hero)
    assert(kind.usedObj.Count == 0 and kind.unusedObj[1].gameObject == hero)
    assert(kind.unusedObj[1].assetbundleName == "art/hero" and kind.unusedObj[1].refrence == 0)

    local cache = CS.Druv.Base.IOSystem_Loader.Instance
    cache:IndAddObj(cache.IOSystemCache["art/hero"].callbackCache, function(asset) heard = asset.name end)
    cache:LoadObjectByAssetbundleName("art/hero", "test")
    assert(heard == "Hero" and cache:GetCleanupTargetName() == "IOSystem_Loader")
  )",
          "test");
  game_.Stop();  // before the environment
}

TEST_F(PoolsTest, ScriptsReplaceTheStepsOfThePools) {
  // No frame passes inside the script, so the template and its pool must be there before it
  // starts.
  ASSERT_TRUE(Get(kHero));
  scenix::LuaEnv lua;
  lua.Run(R"(
    local Base, called = CS.Druv.Base, {}
    local function note(class, method) hotfix(class, method, function() called[#called + 1] = method end) end
    note(Base.ObjectPool, "Touch")
    note(Base.PrefabPool, "Get")
    note(CS.GenericObjectPool.PrefabObjPool, "Destroy")
    Base.GameObjectPool.GetAsync("art/hero", "", function() end)
    Base.PrefabObjectPool.Get(Base.IOSystem_Loader.Instance.IOSystemCache["art/hero"].assetObj)
    Base.GameObjectPool.Destroy()
    assert(table.concat(called, " ") == "Touch Get Destroy")
  )",
          "test");
  game_.Stop();  // before the environment
}

// What a restart inside the process does to the services of this client, ten times over.
TEST(Restart, EverythingWorksAsAtTheFirstStart) {
  // One game for all rounds and no fixture, because the test itself has to start and stop it.
  TestGame game({{"bundles/art/hero.template.json", R"({"name": "Hero"})"}}, "{}");
  size_t living = 0;
  for (int round = 0; round < 10; ++round) {
    ASSERT_TRUE(game.Start()) << round;
    GameObjectPool::Initialize();
    int heard = 0;
    MessageManager::AddListener("hero", MessageListener<>([&heard] { ++heard; }));
    const auto take = [](const Ref<scenix::Object>& hero, bool) {
      MessageManager::Broadcast("hero");
      // Uses the pooled copy as a template in turn, so that both pools hold something when the
      // game stops.
      PrefabObjectPool::Release(PrefabObjectPool::Get(dynamic_cast<SceneObject*>(hero.Get())),
                                false);
    };
    for (int i = 0; i < 5; ++i) GameObjectPool::GetAsync("art/hero", "", take, false);
    ASSERT_TRUE(TestGame::RunUntil([&] { return heard == 5; })) << round;
    // The listener refers to heard, which ends with this round.
    MessageManager::Clear();
    game.Stop();
    // The first round may leave things that last for the whole process, so the count to compare
    // with is taken after the second.
    if (round == 1) living = scenix::ObjectTable::LivingCount();
  }
  EXPECT_EQ(scenix::ObjectTable::LivingCount(), living);
}

}  // namespace
}  // namespace Druv::Base
