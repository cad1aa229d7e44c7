#include "core/runtime/dont_destroy_on_load.h"

#include <vector>

#include <gmock/gmock.h>

#include "engine/base/log_recorder.h"
#include "engine/frame/frame_loop.h"
#include "engine/scene/scenes.h"

namespace Druv::Base {
namespace {

using testing::ElementsAre;

std::vector<std::string> KeptNames() {
  std::vector<std::string> names;
  for (const auto& root : scenix::Scenes::GetKeptRoots()) names.push_back(root->GetName());
  return names;
}

TEST(DontDestroyOnLoad, KeepsOneObjectForATagThroughSceneChanges) {
  scenix::LogRecorder log;
  const int targets = StaticVariableCleanupManager::GetRegisteredTargetCount();
  scenix::Scenes::AddSource("start.scene", R"({"objects": [
      {"name": "Plain", "components": [{"class": "Druv.Base.DontDestroyOnLoad"}]},
      {"name": "Sound", "components": [{"class": "Druv.Base.DontDestroyOnLoad",
                                        "fields": {"SingeTag": "sound"}}]},
      {"name": "Scenery"}]})");
  const auto load = [] {
    scenix::Scenes::LoadAsync("start");
    scenix::FrameLoop::Step(0.01);
  };
  load();
  EXPECT_THAT(KeptNames(), ElementsAre("Plain", "Sound"));
  load();
  EXPECT_THAT(KeptNames(), ElementsAre("Plain", "Sound", "Plain"));
  EXPECT_THAT(log.Take(), ElementsAre("Error: duplicate awake :Sound"));
  EXPECT_EQ(StaticVariableCleanupManager::GetRegisteredTargetCount(), targets + 3);

  // A restart forgets the tags; an ended object frees its tag by itself.
  StaticVariableCleanupManager::CleanupAll();
  load();
  EXPECT_THAT(KeptNames(), ElementsAre("Plain", "Sound", "Plain", "Plain", "Sound"));
  for (const auto& root : scenix::Scenes::GetKeptRoots()) DestroyImmediate(root);
  EXPECT_EQ(StaticVariableCleanupManager::GetRegisteredTargetCount(), targets);
  load();
  EXPECT_THAT(KeptNames(), ElementsAre("Plain", "Sound"));
  EXPECT_TRUE(log.Take().empty());
  scenix::FrameLoop::Reset();
}

}  // namespace
}  // namespace Druv::Base
