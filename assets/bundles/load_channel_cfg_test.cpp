#include "assets/bundles/load_channel_cfg.h"

#include <algorithm>
#include <cstdint>
#include <filesystem>
#include <memory>
#include <string>
#include <string_view>

#include <gmock/gmock.h>

#include "assets/bundles/bundle_addresses.h"
#include "assets/bundles/test_game.h"
#include "core/config/res_key.h"
#include "engine/base/error.h"
#include "engine/base/file.h"
#include "engine/base/log_recorder.h"

namespace AssetLoadCfg {
namespace {

using Druv::Base::BundleAddresses;
using Druv::Base::TestGame;
using testing::Contains;
using testing::HasSubstr;

constexpr char kUpdate[] =
    R"({"abNameMod": 4, "worker": 3, "name": "渠道", "part": {"k": 1}, "none": null})";

class ChannelConfiguration : public testing::Test {
 protected:
  ~ChannelConfiguration() override { BundleAddresses::UPDATE_CONFIG = "update.json"; }

  // Asks for the configuration; `calls_` counts the answers.
  void Load() {
    LoadChannelCfg::LoadConfig([this](const scenix::Ref<ChannelCfg>& cfg) {
      ASSERT_EQ(cfg, LoadChannelCfg::channelCfg);
      ++calls_;
    });
  }
  bool Waited(int calls) const {
    return TestGame::RunUntil([&] { return calls_ == calls; }) && calls_ == calls;
  }

  int calls_ = 0;
};

TEST_F(ChannelConfiguration, IsTheShippedUpdateFile) {
  TestGame game({{"update.json", kUpdate}}, "{}");
  scenix::LogRecorder log;
  EXPECT_EQ(LoadChannelCfg::TryGetResKeyInt("abNameMod"), 0) << "it isn't loaded yet";
  Load();
  Load();
  ASSERT_TRUE(Waited(2));
  Load();
  EXPECT_EQ(calls_, 3) << "what is loaded is there at once";

  const auto& cfg = *LoadChannelCfg::channelCfg;
  std::string name;
  EXPECT_TRUE(cfg.TryGetValue("name", name));
  EXPECT_EQ(name, "渠道");
  scenix::SharedRef<scenix::ValueMap> part;
  EXPECT_TRUE(cfg.TryGetMap("part", part));
  EXPECT_TRUE(part->Contains("k"));
  EXPECT_TRUE(cfg.TryGetMap("none", part));
  EXPECT_FALSE(cfg.TryGetMap("absent", part));
  EXPECT_THROW(cfg.TryGetMap("name", part), scenix::Error);

  EXPECT_EQ(LoadChannelCfg::TryGetResKeyInt("abNameMod"), 4);
  EXPECT_EQ(LoadChannelCfg::TryGetResKeyInt("name"), 0);
  log.Take();
  EXPECT_EQ(LoadChannelCfg::TryGetResKeyInt("worker"), 0);
  EXPECT_THAT(log.Take(), Contains(HasSubstr("bconfig")));
  game.Stop();
  EXPECT_EQ(LoadChannelCfg::TryGetResKeyInt("abNameMod"), 0) << "it ended with its scene";
}

TEST_F(ChannelConfiguration, IsReadUnderItsOtherNameToo) {
  TestGame game({{"update.json", kUpdate},
                 {"resources/game_config.json", R"({"UPDATE_CONFIG_PASS_PHRASE": "phrase"})"}},
                R"({"storedNames": {"update.json": "u.dat"}, "abBaseOffset": 50, "abNameMod": 9})");
  BundleAddresses::UPDATE_CONFIG = "u.dat";
  Load();
  ASSERT_TRUE(Waited(1));
  EXPECT_EQ(LoadChannelCfg::TryGetResKeyInt("abNameMod"), 4);
  EXPECT_EQ(LoadChannelCfg::TryGetResKeyInt("abBaseOffset"), 50) << "the packaged table has it";
}

TEST_F(ChannelConfiguration, AFailedLoadIsMadeUpForByTheNext) {
  TestGame game({{"update.json", kUpdate}}, "{}");
  scenix::LogRecorder log;
  const auto file = game.Package() / "AssetBundles/Android/update.json";
  std::filesystem::rename(file, file.string() + "x");
  Load();
  ASSERT_TRUE(TestGame::RunUntil([&] {
    const auto lines = log.Take();
    return std::any_of(lines.begin(), lines.end(),
                       [](const std::string& line) { return line.starts_with("Error: Load:"); });
  }));
  EXPECT_EQ(calls_, 0);
  std::filesystem::rename(file.string() + "x", file);
  Load();
  EXPECT_TRUE(Waited(2));
}

}  // namespace
}  // namespace AssetLoadCfg
