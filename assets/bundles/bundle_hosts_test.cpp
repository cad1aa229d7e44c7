#include <chrono>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include <gmock/gmock.h>

#include "assets/bundles/asset_bundle_manager.h"
#include "assets/bundles/hash_lists.h"
#include "core/config/game_config.h"
#include "engine/base/log_recorder.h"
#include "engine/device/device.h"
#include "engine/web/test_server.h"

namespace Druv::Base {
namespace {

using M = AssetBundleManager;
using testing::ElementsAre;

class BundleHosts : public testing::Test {
 protected:
  BundleHosts() {
    Reset();
    HashLists::SetHashRemote(
        hashCheck::Parse(R"({"list": {"a.bundle": ["12", "hash"], "b": []}})", "", ""));
  }
  ~BundleHosts() override { Reset(); }

  static void Reset() {
    HashLists::ForgetLists();
    M::InitResUrls(std::nullopt, {});
    M::DNS_IND = 0;
    M::DNS_LIST = nullptr;
    M::URL_LENGTH = 2;
    M::cacheRetryTimesDic.Clear();
    M::ENABLE_TEXTURE_DXT = false;
    M::DXT_FOLDER.clear();
  }
  const scenix::LogRecorder log_;
};

TEST_F(BundleHosts, AreThoseOfTheUpdateFilesWithThePathOfTheBundles) {
  const std::string url = "https://r.test/x/resource/$file_ver/";
  M::InitResUrls(url, {"http://h1.test/update.json"});
  EXPECT_THAT(M::resource_urls, ElementsAre(url));
  EXPECT_EQ(M::URL_LENGTH, 2);
  M::InitResUrls(url, {"no address", "nor this"});
  EXPECT_THAT(M::resource_urls, ElementsAre(url));
  M::DNS_IND = 4;
  M::InitResUrls(url, {"http://h1.test/u", "nothing", "http://h2.test:8/u", "https://h3.test/u/v"});
  EXPECT_THAT(M::resource_urls, ElementsAre("http://h1.test/x/resource/$file_ver/",
                                            "http://h2.test:8/x/resource/$file_ver/",
                                            "https://h3.test/x/resource/$file_ver/"));
  EXPECT_EQ(M::URL_LENGTH, 4);
  EXPECT_EQ(M::resource_url, M::resource_urls[1]);
}

TEST_F(BundleHosts, TakeTurnsWithEachRetryOfABundle) {
  M::InitResUrls("https://r.test/$file_ver/",
                 {"https://h0.test/u", "https://h1.test/u", "https://h2.test/u"});
  EXPECT_EQ(M::GetResUrl("a.bundle"), "https://h0.test/12/a.bundle");
  EXPECT_EQ(M::GetResUrl("b"), "https://h0.test/current/b");
  EXPECT_EQ(M::GetResUrl("unknown"), std::nullopt);
  for (const char* host : {"h0", "h1", "h2", "h0"}) {
    EXPECT_EQ(M::GetResUrlOffset("a.bundle"), std::string("https://") + host + ".test/12/a.bundle");
    M::RetryTimes("a.bundle");
  }
  EXPECT_EQ(M::GetResUrlOffset("b"), "https://h0.test/current/b");

  M::NEXT_DNS();
  EXPECT_EQ(M::DNS_IND, 0) << "scripts gave no hosts";
  M::DNS_LIST = std::make_shared<scenix::ValueList>(3);
  M::DNS_IND = 1;
  M::NEXT_DNS();
  EXPECT_EQ(M::GetResUrl("a.bundle"), "https://h2.test/12/a.bundle");
  M::NEXT_DNS();
  EXPECT_EQ(M::DNS_IND, 0);
  const auto url = M::GetResUrl("a.bundle");
  M::DNS_IND = -5;  // as any script can set it
  M::NEXT_DNS();
  EXPECT_EQ(M::GetResUrl("a.bundle"), url);
}

TEST_F(BundleHosts, WebBuildsFindBundlesByTheirHash) {
  M::InitResUrls("https://r.test/resource/$file_ver/", {});
  EXPECT_EQ(M::GetWXResUrlOffset("a.bundle"),
            "https://r.test/StreamingAssets/AssetBundles/WebGL/a_hash.bundle");
  EXPECT_EQ(M::GetWXResAudioPath("a.bundle"), "/AssetBundles/WebGL/a_hash.bundle");
  EXPECT_EQ(M::GetWXResUrlOffset("unknown"), std::nullopt);
  EXPECT_EQ(M::GetWXResAudioPath("unknown"), std::nullopt);
  M::ENABLE_TEXTURE_DXT = true;
  EXPECT_EQ(M::GetWXResUrlOffset("b"),
            "https://r.test/StreamingAssets_dxtab/AssetBundles/WebGL/b_");
  M::DXT_FOLDER = "other";
  for (int i = 0; i < M::RETRY_ADD_TIMESTAMP_THRESHOLD; ++i) M::RetryTimes("b");
  EXPECT_THAT(M::GetWXResUrlOffset("b").value(),
              testing::StartsWith("https://r.test/other/AssetBundles/WebGL/b_?timestamp="));
}

// Any bundle may hold scripts.
TEST_F(BundleHosts, AreProven) {
  const auto addresses = [] {
    return std::vector{M::GetResUrl("a.bundle"), M::GetResUrlOffset("a.bundle"),
                       M::GetWXResUrlOffset("a.bundle")};
  };
  M::InitResUrls("http://r.test/$file_ver/", {});
  EXPECT_THAT(addresses(), testing::Each(std::nullopt));
  GameConfig::SetCfg(R"({"ALLOW_PLAIN_HTTP": true})");
  EXPECT_THAT(addresses(), testing::Each(testing::Ne(std::nullopt)));
  GameConfig::SetCfg(scenix::SharedRef<scenix::ValueMap>());
}

TEST_F(BundleHosts, AttemptsGetMoreTimeInRounds) {
  std::vector<int32_t> seconds;
  for (int32_t i = 0; i < 6; ++i) seconds.push_back(M::GetTimeout(i));
  EXPECT_THAT(seconds, ElementsAre(5, 10, 15, 20, 5, 10));
}

TEST(UpdateFile, ItsAddressForScriptsComesFromTheConfiguration) {
  const std::string data = scenix::Device::PersistentDataPath();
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
    AssetBundleManager::DATA_CDN = one.base;
    EXPECT_EQ(AssetBundleManager::GetRemoteUpdateJson(), one.address);
    EXPECT_EQ(AssetBundleManager::IsEnableDATA_CDN(), *one.base != 0);
  }
  AssetBundleManager::DATA_CDN.clear();
  GameConfig::SetCfg(scenix::SharedRef<scenix::ValueMap>());
}

TEST_F(BundleHosts, ASlowLineGetsItsBundleWhole) {
  const scenix::TestServer server([](const auto&) {
    return scenix::TestServer::Answer{.body = "slow", .pause = std::chrono::milliseconds(400)};
  });
  const auto request = M::makeWWWPure(server.Url("/"), 1);
  request->Wait();
  EXPECT_EQ(request->GetText(), "slow");
}

}  // namespace
}  // namespace Druv::Base
