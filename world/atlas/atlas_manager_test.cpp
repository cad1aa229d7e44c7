/*
 * Runs the manager against a simulated game, both through requests that load sprites and through
 * sprites handed to it directly. Requests gather their answers in `results`, and the tests run the
 * game until enough have come; direct puts leave their sprite in `proxy`. What happened is then
 * read from pixel colors, reference counts and the log lines taken since the last look. A count of
 * -1 stands for an id without an entry, and 0 for an entry that is in a page but may be evicted.
 */
#include <set>

#include "assets/bundles/asset_loader.h"
#include "core/runtime/static_cleanup.h"
#include "engine/lua/lua_env.h"
#include "world/atlas/test_atlas.h"

namespace Vendar::DynamicAtlas {
namespace {

using scenix::GraphicsFormat;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

class AtlasTest : public TestAtlas {
 protected:
  void Ask(int id, const char* name) {
    Manager::GetSpriteCsWithResult(
        id, name, [this](const SpriteAcquireResult& result) { results.push_back(result); });
  }
  // `count` is the total since the test began, not the number of new answers.
  bool Await(size_t count) {
    return game.RunUntil([&] { return results.size() >= count; });
  }
  // Each call overwrites `proxy`, and a failed one leaves it null. A test that needs an earlier
  // sprite must keep its own copy.
  bool Put(int id, Sprite source) { return atlas->AcquireFromSprite(source, id, proxy, "name"); }

  std::vector<SpriteAcquireResult> results;
  Sprite proxy;
};

TEST_F(AtlasTest, RequestsShareALoadAndEachGetsAReferenceAndASpriteOfItsOwn) {
  Manager::Open(false);
  // Throws on purpose: the next receiver in line for the same load must still get its answer. Its
  // reference counts too, which makes three for id 1 below.
  Manager::GetSpriteCS(1, "red", [](Sprite) { throw scenix::Error("a careless receiver"); });
  Ask(1, "red");
  Ask(2, "green");
  ASSERT_TRUE(Await(2));
  Ask(1, "red");
  // No waiting here: the sprite is in a page by now, so the answer came inside the call.
  ASSERT_EQ(results.size(), 3u);
  // The two loads may end in either order. Sorting by green puts both reds first and the green one
  // last.
  std::ranges::stable_sort(results, {},
                           [](const auto& result) { return ColorOf(result.sprite).g; });
  EXPECT_TRUE(results[0].usedAtlas && results[1].usedAtlas && results[2].usedAtlas);
  EXPECT_NE(results[0].sprite, results[1].sprite);
  EXPECT_EQ(results[0].sprite->texture, results[2].sprite->texture);
  EXPECT_EQ(ColorOf(results[1].sprite), kRed);
  EXPECT_EQ(ColorOf(results[2].sprite), kGreen);
  EXPECT_EQ(Pins(1), 3);
  // Five releases against three references: the count stops at zero instead of going below, and an
  // unknown id does no harm.
  for (int i = 0; i < 5; ++i) atlas->ReleaseById(1);
  atlas->ReleaseById(99);
  EXPECT_EQ(Pins(1), 0);
}

TEST_F(AtlasTest, TheLoadedPictureLeavesMemoryAndWhoHoldsItLosesNothing) {
  Sprite loaded;
  Druv::Base::AssetLoader::LoadAssetAsync(
      "red", "", [&](const scenix::Value& asset) { loaded = scenix::FromValue<Sprite>(asset); });
  ASSERT_TRUE(game.RunUntil([&] { return bool(loaded); }));
  Manager::Open(false);
  for (const int id : {1, 2}) {
    // The ids 1 and 2 double as the number of answers to wait for.
    Ask(id, "red");
    ASSERT_TRUE(Await(id));
    EXPECT_EQ(ColorOf(results.back().sprite), kRed);
    EXPECT_FALSE(loaded->texture->IsInMemory());
  }
  // Reading the color works although the texture had left memory, so whoever holds the loaded
  // sprite still sees its pixels.
  EXPECT_EQ(ColorOf(loaded), kRed);

  loaded->texture->SetPixel(4, 4, kGreen);  // which the bundle couldn't give back
  Ask(3, "red");
  ASSERT_TRUE(Await(3));
  EXPECT_EQ(ColorOf(loaded), kGreen);
}

TEST_F(AtlasTest, ReleasedSpritesDontPileUp) {
  Manager::Open(false);
  ASSERT_TRUE(Put(1, Source(8, 8)));
  const auto leftByRounds = [&] {
    std::set<Sprite> sprites;
    for (int round = 0; round < 1000; ++round) {
      Sprite sprite;
      EXPECT_TRUE(atlas->TryAcquireById(1, sprite) && ColorOf(sprite) == kRed);
      sprites.insert(sprite);
      atlas->ReleaseById(1);
    }
    return std::ranges::count_if(sprites, [](Sprite sprite) { return bool(sprite); });
  };
  // The first reference stands, so the count is 2 whenever a sprite is made, and the limit is 2 +
  // 8 = 10. The list is looked through at 20 sprites: the one from Put and 19 from the rounds. The
  // twentieth round's sprite then becomes the shared one, and later rounds get it again, which
  // leaves exactly 20.
  EXPECT_LE(leftByRounds(), 20);
  EXPECT_TRUE(proxy);  // its reference stood all the while
  atlas->ReleaseById(1);
  EXPECT_FALSE(proxy);
  // Without the standing reference, each round's release brings the count to zero and ends that
  // round's sprite.
  EXPECT_EQ(leftByRounds(), 0);
}

TEST_F(AtlasTest, WhatCantGoInComesAsItIsAndWhatCantBeHadAsNone) {
  Ask(1, "red");  // while it is closed
  ASSERT_TRUE(Await(1));
  Manager::Open(false);
  Ask(2, "plain");
  ASSERT_TRUE(Await(2));
  Ask(3, "");
  Ask(4, "pictures/red.png");
  ASSERT_TRUE(Await(4));
  for (size_t i = 0; i < 4; ++i) {
    EXPECT_FALSE(results[i].usedAtlas);
    // The first two come as loaded, outside any page; the other two could not be loaded and come
    // as null.
    EXPECT_EQ(bool(results[i].sprite), i < 2);
  }
  EXPECT_THAT(TakeLines(),
              ElementsAre(HasSubstr("Rejected 'red' (assetId=1)"), HasSubstr("Rejected 'plain'"),
                          HasSubstr("assetName is null or empty"),
                          HasSubstr("LoadAsset failed: assetName=pictures/red.png, id=4")));
}

TEST_F(AtlasTest, APageIsLockedToItsFirstFormatAndTakesWholeBlocks) {
  Manager::Open(false);
  // 10 is not a multiple of 4. The page is made before the size is checked, so even this refused
  // picture locks it to its format, and that is why the next one is turned away.
  EXPECT_FALSE(Put(1, Source(10, 8)));
  EXPECT_FALSE(Put(1, Source(8, 8, GraphicsFormat::RGBA_DXT5_UNorm)));
  EXPECT_FALSE(Put(1, Source(8, 8, GraphicsFormat::RGBA_PVRTC4_UNorm)));
  EXPECT_THAT(
      TakeLines(),
      ElementsAre(
          HasSubstr("multiple of 4. Got 10x8"),
          HasSubstr("Block 4 already locked to format RGBA_DXT5_SRGB, reject RGBA_DXT5_UNorm."),
          HasSubstr("RGBA_PVRTC4_UNorm not supported for sampling")));
  EXPECT_TRUE(Put(1, Source(12, 6, GraphicsFormat::RGBA_ASTC6X6_SRGB)));
  // The side is rounded down to whole blocks of 6.
  EXPECT_EQ(proxy->texture->GetWidth(), 60);
}

TEST_F(AtlasTest, ADeviceThatCantCopyDrawsAnyFormatUpToTheLargestSize) {
  scenix::DeviceProfile device = scenix::Device::Profile();
  device.textureCopy = 0;
  // Must come before Open, which asks the device once and keeps the answer.
  scenix::Device::SetProfile(device);
  atlas->maxSize = 1024;
  Manager::Open(false);
  // 810,000 pixels, one over the limit. This refusal logs nothing, as the empty log at the end
  // confirms.
  EXPECT_FALSE(Put(1, Source(900, 900)));
  EXPECT_TRUE(Put(1, Source(900, 899)));

  const Sprite source = Source(5, 7, GraphicsFormat::R8G8B8A8_SRGB);
  source->texture->SetPixel(1, 2, kGreen);
  source->texture->MakeUnreadable();
  source->rect = {1, 2, 3, 4};
  source->pivot = {0, 1};
  source->pixelsPerUnit = 0;
  source->border = {1, 0, 1, 0};
  ASSERT_TRUE(Put(2, source));
  // The first picture takes x from 0 to 899, so this one lies at (900, 0), and its part at (1, 2)
  // ends up at (901, 2). The zero pixels per unit become 100.
  EXPECT_EQ(proxy->rect, (scenix::Rect{901, 2, 3, 4}));
  EXPECT_EQ(proxy->texture->GetPixel(901, 2), kGreen);
  EXPECT_EQ(std::tuple(proxy->pivot, proxy->pixelsPerUnit, proxy->border),
            std::tuple(source->pivot, 100.0f, source->border));
  // Drawing into the page has to put back the target that was active before, here none.
  EXPECT_FALSE(scenix::RenderTarget::GetActive());
  EXPECT_THAT(TakeLines(), IsEmpty());
}

TEST_F(AtlasTest, OnlyEntriesWithoutReferencesMakeRoom) {
  atlas->SetDebugInfoEnabled(true);
  Manager::Open(false);
  for (int id = 1; id <= 12; ++id) ASSERT_TRUE(Put(id, Source(16, 16)));
  const Sprite twelfth = proxy;
  for (const int id : {11, 12}) atlas->ReleaseById(id);
  // The page holds 16 of these. Four free places are 0.25, above the threshold of 0.2, so nothing
  // is evicted and 12 keeps its place and name.
  ASSERT_TRUE(Put(13, Source(16, 16)));  // with a quarter free
  EXPECT_EQ(Pins(12), 0);
  EXPECT_TRUE(atlas->CheckAssetIdConflict(12, "another"));
  // Three free places are 0.1875, so one entry goes beforehand. It is 12 and not 11: of the two,
  // the one released last goes first.
  ASSERT_TRUE(Put(14, Source(16, 16)));  // with less than a fifth
  EXPECT_EQ(std::pair(Pins(11), Pins(12)), std::pair(0, -1));
  EXPECT_FALSE(twelfth || atlas->GetAssetNameById(12));

  atlas->enablePreEvictOnLowFree = false;
  // 15 to 17 fill the last three places. 18 finds none, and the burst can evict only 11, which is
  // enough for the second try.
  for (int id = 15; id <= 18; ++id) ASSERT_TRUE(Put(id, Source(16, 16, kBlocks, kGreen))) << id;
  EXPECT_EQ(Pins(11), -1);
  EXPECT_EQ(ColorOf(proxy), kGreen);
  // All 16 places now hold entries with references, so nothing can be evicted and the put fails.
  EXPECT_FALSE(Put(19, Source(16, 16)));
  for (int id = 1; id <= 8; ++id) atlas->ReleaseById(id);
  EXPECT_TRUE(Put(19, Source(16, 16)));
  EXPECT_EQ(std::pair(Pins(2), Pins(3)), std::pair(0, -1));  // six went
}

TEST_F(AtlasTest, DisablingItAnswersWhoWaitsAndItCanBeOpenedAgain) {
  Manager::Open(true);
  ASSERT_TRUE(Put(1, Source(8, 8)));
  const auto page = proxy->texture;
  Ask(2, "red");
  // The second manager destroys its own object. Its OnDisable must leave the first one's pages and
  // visibility manager alone.
  scenix::SceneObject::Create("Second")->AddComponent<Manager>();
  Step();
  EXPECT_TRUE(proxy && Manager::IsVisibilityManagerEnabled());
  Ask(3, "green");
  atlas->SetEnabled(false);
  // Checked without waiting, since the answers come inside the call that disables the manager.
  EXPECT_EQ(results.size(), 2u);
  EXPECT_FALSE(results.back().sprite || proxy || page || Manager::IsOpen());

  atlas->SetEnabled(true);
  EXPECT_FALSE(Manager::IsOpen() || Manager::IsVisibilityManagerEnabled());
  Manager::Open(false);
  EXPECT_FALSE(atlas->TryAcquireById(1, proxy));
  EXPECT_TRUE(Put(1, Source(8, 8)));
}

TEST_F(AtlasTest, ARestartAnswersWhoWaitsAlsoWithoutAManager) {
  scenix::DestroyImmediate(atlas);
  // Shared with the callback, which sits in a static list and so must not depend on this test's
  // locals.
  const auto answers = std::make_shared<std::vector<Sprite>>();
  Manager::GetSpriteCS(1, "red", [answers](Sprite sprite) { answers->push_back(sprite); });
  Druv::Base::StaticVariableCleanupManager::CleanupAll();
  // One answer, and it is null.
  EXPECT_EQ(*answers, std::vector<Sprite>(1));
}

TEST_F(AtlasTest, ScriptsAskByIdsOfTheirOwnOrByNames) {
  scenix::LuaEnv scripts;
  scripts.Run(R"(
    Atlas = CS.Vendar.DynamicAtlas.DynamicAtlasManager
    Atlas.Open(false)
    Atlas.GetSprite(1, nil, nil, function(sprite) none = sprite == nil end)
    Atlas.GetSprite(Atlas.GetEnsureAssetId("red", nil), nil, "red", function(sprite) width = sprite.rect.width end))");
  ASSERT_TRUE(game.RunUntil([&] { return scripts.GetGlobals().Get<int>("width") == 8; }));
  scripts.Run(R"(
    local isThere, sprite = Atlas.Instance:TryAcquireByName("red")
    assert(none and isThere and sprite.pixelsPerUnit == 100))");
  // One reference from GetSprite and one from TryAcquireByName, so both ways of naming the sprite
  // lead to the same id.
  EXPECT_EQ(Pins("red"), 2);
  // 5381 * 33 ^ 'a' and 5381 * 33 ^ 'b' in the two lanes, 5381 * 33 ^ 'c' and 5381 of the bundle.
  EXPECT_EQ(Manager::GetEnsureAssetId("ab", "c"),
            int((177604u + 177607u * 1566083941u) ^ ((177606u + 5381u * 1566083941u) * 397u)));
}

}  // namespace
}  // namespace Vendar::DynamicAtlas
