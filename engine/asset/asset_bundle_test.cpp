/*
 * Tests bundles from packing to unloading, with real files, worker threads and frames that are run
 * by hand. Most tests pack a few contents with PackBundle, load the bytes from a file or from
 * memory, and compare the assets and the recorded log lines. Link, whose bytes spell a reference,
 * shows how assets find each other within a bundle and across bundles. log_.Take() is used to
 * check what was logged up to that point, so its place among the loads matters.
 */
#include "engine/asset/asset_bundle.h"

#include <algorithm>
#include <span>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/asset/asset_maker.h"
#include "engine/asset/bundle_file.h"
#include "engine/base/file.h"
#include "engine/base/log_recorder.h"
#include "engine/base/test_folder.h"
#include "engine/frame/frame_loop.h"
#include "engine/object/register.h"
#include "engine/scene/scenes.h"

namespace scenix {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

BundleContent Text(const std::string& name, std::string_view text) {
  return {std::string(asset_kind::kText), name, Bytes(text.begin(), text.end())};
}

const std::vector<BundleContent> kScripts = {Text("main", "return 1"), Text("ui/shop", "return 2"),
                                             Text("empty", "")};

// An asset that refers to another one, by the reference that its bytes spell.
class Link final : public Asset {
 public:
  Ref<Object> target;
};
const auto kLinkClass = Register<Link, Asset>().Field<&Link::target>();
// The target is looked up while the Link is still being made, and `made` isn't called. A ring of
// such links therefore can't close, unlike one of data assets.
Object* MakeLink(StoredAsset stored) {
  Link* link = Create<Link>();
  link->target = stored.assets(std::string(stored.bytes.begin(), stored.bytes.end()));
  return link;
}
const bool kLink = RegisterAssetMaker("link", {nullptr, &MakeLink});
BundleContent LinkTo(const std::string& name, std::string_view reference) {
  return {"link", name, Bytes(reference.begin(), reference.end())};
}

BundleContent Stored(std::string_view kind, const std::string& name, std::string_view text) {
  return {std::string(kind), name, Bytes(text.begin(), text.end())};
}

// Runs frames until all requests are done; none may be done by its start.
template <class... Request>
void Await(const Request&... requests) {
  // A request may only become done within a frame, even if a worker has long read its bytes. The
  // first check catches one that is done at once.
  ASSERT_FALSE((requests->IsDone() || ...));
  while (!(requests->IsDone() && ...)) FrameLoop::Step(0);
}

class AssetBundleTest : public testing::Test {
 protected:
  // Loads that a test leaves behind must not finish during the next one.
  ~AssetBundleTest() override { FrameLoop::Reset(); }

  std::string Write(const std::string& name, std::span<const uint8_t> bytes) {
    const std::string path = folder_ / name;
    WriteFileAtomic(path, bytes);
    return path;
  }
  static std::string TextOf(const Ref<Object>& asset) {
    // The cast to a reference throws for an asset of another type, which fails the test.
    return dynamic_cast<TextAsset&>(*asset).GetText();
  }

  const TestFolder folder_;
  LogRecorder log_;
};

TEST_F(AssetBundleTest, LoadsInTheBackgroundInTheOrderOfPacking) {
  const PackedBundle packed = PackBundle("scripts", kScripts);
  const std::string path = Write("scripts", packed.bytes);
  const auto creation = AssetBundle::LoadFromFileAsync(path, packed.checksum);
  Await(creation);
  const Ref<AssetBundle> bundle = creation->GetBundle();
  ASSERT_TRUE(bundle);
  EXPECT_EQ(bundle->GetName(), "scripts");
  EXPECT_THAT(bundle->GetAssetNames(), ElementsAre("main", "ui/shop", "empty"));

  const auto one = bundle->LoadAssetAsync("ui/shop");
  const auto all = bundle->LoadAllAssetsAsync();
  // Names are matched whole: "shop" doesn't find "ui/shop", and that is no error to log.
  const auto none = bundle->LoadAssetAsync("shop");
  Await(one, all, none);
  EXPECT_EQ(TextOf(one->GetAsset()), "return 2");
  EXPECT_FALSE(none->GetAsset());
  ASSERT_EQ(all->GetAllAssets().size(), 3u);
  // Both requests must bring the very same object, since an asset is made once per bundle.
  EXPECT_EQ(all->GetAllAssets()[1], one->GetAsset());
  EXPECT_EQ(bundle->LoadAllAssets(), all->GetAllAssets());
  EXPECT_THAT(log_.Take(), ElementsAre());
}

TEST_F(AssetBundleTest, BringsNothingForARequestThatNobodyHolds) {
  const Bytes packed = PackBundle("scripts", kScripts).bytes;
  // The request is dropped at once. The rounds below give its load several frames in which it
  // could wrongly turn up as a second bundle.
  AssetBundle::LoadFromMemoryAsync(packed);
  for (int i = 0; i < 5; ++i) {
    const auto held = AssetBundle::LoadFromMemoryAsync(packed);
    Await(held);
    EXPECT_THAT(AssetBundle::AllLoaded(), ElementsAre(held->GetBundle()));
    held->GetBundle()->Unload(true);
  }
}

TEST_F(AssetBundleTest, BeginsAnywhereInAFileAndIgnoresWhatFollows) {
  const PackedBundle packed = PackBundle("scripts", kScripts);
  // 103 foreign bytes lie before the bundle and 103 behind it. Offset 103 finds the mark, while
  // 102 starts on a 0xAA byte and so finds no bundle.
  Bytes shipped(packed.bytes.size() + 2 * 103, 0xAA);
  std::copy(packed.bytes.begin(), packed.bytes.end(), shipped.begin() + 103);
  const std::string path = Write("shipped", shipped);
  const Ref<AssetBundle> bundle = AssetBundle::LoadFromFile("file://" + path, packed.checksum, 103);
  ASSERT_TRUE(bundle);
  EXPECT_EQ(TextOf(bundle->LoadAsset("main")), "return 1");
  EXPECT_FALSE(AssetBundle::LoadFromFile(path, 0, 102));
  EXPECT_THAT(log_.Take(), ElementsAre(AllOf(HasSubstr(path), HasSubstr("no bundle"))));
}

TEST_F(AssetBundleTest, RefusesDamagedFilesWithOneLine) {
  const PackedBundle packed = PackBundle("scripts", kScripts);
  const auto changed = [&](size_t at, uint8_t by) {
    Bytes bytes = packed.bytes;
    bytes[at] = static_cast<uint8_t>(bytes[at] ^ by);
    return bytes;
  };
  const auto cut = [&](size_t size) {
    return Bytes(packed.bytes.begin(), packed.bytes.begin() + size);
  };
  // The header takes bytes 0 to 15: the mark up to 7, the index size in 8 to 11, the index
  // checksum in 12 to 15. The contents are "return 1", "return 2" and nothing, 16 bytes in all, so
  // size - 16 is the first byte of "main". Cutting one byte off the end leaves 7 bytes for the 8
  // of "ui/shop".
  const size_t size = packed.bytes.size();
  const struct {
    const char* fault;
    Bytes bytes;
    uint32_t checksum;
  } cases[] = {
      {"ends too early", {}, 0},
      {"ends too early", cut(15), 0},
      {"ends too early", cut(size - 1), 0},
      {"no bundle", changed(0, 1), 0},
      {"ends too early", changed(11, 0x80), 0},    // the size of the index
      {"index is damaged", changed(12, 1), 0},     // its checksum
      {"index is damaged", changed(30, 0xFF), 0},  // a name in it
      {"main is damaged", changed(size - 16, 1), packed.checksum},
      {"expected 7", packed.bytes, 7},
  };
  // Only the last two cases pass a checksum. Damage in a content is found while loading only then,
  // as without one the contents aren't read yet.
  for (const auto& one : cases) {
    const std::string path = Write("damaged", one.bytes);
    EXPECT_FALSE(AssetBundle::LoadFromFile(path, one.checksum));
    EXPECT_THAT(log_.Take(), ElementsAre(AllOf(HasSubstr(path), HasSubstr(one.fault))));
  }
  EXPECT_TRUE(AssetBundle::AllLoaded().empty());
}

TEST_F(AssetBundleTest, NeverHandsOutHalfABundle) {
  PackedBundle packed = PackBundle("scripts", kScripts);
  // "empty" has no bytes, so the last byte of the bundle belongs to "ui/shop".
  packed.bytes.back() ^= 1;
  const Ref<AssetBundle> bundle = AssetBundle::LoadFromMemory(packed.bytes);  // unchecked
  ASSERT_TRUE(bundle);
  // One damaged content makes the whole list empty, though "main" and "empty" are intact. Asked
  // for alone, "main" still loads.
  EXPECT_TRUE(bundle->LoadAllAssets().empty());
  EXPECT_FALSE(bundle->LoadAsset("ui/shop"));
  EXPECT_THAT(log_.Take(), testing::Each(HasSubstr("ui/shop is damaged")));
  EXPECT_EQ(TextOf(bundle->LoadAsset("main")), "return 1");
}

TEST_F(AssetBundleTest, UnloadEndsTheBundleAndWhenAskedItsAssets) {
  const PackedBundle packed = PackBundle("scripts", kScripts);
  const Ref<AssetBundle> first = AssetBundle::LoadFromMemory(packed.bytes);
  const Ref<AssetBundle> second = AssetBundle::LoadFromMemory(packed.bytes);
  EXPECT_THAT(AssetBundle::AllLoaded(), ElementsAre(first, second));
  const Ref<Object> kept = first->LoadAsset("main");
  const Ref<Object> ended = second->LoadAsset("main");
  // Requested before its bundle is unloaded and awaited afterwards: the request must still become
  // done, without an asset and without a log line.
  const auto late = second->LoadAssetAsync("ui/shop");
  first->Unload(false);
  second->Unload(true);
  EXPECT_EQ(TextOf(kept), "return 1");
  // The reference is still held, but it compares equal to null once its object is destroyed.
  EXPECT_EQ(ended, nullptr);
  EXPECT_THAT(AssetBundle::AllLoaded(), ElementsAre());
  Await(late);
  EXPECT_FALSE(late->GetAsset());
  EXPECT_THAT(log_.Take(), ElementsAre());
}

TEST_F(AssetBundleTest, AssetsReferToEachOtherAcrossBundles) {
  const auto load = [](const char* name, std::vector<BundleContent> contents) {
    return AssetBundle::LoadFromMemory(PackBundle(name, contents).bytes);
  };
  // A plain name means an asset of the same bundle, and "common:button" one of another bundle.
  // "common" is no asset here, so it leads to the bundle of that name and brings its first
  // content, "back". References are looked up when an asset is loaded, so `common` may be loaded
  // after `shop`.
  const auto shop =
      load("ui/shop", {LinkTo("near", "icon"), LinkTo("far", "common:button"),
                       LinkTo("main", "common"), LinkTo("lost", "gone:button"), Text("icon", "i")});
  const auto common = load("common", {LinkTo("back", "ui/shop:icon"), Text("button", "b")});
  const auto target = [](const Ref<Object>& asset) { return dynamic_cast<Link&>(*asset).target; };
  EXPECT_EQ(target(shop->LoadAsset("near")), shop->LoadAsset("icon"));
  EXPECT_EQ(target(shop->LoadAsset("far")), common->LoadAsset("button"));
  EXPECT_EQ(target(target(shop->LoadAsset("main"))), shop->LoadAsset("icon"));
  // The link itself is made; only its target is absent, as no bundle "gone" is loaded.
  EXPECT_FALSE(target(shop->LoadAsset("lost")));
}

// A kind that notes where its bytes were read.
std::mutex threads_mutex;
std::map<std::string, std::thread::id> threads;
void NoteThread(StoredAsset& stored) {
  // Several workers may prepare assets at the same time.
  std::lock_guard lock(threads_mutex);
  threads[stored.name] = std::this_thread::get_id();
}
const bool kNoted = RegisterAssetMaker("noted", {&NoteThread, &MakeLink});

TEST_F(AssetBundleTest, WhatAnAssetRefersToIsReadWithIt) {
  const auto noted = [](const char* name, std::string reference) {
    // The last member lists the references in the index, so they are known before the asset is
    // made. The bytes spell the same reference for MakeLink.
    return BundleContent{"noted", name, Bytes(reference.begin(), reference.end()), {reference}};
  };
  const auto ui = AssetBundle::LoadFromMemory(
      PackBundle("ui", {noted("shop", "frame"), noted("frame", "art:icon")}).bytes);
  const auto art = AssetBundle::LoadFromMemory(
      PackBundle("art", {noted("icon", "gone"), noted("other", "gone")}).bytes);
  const auto request = ui->LoadAssetAsync("shop");
  Await(request);
  const auto frame = dynamic_cast<Link&>(*request->GetAsset()).target;
  EXPECT_EQ(dynamic_cast<Link&>(*frame).target, art->LoadAsset("icon"));
  // "shop" leads to "frame" and that to "icon" in the other bundle, which makes three. "other" is
  // referred to by nobody and must not be read.
  EXPECT_EQ(threads.size(), 3u);
  // Had a referenced asset been read only when its Link was made, the main thread would be noted
  // here.
  for (const auto& [name, thread] : threads)
    EXPECT_TRUE(thread != std::this_thread::get_id()) << name;
}

TEST_F(AssetBundleTest, StoredAssetsMayReferToEachOtherInARing) {
  // Making "a" asks for "b", which asks for "a" again. That works without a log line only if the
  // object of "a" is announced through `made` before its fields are filled; the store then hands
  // it out unfinished.
  const auto bundle = AssetBundle::LoadFromMemory(
      PackBundle("ring",
                 {Stored(asset_kind::kData, "a", R"({"class": "Link", "fields": {"target": "b"}})"),
                  Stored(asset_kind::kData, "b", R"({"class": "Link", "fields": {"target": "a"}})"),
                  Stored(asset_kind::kData, "bad", R"({"class": "Link", "fields": {"to": "a"}})")})
          .bytes);
  const auto a = bundle->LoadAsset("a");
  const auto b = dynamic_cast<Link&>(*a).target;
  EXPECT_EQ(dynamic_cast<Link&>(*b).target, a);
  EXPECT_EQ(bundle->LoadAsset("b"), b);
  EXPECT_THAT(log_.Take(), ElementsAre());
  // Link has no field "to". This load comes after the log was taken, so that its message doesn't
  // disturb the check.
  EXPECT_FALSE(bundle->LoadAsset("bad"));
}

TEST_F(AssetBundleTest, AnAssetThatNeedsItselfIsNone) {
  const auto bundle = AssetBundle::LoadFromMemory(
      PackBundle("ring", {LinkTo("a", "b"), LinkTo("b", "ring:a")}).bytes);
  // Making "a" makes "b", which asks for "a" while that is still in the making. This inner request
  // logs the one line and brings nothing, so "b" is made without a target, and "a" is then
  // completed with "b".
  const auto a = bundle->LoadAsset("a");
  EXPECT_THAT(log_.Take(), ElementsAre(HasSubstr("a of the bundle ring: it refers to itself")));
  EXPECT_EQ(dynamic_cast<Link&>(*a).target, bundle->LoadAsset("b"));
}

TEST_F(AssetBundleTest, FindsAnAssetByNameAndType) {
  const auto bundle = AssetBundle::LoadFromMemory(
      PackBundle("mixed", {Text("shop", "t"), LinkTo("shop", "icon")}).bytes);
  // Two contents share the name. Without a class the one packed first is found, with a class the
  // one that fits, and none when neither does.
  EXPECT_EQ(TextOf(bundle->LoadAsset("shop")), "t");
  EXPECT_TRUE(dynamic_cast<Link*>(bundle->LoadAsset("shop", &ClassOf<Link>()).Get()));
  EXPECT_FALSE(bundle->LoadAsset("shop", &ClassOf<AssetBundle>()));

  const MethodInfo* load = bundle->GetClass()->FindMethod("LoadAsset");  // as scripts call it
  // Only the name is passed: the class may be left out in a call by reflection too.
  EXPECT_EQ(load->Call(bundle.Get(), std::vector<Value>{"shop"}), Value(bundle->LoadAsset("shop")));
}

TEST_F(AssetBundleTest, HoldsTemplatesDataAndScenes) {
  const auto bundle = AssetBundle::LoadFromMemory(
      PackBundle(
          "ui", {Stored(asset_kind::kTemplate, "shop", R"({"name": "Shop"})"),
                 Stored(asset_kind::kData, "link", R"({"class": "Link",
                                                              "fields": {"target": "shop"}})"),
                 Stored(asset_kind::kData, "bad", "{"),
                 Stored(asset_kind::kScene, "ui/hall.scene", R"({"objects": [{"name": "Hall"}]})")})
          .bytes);
  // Scenes are listed apart from the assets. "bad" is listed although its bytes are no valid data,
  // since the names come from the index.
  EXPECT_THAT(bundle->GetAssetNames(), ElementsAre("shop", "link", "bad"));
  EXPECT_THAT(bundle->GetScenePaths(), ElementsAre("ui/hall.scene"));

  const Ref<Object> shop = bundle->LoadAsset("shop");
  EXPECT_EQ(dynamic_cast<Link&>(*bundle->LoadAsset("link")).target, shop);
  const auto copy =
      SceneObject::Instantiate(Ref<SceneObject>(dynamic_cast<SceneObject*>(shop.Get())));
  // Unlike damaged bytes, a content that can't be made is only left out: two of three remain, with
  // one log line for "bad".
  EXPECT_EQ(bundle->LoadAllAssets().size(), 2u);
  EXPECT_THAT(log_.Take(), ElementsAre(HasSubstr("bad of the bundle ui")));

  // The scene is found by its bare file name, without the folder and the ending.
  const auto scene = Scenes::LoadAsync("hall", SceneMode::Additive);
  Await(scene);
  bundle->Unload(true);
  // Unloading destroys the template but not the copy made of it, nor the objects of the loaded
  // scene. The two roots left are the copy and "Hall". The scene can't be loaded again, as it went
  // with its bundle.
  EXPECT_FALSE(shop);
  EXPECT_EQ(copy->GetName(), "Shop(Clone)");
  EXPECT_EQ(Scenes::GetRoots().size(), 2u);
  EXPECT_EQ(Scenes::LoadAsync("hall"), nullptr);
}

}  // namespace
}  // namespace scenix
