#include "engine/scene/scenes.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/frame/frame_loop.h"
#include "engine/object/register.h"

namespace scenix {
namespace {

using testing::ElementsAre;

std::vector<std::string> calls;

class Reporter : public Component {
 public:
  void Awake() override { calls.push_back("Awake " + text); }
  void Start() override { calls.push_back("Start " + text); }
  void OnDestroy() override { calls.push_back("OnDestroy " + text); }
  std::string text;
};
const auto kReporter = Register<Reporter, Component>().Field<&Reporter::text>();

std::string SceneWith(const std::string& text) {
  return R"({"objects": [{"name": "root", "components": [
      {"class": "Reporter", "fields": {"text": ")" +
         text + R"("}}]}]})";
}

class ScenesTest : public testing::Test {
 protected:
  void SetUp() override {
    calls.clear();
    Scenes::AddSource("scenes/first.scene", SceneWith("1"));
    Scenes::AddSource("scenes/second.scene", SceneWith("2"));
  }
  void TearDown() override { FrameLoop::Reset(); }

  static std::vector<std::string> Step() {
    FrameLoop::Step(0.01);
    return std::exchange(calls, {});
  }
};

TEST_F(ScenesTest, LoadsTakeEffectBetweenFramesInOrder) {
  const auto first = Scenes::LoadAsync(0);
  const auto second = Scenes::LoadAsync("second", SceneMode::Additive);
  EXPECT_FALSE(first->IsDone());
  EXPECT_THAT(Step(), ElementsAre("Awake 1", "Awake 2"));
  EXPECT_TRUE(second->IsDone());
  EXPECT_EQ(Scenes::GetActiveSceneName(), "first");
  EXPECT_EQ(Scenes::GetRoots().size(), 2u);
  EXPECT_THAT(Step(), ElementsAre("Start 1", "Start 2"));
  Scenes::LoadAsync("scenes/first.scene");
  EXPECT_THAT(Step(), ElementsAre("OnDestroy 1", "OnDestroy 2", "Awake 1"));
}

}  // namespace
}  // namespace scenix
