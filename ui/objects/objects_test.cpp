/*
 * Tests the components of this folder in running scenes, stepping frames so that their updates,
 * loads and events take place. Each test checks a result from outside: child counts, layers,
 * active states, sorting orders or the text that a delegate received.
 */
#include <thread>

#include <gmock/gmock.h>

#include "assets/bundles/test_game.h"
#include "engine/draw/renderer.h"
#include "engine/ui/test_screen.h"
#include "ui/objects/checkers.h"
#include "ui/objects/dynamic_game_object_loader.h"
#include "ui/objects/log_message_receiver.h"
#include "ui/objects/partical_order.h"

namespace Druv::UI {
namespace {

using namespace scenix;
using ObjectsTest = ScreenTest;

TEST(DynamicGameObjectLoaderTest, HoldsItsObjectsFromLoadToUnload) {
  Base::TestGame game({Base::TestGame::File{"bundles/fx/glow.template.json",
                                            R"({"name": "Glow", "children": [{"name": "Ray"}]})"}});
  ASSERT_TRUE(game.Start());
  const auto make = [] {
    const auto loader = SceneObject::Create("Holder")->AddComponent<DynamicGameObjectLoader>();
    loader->GetSceneObject()->SetLayer(5);
    loader->abnames = {"fx/glow"};
    loader->flowParentLayer = true;
    loader->Load();
    return loader;
  };
  // This holder is destroyed right after its load was asked for, so the completion has to cope
  // with a missing component.
  DestroyImmediate(make()->GetSceneObject());
  const auto loader = make();
  // An Unload straight after Load, then two Loads: whatever became of the first request, one copy
  // must be left.
  loader->Unload();
  loader->Load();
  loader->Load();
  const Ref<Transform> holder = loader->GetTransform();
  ASSERT_TRUE(game.RunUntil([&] { return holder->GetChildCount() > 0; }));
  // A surplus copy gets three more frames to turn up before the children are counted.
  TestScreen::Step(3);
  EXPECT_EQ(holder->GetChildCount(), 1u);
  // The layer is checked on Ray, a child of the copy, to show that it reaches below the loaded
  // object.
  EXPECT_EQ(holder->GetChild(0)->GetChild(0)->GetSceneObject()->GetLayer(), 5);
  loader->Unload();
  TestScreen::Step();
  EXPECT_FALSE(SceneObject::Find("Glow(Clone)"));
}

TEST_F(ObjectsTest, CameraIsOnWhileThereAreWindows) {
  const auto root = SceneObject::Instantiate(ReadTemplate(R"({"name": "Root", "children": [
      {"name": "Camera", "id": "camera"},
      {"name": "Windows", "children": [{"name": "Main"}, {"name": "Shop", "active": false}],
       "components": [
        {"class": "CanvasWithMeshChecker", "id": "switch", "fields": {"m_UICameraGameObject": "#camera"}},
        {"class": "ChildCountChecker", "fields": {"m_OnHasExtraChild": {"calls": [
          {"target": "#switch", "method": "OnHasExtraChild"}]}}}]}]})",
                                                          "root", {}));
  const auto find = [&](const char* path) {
    return root->GetTransform()->Find(path)->GetSceneObject();
  };
  // The limit is the default 1. Start counts both windows, so the first step sees 2 fall to 1 and
  // switches the camera off; opening Shop makes it 2 and switches it on, and closing it switches
  // it off again.
  for (const bool isOpen : {false, true, false}) {
    find("Windows/Shop")->SetActive(isOpen);
    Step();
    EXPECT_EQ(find("Camera")->IsActiveSelf(), isOpen);
  }
}

TEST_F(ObjectsTest, SolidCameraStandsInForAMissingMainOne) {
  const auto checker = SceneObject::Create("Checker")->AddComponent<BackGroundCameraChecker>();
  const auto solid = SceneObject::Create("Solid");
  checker->m_SolidCamera = solid->AddComponent<Camera>();
  // Both objects have to outlive the scene change that the checker waits for.
  for (const auto& kept : {solid, checker->GetSceneObject()}) kept->KeepAcrossScenes();
  Scenes::AddSource("field.scene", R"({"objects": [
      {"name": "Main", "tag": "MainCamera", "components": [{"class": "Camera"}]}]})");
  // Start must run before the load, because it adds the listener for loaded scenes.
  Step();
  Scenes::LoadAsync("field.scene");
  Step(4);
  Scenes::RemoveSource("field.scene");
  EXPECT_FALSE(solid->IsActiveSelf());
  SceneObject::Find("Main")->SetActive(false);
  Step();
  EXPECT_TRUE(solid->IsActiveSelf());
}

TEST_F(ObjectsTest, OwnOrdersAreTakenOnce) {
  const auto renderer = Add("Spark", {})->AddComponent<MeshRenderer>();
  renderer->sortingOrder = 5;
  const auto order = canvas->AddComponent<ParticalOrder>();
  order->SetOrder(100);
  EXPECT_EQ(renderer->sortingOrder, 100);
  // The renderer's own 5 was noted by the first SetOrder, although it wasn't added then. So this
  // gives 200 + 5, not 200 + 100.
  order->SetUseIncrement(true);
  order->SetOrder(200);
  EXPECT_EQ(renderer->sortingOrder, 205);
}

TEST_F(ObjectsTest, ScriptHearsTheMainThreadButNotItself) {
  std::string heard;
  const auto receiver = canvas->AddComponent<LogMessageReceiver>();
  receiver->onRecive = [&](const std::string& line, const std::string&, LogLevel) {
    heard += line;
    Log::Info("echo");
  };
  Step();
  Log::Warning("main");
  // The join makes sure that the worker has logged while the receiver is still listening.
  std::jthread([] { Log::Warning("worker"); }).join();
  DestroyImmediate(receiver);
  Log::Warning("late");
  EXPECT_EQ(heard, "main");
  log.Take();
}

}  // namespace
}  // namespace Druv::UI
