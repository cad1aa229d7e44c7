#include "tools/diagnostics/game_object_life.h"

#include "engine/draw/renderer.h"
#include "engine/ui/test_screen.h"

namespace global {
namespace {

using namespace scenix;
using ObjectLifeTest = ScreenTest;

TEST_F(ObjectLifeTest, TellsEachEventAndTheTimeEnabled) {
  const auto camera = SceneObject::Create("Camera")->AddComponent<Camera>();
  const auto box = SceneObject::Create("Box");
  box->GetTransform()->SetLocalPosition({0, 0, 5});
  (box->AddComponent<MeshFilter>()->GetMesh())->SetQuad({0, 0, 1, 1});
  box->AddComponent<MeshRenderer>()->SetSharedMaterial(Create<Material>());
  FrameLoop::Step(0.25);
  camera->cullingMask = 0;
  FrameLoop::Step(0.25);
  camera->cullingMask = -1;
  box->AddComponent<GameObjectLifeTest>();
  FrameLoop::Step(0.125);
  camera->cullingMask = 0;
  FrameLoop::Step(0.125);
  DestroyImmediate(box);

  std::vector<std::string> expected;
  for (const char* event : {"Awake", "OnEnable;  startTime:0.5", "Start", "OnBecameVisible",
                            "OnBecameInvisible", "OnDisable;  durTimer:0.25", "OnDestroy"}) {
    expected.push_back(Format("Warning: GameObjectLifeTest----name:Box;event:{0}", event));
  }
  EXPECT_EQ(log.Take(), expected);
}

}  // namespace
}  // namespace global
