#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "assets/bundles/test_game.h"
#include "core/runtime/message_manager.h"
#include "engine/asset/asset_bundle.h"
#include "engine/frame/frame_loop.h"
#include "engine/object/object_table.h"
#include "pools/game_object_pool.h"
#include "pools/io_system_loader.h"
#include "pools/load_game_object_loader.h"
#include "pools/prefab_object_pool.h"

namespace Druv::Base {
namespace {

using scenix::Ref;
using scenix::SceneObject;
using testing::ElementsAre;

class PoolsTest : public testing::Test {
 protected:
  static constexpr char kHero[] = "art/hero";

  void SetUp() override {
    ASSERT_TRUE(game_.Start());
    GameObjectPool::Initialize();
  }

  static Ref<SceneObject> Get(const std::string& bundle, bool* fromCache = nullptr) {
    std::optional<Ref<scenix::Object>> answer;
    GameObjectPool::GetAsync(
        bundle, "",
        [&](const Ref<scenix::Object>& object, bool cached) {
          answer = object;
          if (fromCache != nullptr) *fromCache = cached;
        },
        false);
    EXPECT_FALSE(answer);
    EXPECT_TRUE(TestGame::RunUntil([&] { return answer.has_value(); }));
    return dynamic_cast<SceneObject*>(answer->Get());
  }

  TestGame game_{{{"bundles/art/hero.template.json", R"({"name": "Hero"})"},
                  {"bundles/art/bow.template.json", R"({"name": "Bow"})"}}};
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
  EXPECT_NE(Get(kHero), hero);

  GameObjectPool::Release(hero);
  scenix::DestroyImmediate(hero);
  EXPECT_TRUE(Get(kHero));
  EXPECT_FALSE(Get("art/nobody"));
}

TEST_F(PoolsTest, ATemplateThatWasDestroyedIsLoadedAgainForAllWhoWait) {
  const auto hero = Get(kHero);
  GameObjectPool::Release(hero);
  for (const auto& bundle : scenix::AssetBundle::AllLoaded()) {
    for (const auto& asset : bundle->LoadAllAssets()) {
      if (asset->GetName() == "Hero") scenix::DestroyImmediate(asset);
    }
  }
  int answers = 0;
  for (int i = 0; i < 3; ++i) {
    GameObjectPool::GetAsync(
        kHero, "", [&](const Ref<scenix::Object>& object, bool) { answers += object ? 1 : 0; },
        false);
  }
  EXPECT_TRUE(TestGame::RunUntil([&] { return answers == 3; }));
}

TEST_F(PoolsTest, TagsShareAnAssetUntilTheLastIsGone) {
  const auto loader = IOSystem_Loader::Instance();
  std::vector<std::string> order;
  const auto note = [&order](const char* name) {
    return [&order, name](const scenix::Value& asset) {
      order.push_back(asset.IsNone() ? "none" : name);
    };
  };
  loader->LoadAssetAsync(kHero, "", note("first"), "a");
  loader->LoadAssetAsync(
      kHero, "", [](const scenix::Value&) { throw scenix::Error("bad"); }, "a");
  loader->LoadAssetAsync(kHero, "", note("third"), "a");
  ASSERT_TRUE(TestGame::RunUntil([&] { return order.size() == 2; }));
  EXPECT_THAT(order, ElementsAre("third", "first"));

  loader->LoadAssetAsync(kHero, "", note("other tag"), "b");
  ASSERT_TRUE(TestGame::RunUntil([&] { return order.size() == 3; }));
  loader->UnloadAssetBundle(kHero, "a", true);
  loader->UnloadAssetBundle(kHero, "a", true);
  loader->UnloadAssetBundle(kHero, "a", true);
  loader->LoadAssetAsync(kHero, "", note("still there"), "b");
  EXPECT_EQ(order.size(), 3u);
  loader->InitCheckLoader();
  EXPECT_EQ(order.back(), "still there");
}

TEST_F(PoolsTest, AHolderGetsNothingAfterItsEnd) {
  auto holder = std::make_shared<BaseLoadGameObject_Loader>();
  const auto parent = SceneObject::Create("parent")->GetTransform();
  int calls = 0;
  const auto count = [&calls](const Ref<scenix::Object>&) { ++calls; };
  for (const bool own : {true, false}) {
    holder->LoadResource(kHero, "", count, parent, "test", own);
    holder->Dispose();
    Get("art/bow");
    EXPECT_EQ(parent->GetChildCount(), 0u);
    EXPECT_EQ(calls, 0);
    holder->LoadResource(kHero, "", count, parent, "test", own);
    EXPECT_TRUE(TestGame::RunUntil([&] { return calls == 1; }));
    EXPECT_EQ(holder->gameObject->GetTransform()->GetParent(), parent);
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
  ASSERT_TRUE(TestGame::RunUntil([&] { return heroes.size() == 3; }));
  for (const auto& hero : std::vector(heroes)) GameObjectPool::ReleaseWithCache("test", hero);
  GameObjectPool::GetAsyncWithCache("test", kHero, "", take, false);
  ASSERT_EQ(heroes.size(), 4u) << "an idle one comes inside the call";
  EXPECT_EQ(heroes[3], heroes[1]) << "the first was evicted, so the second is the oldest";
  CachedGameObjectPool::ResetAllMaxCachedCount(60);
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
  GameObjectPool::ReleasePrefabPoolGameObject(PoolType::BuffFx, first);
  GameObjectPool::ReleasePrefabPoolGameObject(PoolType::BuffFx, first);
  GameObjectPool::ReleasePrefabPoolGameObject(PoolType::BuffFx, second);
  EXPECT_FALSE(first->gameObject) << "one too many";
  EXPECT_EQ(get(), second);
  EXPECT_NE(get(), second);
}

// What a restart inside the process does to the services of this client, ten times over.
TEST(Restart, EverythingWorksAsAtTheFirstStart) {
  TestGame game({{"bundles/art/hero.template.json", R"({"name": "Hero"})"}}, "{}");
  size_t living = 0;
  for (int round = 0; round < 10; ++round) {
    ASSERT_TRUE(game.Start()) << round;
    GameObjectPool::Initialize();
    int heard = 0;
    MessageManager::AddListener("hero", MessageListener<>([&heard] { ++heard; }));
    const auto take = [](const Ref<scenix::Object>& hero, bool) {
      MessageManager::Broadcast("hero");
      PrefabObjectPool::Release(PrefabObjectPool::Get(dynamic_cast<SceneObject*>(hero.Get())),
                                false);
    };
    for (int i = 0; i < 5; ++i) GameObjectPool::GetAsync("art/hero", "", take, false);
    ASSERT_TRUE(TestGame::RunUntil([&] { return heard == 5; })) << round;
    MessageManager::Clear();
    game.Stop();
    if (round == 1) living = scenix::ObjectTable::LivingCount();
  }
  EXPECT_EQ(scenix::ObjectTable::LivingCount(), living);
}

}  // namespace
}  // namespace Druv::Base
