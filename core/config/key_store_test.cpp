/*
 * Checks the path store and the parameter store against bundles that are packed in memory and
 * opened as the resources. ABPathKey keeps the outcome of its first lookup in static state, so a
 * test that wants a store calls Ship before Instance, and the fixture resets that state before and
 * after each test. The byte inversion has a table of its own and needs no bundle.
 */
#include <thread>

#include <gmock/gmock.h>

#include "core/config/ab_path_key.h"
#include "core/config/res_key.h"
#include "engine/asset/bundle_file.h"
#include "engine/base/log_recorder.h"

namespace Druv::Common {
namespace {

using scenix::Bytes;
using testing::ElementsAre;

scenix::BundleContent Store(const char* name, std::string_view text) {
  return {std::string(scenix::asset_kind::kData), name, Bytes(text.begin(), text.end())};
}

class KeyStores : public testing::Test {
 protected:
  static void Ship(std::vector<scenix::BundleContent> contents) {
    scenix::Resources::Open(
        scenix::ByteSource::FromMemory(scenix::PackBundle("resources", contents).bytes));
  }
  KeyStores() { Forget(); }
  ~KeyStores() override {
    // The static reference is dropped first, so that it holds no store while the resources are
    // closed.
    Forget();
    scenix::Resources::Close();
    scenix::ObjectTable::EndFrame();
  }
  // Without this, a store found or missed in one test would be handed to the next, as both statics
  // last as long as the process.
  static void Forget() {
    ABPathKey::instance = {};
    ABPathKey::bInited = false;
  }
  scenix::LogRecorder log_;
};

// The key n is there twice and the first pair has to win, giving -3 and not 4. Update.json with a
// capital is another key and is not found.
TEST_F(KeyStores, PathsAreFoundFromManyThreads) {
  Ship({Store("garbleABPath", R"({"class": "Druv.Common.ABPathKey", "fields": {"keys": [
      {"key": "update.json", "value": "a1"}, {"key": "n", "value": " -3"},
      {"key": "n", "value": "4"}]}})")});
  const ABPathKey* paths = ABPathKey::Instance();
  ASSERT_NE(paths, nullptr);
  // Nothing is searched before the threads start, so their first searches can fall together. The
  // vector joins them when it goes out of scope, before the fixture closes the resources.
  std::vector<std::jthread> threads;
  for (int i = 0; i < 4; ++i) {
    threads.emplace_back([=] {
      for (int round = 0; round < 100; ++round) {
        ASSERT_EQ(paths->Get("update.json"), "a1");
        ASSERT_EQ(paths->GetInt("n"), -3);
        ASSERT_EQ(paths->Get("Update.json"), std::nullopt);
      }
    });
  }
}

// The bundle arrives after both lookups have missed. ABPathKey sticks to its miss and warns once
// for two calls, while ResKey looks again and finds its store.
TEST_F(KeyStores, AMissingPathStoreIsLookedForOnce) {
  EXPECT_EQ(ABPathKey::Instance(), nullptr);
  EXPECT_FALSE(ResKey::Instance());
  Ship({Store("garbleABPath", R"({"class": "Druv.Common.ABPathKey"})"),
        Store("bconfig", R"({"class": "Druv.Common.ResKey"})")});
  EXPECT_EQ(ABPathKey::Instance(), nullptr);
  EXPECT_TRUE(ResKey::Instance());
  EXPECT_THAT(log_.Take(), ElementsAre("Warning: ABPathKey Init failed!"));
}

TEST_F(KeyStores, ParametersAreReadOutOfTheirBytes) {
  Ship({Store("bconfig", R"({"class": "Druv.Common.ResKey", "fields": {"keys": [
      {"key": "on", "value": "1"}, {"key": "word", "value": "true"}, {"key": "blank", "value": "1 "},
      {"key": "text", "value": "中"}, {"key": "number", "value": " 7 "},
      {"key": "bad", "value": "12abc"}]}})")});
  const ResKey& store = *ResKey::Instance();
  EXPECT_TRUE(store.GetB("on"));
  // Only the exact text 1 counts as true. GetB doesn't trim, whereas GetInt reads " 7 " as 7.
  EXPECT_FALSE(store.GetB("word") || store.GetB("blank") || store.GetB("absent"));
  EXPECT_EQ(store.GetBytes("text"), (Bytes{0xE4, 0xB8, 0xAD}));
  EXPECT_EQ(store.GetBytes("absent"), std::nullopt);
  EXPECT_EQ(store.GetInt("number"), 7);
  EXPECT_EQ(store.GetInt("bad"), 0);
  EXPECT_EQ(store.GetInt("absent"), 0);
}

TEST(ResKey, InvertsEveryNthByte) {
  // Each row gives length, period and the outcome for seven zero bytes, where 255 marks an
  // inverted one. Length 7 with period 3 reaches places 0, 3 and 6; length 99 is cut to the seven
  // bytes there are; a period of INT32_MAX passes the end after the first byte.
  const std::tuple<int, int, Bytes> cases[] = {{7, 3, {255, 0, 0, 255, 0, 0, 255}},
                                               {4, 1, {255, 255, 255, 255, 0, 0, 0}},
                                               {7, INT32_MAX, {255, 0, 0, 0, 0, 0, 0}},
                                               {99, 6, {255, 0, 0, 0, 0, 0, 255}},
                                               {7, 0, Bytes(7)},
                                               {7, -1, Bytes(7)},
                                               {0, 1, Bytes(7)}};
  for (const auto& [length, period, expected] : cases) {
    Bytes content(7);
    ResKey::CalContent({content}, length, period);
    EXPECT_EQ(content, expected) << length << " " << period;
  }
}

}  // namespace
}  // namespace Druv::Common
