/*
 * Checks how hosts are chosen and how the addresses of bundles and of the update file are put
 * together. Most tests set the static members of BundleAddresses directly and compare the
 * resulting text, without a server. The last two go over real connections, one with a slow answer
 * and one with hosts that lack the bundles. Since the state is static, it has to be put back after
 * use: the fixture does so for its members, and the tests that change the configuration do so
 * themselves.
 */
#include <chrono>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include <fmt/core.h>
#include <gmock/gmock.h>

#include "assets/bundles/asset_bundle_manager.h"
#include "assets/bundles/bundle_addresses.h"
#include "assets/bundles/hash_lists.h"
#include "assets/bundles/test_game.h"
#include "core/config/game_config.h"
#include "engine/base/file.h"
#include "engine/base/log_recorder.h"
#include "engine/device/device.h"
#include "engine/web/test_server.h"

namespace Druv::Base {
namespace {

using M = AssetBundleManager;
using testing::ElementsAre;

// Gives each test fresh hosts and a small remote list. Reset runs both before and after a test, so
// nothing is carried in or left behind for tests outside of the fixture.
class BundleHosts : public testing::Test {
 protected:
  BundleHosts() {
    Reset();
    // "a.bundle" has version 12 and a hash. "b" has an empty row, which shows the defaults: the
    // folder "current" and an empty hash.
    HashLists::SetHashRemote(
        hashCheck::Parse(R"({"list": {"a.bundle": ["12", "hash"], "b": []}})", "", ""));
  }
  ~BundleHosts() override { Reset(); }

  static void Reset() {
    HashLists::ForgetLists();
    // Leaves a single empty address, not an empty list. It returns before it touches URL_LENGTH,
    // which is why that is set by hand below.
    BundleAddresses::InitResUrls(std::nullopt, {});
    BundleAddresses::DNS_IND = 0;
    BundleAddresses::DNS_LIST = nullptr;
    BundleAddresses::URL_LENGTH = 2;
    BundleAddresses::cacheRetryTimesDic.Clear();
    BundleAddresses::ENABLE_TEXTURE_DXT = false;
    BundleAddresses::DXT_FOLDER.clear();
  }
  const scenix::LogRecorder log_;
};

TEST_F(BundleHosts, AreThoseOfTheUpdateFilesWithThePathOfTheBundles) {
  const std::string url = "https://r.test/x/resource/$file_ver/";
  // A single address is not enough to replace the host, so the resource address stays as given and
  // URL_LENGTH is not touched.
  BundleAddresses::InitResUrls(url, {"http://h1.test/update.json"});
  EXPECT_THAT(BundleAddresses::resource_urls, ElementsAre(url));
  EXPECT_EQ(BundleAddresses::URL_LENGTH, 2);
  // Neither text has a slash behind the scheme, so no host comes out and the given address is
  // kept.
  BundleAddresses::InitResUrls(url, {"no address", "nor this"});
  EXPECT_THAT(BundleAddresses::resource_urls, ElementsAre(url));
  BundleAddresses::DNS_IND = 4;
  BundleAddresses::InitResUrls(
      url, {"http://h1.test/u", "nothing", "http://h2.test:8/u", "https://h3.test/u/v"});
  EXPECT_THAT(BundleAddresses::resource_urls, ElementsAre("http://h1.test/x/resource/$file_ver/",
                                                          "http://h2.test:8/x/resource/$file_ver/",
                                                          "https://h3.test/x/resource/$file_ver/"));
  // Four texts were given, though one of them has no host.
  EXPECT_EQ(BundleAddresses::URL_LENGTH, 4);
  // The index 4 with three hosts gives entry 1.
  EXPECT_EQ(BundleAddresses::resource_url, BundleAddresses::resource_urls[1]);
}

TEST_F(BundleHosts, TakeTurnsWithEachRetryOfABundle) {
  BundleAddresses::InitResUrls("https://r.test/$file_ver/",
                               {"https://h0.test/u", "https://h1.test/u", "https://h2.test/u"});
  EXPECT_EQ(BundleAddresses::GetResUrl("a.bundle"), "https://h0.test/12/a.bundle");
  EXPECT_EQ(BundleAddresses::GetResUrl("b"), "https://h0.test/current/b");
  EXPECT_EQ(BundleAddresses::GetResUrl("unknown"), std::nullopt);
  // The turns are 0, 1, 2 and 3, and the last of them wraps to the first host.
  for (const char* host : {"h0", "h1", "h2", "h0"}) {
    EXPECT_EQ(BundleAddresses::GetResUrlOffset("a.bundle"),
              std::string("https://") + host + ".test/12/a.bundle");
    BundleAddresses::RetryTimes("a.bundle");
  }
  // Retries are counted by bundle, so those of "a.bundle" have not moved this one.
  EXPECT_EQ(BundleAddresses::GetResUrlOffset("b"), "https://h0.test/current/b");

  BundleAddresses::NEXT_DNS();
  EXPECT_EQ(BundleAddresses::DNS_IND, 0) << "scripts gave no hosts";
  // Three empty entries will do, as NEXT_DNS looks at nothing but the size of the list.
  BundleAddresses::DNS_LIST = std::make_shared<scenix::ValueList>(3);
  BundleAddresses::DNS_IND = 1;
  BundleAddresses::NEXT_DNS();
  EXPECT_EQ(BundleAddresses::GetResUrl("a.bundle"), "https://h2.test/12/a.bundle");
  // The index goes from 2 to 3, which wraps to 0.
  BundleAddresses::NEXT_DNS();
  EXPECT_EQ(BundleAddresses::DNS_IND, 0);
  const auto url = BundleAddresses::GetResUrl("a.bundle");
  // One step makes it -4, whose remainder by 3 is -1. That is no valid index, so the address stays
  // the one from before.
  BundleAddresses::DNS_IND = -5;  // as any script can set it
  BundleAddresses::NEXT_DNS();
  EXPECT_EQ(BundleAddresses::GetResUrl("a.bundle"), url);
}

TEST_F(BundleHosts, WebBuildsFindBundlesByTheirHash) {
  BundleAddresses::InitResUrls("https://r.test/resource/$file_ver/", {});
  EXPECT_EQ(BundleAddresses::GetWXResUrlOffset("a.bundle"),
            "https://r.test/StreamingAssets/AssetBundles/WebGL/a_hash.bundle");
  EXPECT_EQ(BundleAddresses::GetWXResAudioPath("a.bundle"), "/AssetBundles/WebGL/a_hash.bundle");
  EXPECT_EQ(BundleAddresses::GetWXResUrlOffset("unknown"), std::nullopt);
  EXPECT_EQ(BundleAddresses::GetWXResAudioPath("unknown"), std::nullopt);
  BundleAddresses::ENABLE_TEXTURE_DXT = true;
  // The hash of "b" is empty, which leaves the bare underscore at the end.
  EXPECT_EQ(BundleAddresses::GetWXResUrlOffset("b"),
            "https://r.test/StreamingAssets_dxtab/AssetBundles/WebGL/b_");
  BundleAddresses::DXT_FOLDER = "other";
  // Reaches the threshold exactly, the first count at which the timestamp is added. There is one
  // host, so the retries do not change it.
  for (int i = 0; i < BundleAddresses::RETRY_ADD_TIMESTAMP_THRESHOLD; ++i)
    BundleAddresses::RetryTimes("b");
  // The time itself varies, so the comparison ends before it.
  EXPECT_THAT(BundleAddresses::GetWXResUrlOffset("b").value(),
              testing::StartsWith("https://r.test/other/AssetBundles/WebGL/b_?timestamp="));
}

// Any bundle may hold scripts.
TEST_F(BundleHosts, AreProven) {
  // Built anew at each call, because the same addresses are checked under two configurations.
  const auto addresses = [] {
    return std::vector{BundleAddresses::GetResUrl("a.bundle"),
                       BundleAddresses::GetResUrlOffset("a.bundle"),
                       BundleAddresses::GetWXResUrlOffset("a.bundle")};
  };
  // Plain HTTP is refused by default, so none of the three getters gives an address.
  BundleAddresses::InitResUrls("http://r.test/$file_ver/", {});
  EXPECT_THAT(addresses(), testing::Each(std::nullopt));
  GameConfig::SetCfg(R"({"ALLOW_PLAIN_HTTP": true})");
  EXPECT_THAT(addresses(), testing::Each(testing::Ne(std::nullopt)));
  // The permission must not reach the tests that run later.
  GameConfig::SetCfg(scenix::SharedRef<scenix::ValueMap>());
}

TEST_F(BundleHosts, AttemptsGetMoreTimeInRounds) {
  std::vector<int32_t> seconds;
  for (int32_t i = 0; i < 6; ++i) seconds.push_back(BundleAddresses::GetTimeout(i));
  // Attempts 4 and 5 begin the second round of the four time-outs.
  EXPECT_THAT(seconds, ElementsAre(5, 10, 15, 20, 5, 10));
}

TEST(UpdateFile, ItsAddressForScriptsComesFromTheConfiguration) {
  const std::string data = scenix::Device::PersistentDataPath();
  // In order: a full address wins over both the name and the base, a name is joined to the base,
  // and with neither the default name in the persistent data folder is used.
  const struct {
    const char* config;
    const char* base;
    std::string address;
  } cases[] = {
      {R"({"UPDATE_JSON": "http://a/u", "UPDATE_JSON_NAME": "n"})", "http://b", "http://a/u"},
      {R"({"UPDATE_JSON_NAME": "n"})", "http://b", "http://b/n"},
      {"{}", "", data + "/update.json"},
  };
  for (const auto& one : cases) {
    GameConfig::SetCfg(one.config);
    BundleAddresses::DATA_CDN = one.base;
    EXPECT_EQ(BundleAddresses::GetRemoteUpdateJson(), one.address);
    // The first character is the closing zero just when the base is an empty text.
    EXPECT_EQ(BundleAddresses::IsEnableDATA_CDN(), *one.base != 0);
  }
  // This test runs without the fixture and has to clean up by itself.
  BundleAddresses::DATA_CDN.clear();
  GameConfig::SetCfg(scenix::SharedRef<scenix::ValueMap>());
}

// The server pauses for 400 milliseconds while answering. The request has to wait that out and
// return the complete text.
TEST_F(BundleHosts, ASlowLineGetsItsBundleWhole) {
  const scenix::TestServer server([](const auto&) {
    return scenix::TestServer::Answer{.body = "slow", .pause = std::chrono::milliseconds(400)};
  });
  const auto request = M::makeWWWPure(server.Url("/"), 1);
  request->Wait();
  EXPECT_EQ(request->GetText(), "slow");
}

// Two hosts say a definite no, the third one has the bundles.
TEST(BundleOfOneHost, ComesThoughTheOthersLackIt) {
  const scenix::TestServer lacking(
      [](const auto&) { return scenix::TestServer::Answer{.status = 404}; });
  TestGame game({{"bundles/late/a.txt", "first"}, {"bundles/late/b.txt", "second"}},
                R"({"onlyOnServer": ["late/"]})");
  game.misbehave = [&](const auto& request) -> std::optional<scenix::TestServer::Answer> {
    if (request.target != "/update.json") return std::nullopt;
    std::string update = *scenix::TryReadText(game.ServerFiles() / "update.json");
    // The same host is entered twice, in front of the true one, so a bundle meets two refusals
    // before its host has a turn.
    const std::string hosts = fmt::format(R"("{0}", "{0}", )", lacking.Url("/"));
    return scenix::TestServer::Answer{
        .body = update.insert(update.find("\"update_urls\": [") + 16, hosts)};
  };
  ASSERT_TRUE(game.Start());
  EXPECT_EQ(game.LoadText("late/a.txt"), "first");
  BundleAddresses::s_IsEnableHttpsocket2Rewww = false;  // the downloader tries again
  EXPECT_EQ(game.LoadText("late/b.txt"), "second");
  // Two bundles, each refused once by both entries, make four requests. A higher number would mean
  // that a definite no was asked about again.
  EXPECT_EQ(lacking.GetRequests().size(), 4u);
}

}  // namespace
}  // namespace Druv::Base
