#include <cstdint>
#include <memory>
#include <string>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "assets/bundles/load_channel_cfg.h"
#include "engine/base/log_recorder.h"
#include "engine/frame/frame_loop.h"
#include "engine/scene/scene_object.h"

namespace AssetLoadCfg {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::StartsWith;

TEST(ChannelCfg, GivesOnlyValuesOfTheVeryType) {
  scenix::LogRecorder log;
  const auto cfg = scenix::SceneObject::Create("cfg")->AddComponent<ChannelCfg>();
  int64_t number = 1;
  EXPECT_FALSE(cfg->TryGetValue("large", number));
  EXPECT_EQ(number, 0);
  EXPECT_THAT(log.Take(), ElementsAre("Error: ChannelCfg, map 为空"));

  cfg->assetsUpdateInfo = std::make_shared<scenix::ValueMap>(
      scenix::ValueMap{{"large", int64_t{7}}, {"small", int32_t{7}}, {"none", scenix::Value()}});
  EXPECT_TRUE(cfg->TryGetValue("large", number));
  EXPECT_EQ(number, 7);
  EXPECT_FALSE(cfg->TryGetValue("absent", number));
  EXPECT_EQ(number, 0);
  EXPECT_THAT(log.Take(), IsEmpty());
  for (const char* key : {"small", "none"}) {
    EXPECT_FALSE(cfg->TryGetValue(key, number));
    EXPECT_THAT(log.Take(),
                ElementsAre(StartsWith(std::string("Error: 将 ") + key + " 属性转换为 ")));
  }
  scenix::FrameLoop::Reset();
}

}  // namespace
}  // namespace AssetLoadCfg
