/*
 * Checks the labels from the packing of rectangles up to the drawing of a batch. The fixture makes
 * an atlas of 128 pixels a side and a style 20 pixels high. A text of eleven letters is then 110 x
 * 20, or 118 x 28 with its padding, and takes a shelf of 32 rows, so four of them fill the atlas.
 * Several tests rest on that limit: a fifth text fits only after one of the four has been let go.
 */
#include <cstring>
#include <random>

#include "engine/draw/drawing.h"
#include "world/labels/vt_text_atlas_shelf.h"
#include "world/labels/vt_text_batch_renderer.h"
#include "world/labels/vt_text_sprite.h"
#include "world/test_map.h"

namespace Vendar {
namespace {

using namespace scenix;

// The first two share a shelf of 8 rows and leave 40 columns there. Height 28 rounds up to 32 and
// opens a shelf at row 8, which has 20 columns left. The 15 wide one goes there, since 20 is
// tighter than 40, though the shelf is four times too high. At the end 24 rows are free, too few
// for 25 rounded up to 32.
TEST(NativeShelfPack, TakesTheTightestRunOnAnyShelfThatIsHighEnough) {
  NativeShelfPack pack(100, 64);
  const auto place = [&](int w, int h) { return pack.TryAlloc(w, h, 8).value().rect; };
  EXPECT_EQ(place(30, 7), (NativeIntRect{0, 0, 30, 8}));
  EXPECT_EQ(place(30, 8), (NativeIntRect{30, 0, 30, 8}));
  EXPECT_EQ(place(80, 28), (NativeIntRect{0, 8, 80, 32}));
  EXPECT_EQ(place(15, 8), (NativeIntRect{80, 8, 15, 32}));
  EXPECT_FALSE(pack.TryAlloc(10, 25, 8) || pack.TryAlloc(101, 1, 8));
}

// The fixed seed makes each run the same. The last request takes the whole area, so it succeeds
// only if the freed runs have merged and the shelves are gone.
TEST(NativeShelfPack, NeverOverlapsAndIsWholeAgainWhenAllIsFreed) {
  NativeShelfPack pack(256, 256);
  std::mt19937 random(1);
  std::vector<NativeShelfPack::Placed> placed;
  const auto freeOne = [&] {
    std::swap(placed[random() % placed.size()], placed.back());
    pack.Free(placed.back().shelf, placed.back().rect.x, placed.back().rect.w);
    placed.pop_back();
    pack.ReclaimTopEmptyShelves();
  };
  for (int i = 0; i < 3000; ++i) {
    const auto room = pack.TryAlloc(1 + random() % 60, 1 + random() % 30, 4);
    if (!room) {
      for (int n = 0; n < 10; ++n) freeOne();
      continue;
    }
    const NativeIntRect& a = room->rect;
    ASSERT_TRUE((NativeIntRect{0, 0, 256, 256}.Contains(a)));
    for (const auto& [shelf, b] : placed) {
      ASSERT_FALSE(a.x < b.xMax() && b.x < a.xMax() && a.y < b.yMax() && b.y < a.yMax());
    }
    placed.push_back(*room);
  }
  while (!placed.empty()) freeOne();
  EXPECT_TRUE(pack.TryAlloc(256, 256, 4));
}

// The default font's letters are half as wide as high: one of these texts of 11 fills a shelf.
class LabelsTest : public MapTest {
 protected:
  // Initialize reads the size for both the picture and the shelves, so it has to be set before.
  static Ref<VTTextAtlasShelf> MakeAtlas() {
    const auto atlas = Make<VTTextAtlasShelf>();
    atlas->atlasSize = 128;
    atlas->Initialize();
    return atlas;
  }
  // HeldText has no destructor, so the hold stays in the atlas when the local goes, until the key
  // is released.
  int64_t Hold(const std::string& text) {  // 0 when there is no room
    HeldText held;
    atlas->Acquire(text, style, held);
    return held.key;
  }
  // TryGetUV takes a hold when it succeeds, which is given back at once. With an unknown key,
  // Release does nothing.
  bool IsKnown(int64_t key) {
    SpriteUVNative uv;
    const bool isKnown = atlas->TryGetUV(key, uv);
    atlas->Release(key);
    return isKnown;
  }

  Ref<VTTextAtlasShelf> atlas = MakeAtlas();
  TextBakeParamsNative style = [] {
    TextBakeParamsNative made;
    made.pixelHeight = 20;
    return made;
  }();
};

TEST_F(LabelsTest, ATextIsDrawnOnceInsideItsPadding) {
  const SpriteUVNative uv = atlas->GetOrBake("abcd", style);
  EXPECT_EQ(uv.atlasRect01 * 128.f, Vector4(4, 4, 40, 20));
  int inside = 0;
  int outside = 0;
  for (int i = 0; i < 128 * 128; ++i) {
    const bool isInside = Rect{4, 4, 40, 20}.Contains({i % 128, i / 128});
    (isInside ? inside : outside) += atlas->GetAtlasRT()->GetPixel(i % 128, i / 128).r > 0;
  }
  EXPECT_GT(inside, 50);
  EXPECT_EQ(outside, 0);

  EXPECT_EQ(atlas->GetOrBake("abcd", style).atlasRect01, uv.atlasRect01);
  style.faceColor.r = 1;
  // Another face colour makes another text. The first took 4 + 40 + 4 columns, so these letters
  // begin at 48 + 4.
  EXPECT_EQ(atlas->GetOrBake("abcd", style).atlasRect01.x * 128, 52);
  // An empty text has no width to measure and gets the smallest side, 2; the height stays that of
  // the style.
  EXPECT_EQ(atlas->GetOrBake("", style).pixelSize, Vector2(2, 20));
  Step();
  // The text mesh is enabled only while it is baked, so an ordinary frame finds nothing to draw.
  EXPECT_TRUE(Drawing::GetPasses()[0].draws.empty());
}

TEST_F(LabelsTest, WhenRoomRunsShortTheTextThatWasLetGoFirstGoes) {
  std::vector<int64_t> keys;
  for (char last = '0'; last < '4'; ++last) keys.push_back(Hold(std::string("a long one") + last));
  EXPECT_EQ(Hold("a fifth one"), 0);
  EXPECT_TRUE(Logged("VT Shelf: atlas 满，回收后仍失败。"));

  atlas->AddRef(keys[0]);
  // The first text keeps one of its two holds. The third is let go before the second, and its
  // repeated release changes nothing.
  for (const int i : {0, 2, 1, 2}) atlas->Release(keys[i]);
  // With about 92% booked, MaybePreEvict drops one text, the third, and the new one starts at its
  // row 64 plus 4 of padding. A failed search would have dropped the second as well.
  EXPECT_EQ(atlas->GetOrBake("a fifth one", style).atlasRect01.y * 128, 68);
  EXPECT_TRUE(IsKnown(keys[0]) && IsKnown(keys[1]));
  EXPECT_FALSE(atlas->AddRef(keys[2]));
  EXPECT_TRUE(Logged("not found or entry is not alive."));
}

// The lookups succeed only if a key comes out the same twice, passes through a script number
// unchanged, and is shared by no two of these texts.
TEST_F(LabelsTest, ScriptsFindATextAgainByItsKey) {
  Run(R"(
    local Atlas, style, names = CS.Vendar.VTTextAtlasShelf, CS.Vendar.TextBakeParamsNative(), {}
    for i = 1, 100 do names[Atlas.MakeKey("town " .. i, style)] = i end
    for i = 1, 100 do Same(names[Atlas.MakeKey("town " .. i, style)], i) end)");
}

TEST_F(LabelsTest, ALabelOfAnEarlierAtlasLetsGoOfNoTextInTheNext) {
  const auto label = Make<SpriteRenderer>()->GetSceneObject()->AddComponent<VTTextSprite>();
  label->text = "a long one0";
  label->pixelHeight = 20;
  label->padding = 0;
  Step();
  DestroyImmediate(atlas);
  atlas = MakeAtlas();
  // This equals the label's own style, so its text has the same key in both atlases. Were the
  // label to release by key alone, the new atlas would lose a hold and the fifth text would find
  // room.
  style = {nullptr, 20, {255, 255, 255, 255}, {}, 0, false, 0};
  style.font = label->font;
  for (char last = '0'; last < '4'; ++last) EXPECT_NE(Hold(std::string("a long one") + last), 0);
  label->SetEnabled(false);
  EXPECT_EQ(Hold("a fifth one"), 0);
  EXPECT_TRUE(Logged("VT Shelf: atlas 满，回收后仍失败。"));
}

TEST_F(LabelsTest, ASpriteShowsWhatAReplacedBakeAnswers) {
  Run(R"(hotfix(CS.Vendar.VTTextAtlasShelf, "GetOrBake", function(_, text)
           local place = CS.Vendar.SpriteUVNative()
           place.pixelSize, place.worldSize = {8, 8}, {#text, 2}
           return place
         end))");
  const auto label = Make<SpriteRenderer>()->GetSceneObject()->AddComponent<VTTextSprite>();
  label->text = "abc";
  Step();
  EXPECT_EQ(label->GetTransform()->GetLocalScale(), Vector3(3, 2, 1));
}

TEST_F(LabelsTest, ASpriteHoldsTheTextThatItShowsAndNoOther) {
  const auto renderer = Make<SpriteRenderer>();
  const auto label = renderer->GetSceneObject()->AddComponent<VTTextSprite>();
  label->pixelHeight = 20;
  label->enableShaderOutline = true;
  // Nine texts pass through room for four, so the label has to let go of the old one each time.
  for (char last = '0'; last < '9'; ++last) {
    label->text = std::string("a long one") + last;
    Step();
  }
  EXPECT_EQ(renderer->GetPropertyBlock().GetVector("_AtlasRect").z * 128, 110);
  EXPECT_TRUE(Near(label->GetTransform()->GetLocalScale(), {0.55f, 0.1f, 1}));
  EXPECT_TRUE(renderer->GetSharedMaterial()->IsKeywordOn("OUTLINE_ON"));

  // These 29 letters need 290 pixels, more than the atlas is wide, so no eviction can make room.
  label->text += " that fits nowhere";
  Step(2);
  EXPECT_TRUE(Logged("VT Shelf"));
  EXPECT_EQ(label->GetTransform()->GetLocalScale().x, 0);
  DestroyImmediate(atlas);
  label->MarkDirty();
  Step(2);
  EXPECT_TRUE(Logged("VTTextAtlasShelf.Instance not found."));
}

// The fourth label reuses the first one's slot with a new number in y, which is how the old handle
// is known to be stale.
TEST_F(LabelsTest, ABatchDrawsItsLabelsAtOnceAndHandlesFollowThem) {
  Create<Shader>("VT/VTAtlas-InstancedUnlit");
  const auto batch = Make<VTTextBatchRenderer>();
  batch->maxCapacity = 3;
  Give("batch", batch);
  Run(R"(
    function Add(x, pivot) return batch:AddInstance({0, 0, 1, 1}, {200, 50}, {x, 2, 3}, {1, 1, 1, 1}, 0, pivot) end
    local first, second, third = Add(1), Add(2), Add(3, {0, 1})
    assert(batch:RemoveInstance(first) and not batch:RemoveInstance(first))
    assert(batch:UpdateTransform(third, {7, 8, 9}, {100, 100}, 1.5, 4))
    fourth = Add(4)
    assert(fourth.x == first.x and fourth.y == 2 and not batch:UpdateColor(first, {0, 0, 0, 0}))
    Add(5)
    Step(2))");
  EXPECT_TRUE(Logged("only 3 of 4 labels are drawn"));
  ASSERT_EQ(Drawing::GetSubmitted().size(), 1u);
  EXPECT_EQ(Drawing::GetSubmitted()[0].instances, 3);
  Vector4 records[12];
  ASSERT_EQ(batch->material->GetBuffer("InstanceCBuffer")->size(), sizeof(records));
  std::memcpy(records, batch->material->GetBuffer("InstanceCBuffer")->data(), sizeof(records));
  // Removing the first label put the third in its place, so the records run third, second, fourth,
  // with four vectors to each. A size of 100 pixels is stored as 1 unit.
  EXPECT_EQ(records[0], Vector4(7, 8, 1, 1));
  EXPECT_EQ(records[3], Vector4(0, 1, 1.5f, 4));
  EXPECT_EQ(records[8], Vector4(4, 2, 2, 0.5f));
  EXPECT_EQ(records[11], Vector4(0.5f, 0.5f, 0, 0));
  Run("batch.enabled = false assert(not batch:IsValid(fourth) and not pcall(Add, 1) and "
      "batch.AliveCount == 0)");
}

}  // namespace
}  // namespace Vendar
