#include "tools/diagnostics/u_profile_stats_script.h"

#include <gmock/gmock.h>

#include "engine/ui/test_screen.h"

namespace Druv::Script {
namespace {

using namespace scenix;
using testing::EndsWith;
using testing::HasSubstr;

class ProfileStatsTest : public ScreenTest {
 protected:
  ProfileStatsTest() {
    UProfileStatsScript::OpenProfileStats();
    EXPECT_EQ(log.Take(), std::vector<std::string>{"Log: UProfileStatsScript OnEnable"});
    overlay = UProfileStatsScript::GetInstance();
  }

  static std::string Shown() { return Immediate::GetLabels().back().text; }

  static constexpr Vector2 kButton{20, 380};
  Ref<UProfileStatsScript> overlay;
};

TEST_F(ProfileStatsTest, ButtonShowsRowsThatWereKeptUpWhileHidden) {
  int64_t gold = 50000;
  overlay->RegistgerValue("gold", [&] { return gold++; });
  overlay->RegistgerValue("gold", [] { return int64_t{0}; });
  Swipe({20, 20}, kButton);
  EXPECT_EQ(Shown(), "Performence Stats");
  Tap(kButton);
  EXPECT_THAT(Shown(), EndsWith("GC Allocated In Frame:[0, 0, 0]\ngold:[50004, 50000, 50004]\n"));

  const std::string before = Shown();
  overlay->RegistgerValue("bad", []() -> int64_t { throw Error("bad"); });
  Step();
  EXPECT_EQ(Shown(), before);
  EXPECT_EQ(log.Take().size(), 1u);
  overlay->SetEnabled(false);
  Step();
  EXPECT_TRUE(Immediate::GetLabels().empty());
}

TEST_F(ProfileStatsTest, FrameRateComesAfterSixtyFramesThenFiftyNine) {
  const auto pass = [](int frames) {
    while (frames-- > 0) FrameLoop::Step(1.0 / 32);
  };
  Input::PressTouch(0, kButton);
  Input::ReleaseTouch(0);
  pass(59);
  EXPECT_THAT(Shown(), HasSubstr("\nFPS:[0, 0, 0]"));
  pass(1);
  EXPECT_THAT(Shown(), HasSubstr("\nFPS:[32, 0, 32]"));
  pass(59);
  EXPECT_THAT(Shown(), HasSubstr("\nFPS:[33, 0, 33]"));
}

TEST_F(ProfileStatsTest, CountersFollowWhatIsMadeAndDrawn) {
  const tools::ProfilerSample before = tools::ProfilerSampler().Restart();
  Create<Texture>(1024, 512);
  AddImage("A", {0, 0, 9, 9});
  AddImage("B", {0, 0, 9, 9});
  const tools::ProfilerSample after = tools::ProfilerSampler().Restart();
  EXPECT_EQ(after.m_textureMemoryRecorder - before.m_textureMemoryRecorder, 2 << 20);
  EXPECT_EQ(after.m_gameObjectsInScenesRecorder - before.m_gameObjectsInScenesRecorder, 2);
  Tap(kButton);
  EXPECT_THAT(Shown(),
              HasSubstr("SetPass Calls:[1, 0, 1]\nDraw Calls:[2, 0, 2]\nVertices:[8, 0, 8]"));
}

TEST_F(ProfileStatsTest, ManyObjectsAreCountedOverSeveralFrames) {
  tools::ProfilerSampler sampler;
  const int64_t before = sampler.Restart().m_gameObjectsInScenesRecorder;
  std::vector<Ref<SceneObject>> made;
  for (int i = 0; i < 2000; ++i) made.push_back(SceneObject::Create("One"));
  sampler.Step();
  EXPECT_EQ(sampler.GetSample().m_gameObjectsInScenesRecorder, before);
  DestroyImmediate(made.front());
  for (int frame = 0; frame < 20; ++frame) sampler.Step();
  EXPECT_EQ(sampler.GetSample().m_gameObjectsInScenesRecorder, before + 1999);
}

}  // namespace
}  // namespace Druv::Script
