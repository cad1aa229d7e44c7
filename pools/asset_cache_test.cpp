/*
 * Tests the asset cache through IOSystem_Loader and through AssetLoader_Loader handles, on a small
 * test game with one local bundle and one from a server. Callbacks note their results in
 * `answers_`, and Answers steps the game until enough have come, then empties the list for the
 * next part of the test. The tests fix that requests are counted by tag, that answers come newest
 * first on a later step, and that callbacks may throw, ask again or clean everything up.
 */
#include <functional>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "assets/bundles/asset_bundle_manager.h"
#include "assets/bundles/test_game.h"
#include "core/runtime/static_cleanup.h"
#include "engine/asset/asset_bundle.h"
#include "pools/asset_loader_loader.h"
#include "pools/io_system_loader.h"

namespace Druv::Base {
namespace {

using scenix::Value;
using testing::ElementsAre;
using Handle = AssetLoader_Loader::Handle;

class AssetCache : public testing::Test {
 protected:
  static constexpr char kStory[] = "story.txt";

  void SetUp() override { ASSERT_TRUE(game_.Start()); }

  // Notes the name, or "none" when the asset isn't there.
  std::function<void(const Value&)> Note(const std::string& name) {
    return
        [this, name](const Value& asset) { answers_.push_back(asset.IsAbsent() ? "none" : name); };
  }
  AssetLoader_Loader::Callback NoteHandle(const std::string& name) {
    return [note = Note(name)](const Handle& handle) { note(handle->asset); };
  }
  std::vector<std::string> Answers(size_t count) {
    // A failed wait is noted but doesn't stop the test, so the caller then gets a list that is too
    // short.
    EXPECT_TRUE(TestGame::RunUntil([&] {
      IOSystem_Loader::Instance()->InitCheckLoader();
      return answers_.size() >= count;
    }));
    return std::exchange(answers_, {});
  }
  // Destroys the asset behind the cache's back, without unloading its bundle. The engine's name
  // for it has no extension, unlike `kStory`.
  static void DestroyStory() {
    for (const auto& bundle : scenix::AssetBundle::AllLoaded()) {
      for (const auto& asset : bundle->LoadAllAssets()) {
        if (asset->GetName() == "story") scenix::DestroyImmediate(asset);
      }
    }
  }

  TestGame game_{{{"bundles/story.txt", "once"}, {"bundles/late/end.txt", "the end"}},
                 R"({"onlyOnServer": ["late/"]})"};
  std::vector<std::string> answers_;
};

TEST_F(AssetCache, TagsShareAnAssetUntilTheLastIsGone) {
  const auto cache = IOSystem_Loader::Instance();
  cache->LoadAssetAsync(kStory, "", Note("first"), "a");
  cache->LoadAssetAsync(
      kStory, "", [](const Value&) { throw scenix::Error("bad"); }, "a");
  cache->LoadAssetAsync(kStory, "", Note("third"), "a");
  // Newest first, and the throw of the second callback doesn't keep the first from its answer.
  EXPECT_THAT(Answers(2), ElementsAre("third", "first"));

  cache->LoadAssetAsync(kStory, "", Note("other tag"), "b");
  EXPECT_THAT(Answers(1), ElementsAre("other tag"));
  // One unload for each of the three loads under "a", the throwing one included. The load under
  // "b" still holds the asset.
  for (int i = 0; i < 3; ++i) cache->UnloadAssetBundle(kStory, "a", true);
  cache->LoadAssetAsync(kStory, "", Note("still there"), "b");
  // Even an asset that is there already is answered only by the next InitCheckLoader.
  EXPECT_TRUE(answers_.empty());
  cache->InitCheckLoader();
  EXPECT_THAT(answers_, ElementsAre("still there"));
}

TEST_F(AssetCache, WhatFailedIsTriedAgainForWhoAsksAgain) {
  const auto cache = IOSystem_Loader::Instance();
  game_.misbehave = [](const auto&) { return scenix::TestServer::Answer{.status = 404}; };
  cache->LoadAssetAsync(
      "late/end.txt", "",
      [&](const Value& asset) {
        Note("first")(asset);
        // Asked while the failure is being delivered: the new request must get its own answer and
        // not be lost with the failed one.
        cache->LoadAssetAsync("late/end.txt", "", Note("asked in the answer"), "a");
      },
      "a");
  EXPECT_THAT(Answers(2), ElementsAre("none", "none"));
  game_.misbehave = nullptr;
  cache->LoadAssetAsync("late/end.txt", "", Note("end"), "a");
  EXPECT_THAT(Answers(1), ElementsAre("end"));
  cache->LoadAssetAsync("", "", Note("without a name"), "a");
  EXPECT_THAT(Answers(1), ElementsAre("none"));
}

TEST_F(AssetCache, AnAssetThatWasDestroyedIsLoadedAgain) {
  const auto first = std::make_shared<AssetLoader_Loader>(kStory, "a");
  const auto second = std::make_shared<AssetLoader_Loader>(kStory, "a");
  first->Load(NoteHandle("first"));
  second->Load(NoteHandle("second"));
  Answers(2);
  DestroyStory();
  // Nobody disposed the handle; it isn't ready because a destroyed asset counts as absent.
  EXPECT_FALSE(first->HasReady());
  first->Load(NoteHandle("first"));
  EXPECT_THAT(Answers(1), ElementsAre("first"));
  second->Load(NoteHandle("second"));
  EXPECT_THAT(Answers(1), ElementsAre("second"));
}

TEST_F(AssetCache, AHandleOfTheLastStartGivesNothingBack) {
  const auto old = std::make_shared<AssetLoader_Loader>(kStory, "a");
  old->Load(NoteHandle("old"));
  EXPECT_THAT(Answers(1), ElementsAre("old"));
  game_.Stop();
  ASSERT_TRUE(game_.Start());
  const auto handle = std::make_shared<AssetLoader_Loader>(kStory, "a");
  handle->Load(NoteHandle("new"));
  EXPECT_THAT(Answers(1), ElementsAre("new"));
  // The old handle's lender went with the last start, so its Dispose must not lower the count that
  // the new handle raised to 1.
  old->Dispose();
  EXPECT_EQ(AssetBundleManager::GetLoadState(kStory)->m_ReferencedCount, 1);
}

TEST_F(AssetCache, AHandleAnswersEachRequestOnce) {
  // The pending request holds the handle, so this one is answered although no variable keeps it.
  std::make_shared<AssetLoader_Loader>(kStory, "a")->Load(NoteHandle("nobody holds it"));
  const auto handle = std::make_shared<AssetLoader_Loader>(kStory, "a");
  handle->Load(NoteHandle("given up"));
  handle->Dispose();
  handle->Load(NoteHandle("overtaken"));
  handle->Load(NoteHandle("latest"));
  // Four loads, two answers: Dispose dropped "given up", and "latest" took over the request of
  // "overtaken".
  EXPECT_THAT(Answers(2), ElementsAre("latest", "nobody holds it"));

  // At once from now on, also when the answer ends what it is called from.
  const std::string name = "a name that is too long to lie inside of the text object";
  handle->Load([this, name](const Handle& loader) {
    loader->Dispose();
    answers_.push_back(name);
  });
  EXPECT_THAT(answers_, ElementsAre(name));
  EXPECT_FALSE(handle->HasReady());
}

TEST_F(AssetCache, AnAnswerMayAskAgainOrRestartTheGame) {
  IOSystem_Loader::Instance()->LoadAssetAsync(kStory, "", Note("story"), "a");
  Answers(1);
  std::function<void(const Value&)> again = [&](const Value& asset) {
    Note("again")(asset);
    IOSystem_Loader::Instance()->LoadAssetAsync(kStory, "", again, "a");
  };
  IOSystem_Loader::Instance()->LoadAssetAsync(kStory, "", Note("lost"), "a");
  IOSystem_Loader::Instance()->LoadAssetAsync(kStory, "", again, "a");
  // One pass answers what was waiting when it began. What `again` asks for meanwhile waits for the
  // next pass, else this would never end.
  IOSystem_Loader::Instance()->InitCheckLoader();
  EXPECT_THAT(answers_, ElementsAre("again", "lost"));
  IOSystem_Loader::Instance()->LoadAssetAsync(
      kStory, "", [](const Value&) { StaticVariableCleanupManager::CleanupAll(); }, "a");
  IOSystem_Loader::Instance()->InitCheckLoader();
  // The request left by `again` must not be answered once the cleanup has run, so the count stays
  // at two.
  EXPECT_EQ(answers_.size(), 2u);
}

}  // namespace
}  // namespace Druv::Base
