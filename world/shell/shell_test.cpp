#include <zip.h>

#include "engine/base/file.h"
#include "engine/base/test_folder.h"
#include "engine/frame/timer.h"
#include "engine/scene/scenes.h"
#include "world/input/input_handler.h"
#include "world/input/input_manager.h"
#include "world/lod/level_detail_manager.h"
#include "world/shell/camera_controller.h"
#include "world/shell/core_utils.h"
#include "world/shell/game_app.h"
#include "world/test_map.h"

namespace Druv::Script {
namespace {

using namespace scenix;

// Is initialised only when the test says so.
struct SlowModule : Module {
  using Module::OnInitialized;
  void BeforeInit() override { notes += "before "; }
  void Init() override { notes += "init "; }
  void AfterInit() override { notes += "after "; }
  void Update() override { notes += "update "; }
  void LateUpdate() override { notes += "late "; }
  void BeforeShut() override { notes += "closing "; }
  void Shut() override { notes += "shut "; }
  std::string notes;
};

class ShellTest : public MapTest {
 protected:
  ShellTest() {
    PluginManager::Instance()->Shut();
    Make<InputHandler>();
    Give("folder", folder.Path().string());
  }

  void WriteArchive(const std::vector<std::pair<const char*, std::string_view>>& entries) {
    zip_t* archive = zip_open((folder / "a.zip").c_str(), ZIP_CREATE | ZIP_TRUNCATE, nullptr);
    for (const auto& [name, text] : entries) {
      zip_file_add(archive, name, zip_source_buffer(archive, text.data(), text.size(), 0), 0);
    }
    ASSERT_EQ(zip_close(archive), 0);
  }

  TestFolder folder;
};

TEST_F(ShellTest, TheApplicationWaitsForItsSlowestModuleAndShutsDownOnce) {
  const auto module = std::make_shared<SlowModule>();
  const auto plugin = std::make_shared<global::ClientPlugin>();
  PluginManager::Instance()->Registered(plugin);
  plugin->AddModule(module);
  const auto app = Make<global::ClientApp>();
  Step(2);
  EXPECT_FALSE(app->CanUpdate());
  EXPECT_TRUE(CoreUtils::GetInputManager()->Initialized());
  EXPECT_EQ(PluginManager::Instance()->GetNowTime() - PluginManager::Instance()->GetInitTime(), 20);

  module->OnInitialized();
  EXPECT_TRUE(app->CanUpdate());
  Step();
  app->OnApplicationQuit();
  DestroyImmediate(app);
  EXPECT_EQ(module->notes, "before init after update late closing shut ");
  EXPECT_EQ(CoreUtils::GetInputManager(), nullptr);
}

TEST_F(ShellTest, AModuleMayEndTheApplicationInAnyStepOfItsStart) {
  struct Quitter : Module {
    explicit Quitter(int chosen) : chosen(chosen) {}
    void BeforeInit() override { Reach(0); }
    void Init() override { Reach(1); }
    void AfterInit() override { Reach(2); }
    void Reach(int step) const {
      if (step == chosen) SceneObject::FindComponent<global::ClientApp>()->OnApplicationQuit();
    }
    const int chosen;
  };
  for (const int step : {0, 1, 2}) {
    const auto plugin = std::make_shared<global::ClientPlugin>();
    PluginManager::Instance()->Registered(plugin);
    plugin->AddModule(std::make_shared<Quitter>(step));
    const auto app = Make<global::ClientApp>();
    Step(30);
    EXPECT_FALSE(app->CanUpdate());
    EXPECT_FALSE(Logged("absent"));
    DestroyImmediate(app);
  }
}

TEST_F(ShellTest, ScriptsRegisterPluginsAndModulesUnderUniqueNames) {
  Make<GameApp>();
  Run(R"(
    local Script = CS.Druv.Script
    local manager, plugin, module = Script.PluginManager.Instance(), CS.ClientPlugin(), Script.Module()
    manager:Registered(plugin)
    assert(not pcall(manager.Registered, manager, Script.Plugin("ClientPlugin")))
    plugin:AddModule("mine", module)
    manager:WaitInitAsync(function() calls = (calls or 0) + 1 end)
    Step()
    Same(calls, 1)
    Same(manager:FindModule("Druv.Script.IInputManager"), Script.CoreUtils.inputManager)
    assert(not pcall(plugin.AddModule, plugin, "Druv.Script.IInputManager", module))

    manager:UnRegistered(plugin)
    assert(manager:FindModule("mine") == nil and module:Initialized())
    assert(manager:FindModule("Druv.Script.IInputManager")))");
}

TEST_F(ShellTest, ASingletonIsMadeOnDemandAndASecondEndsItself) {
  const auto first = LevelDetailManager::Instance();
  EXPECT_EQ(first->GetName(), "Druv.Script.LevelDetailManager");
  EXPECT_EQ(first->GetSceneObject()->GetParent()->GetName(), "/UIRoot/ZefContainer/BehvSingleton");
  EXPECT_FALSE(Make<LevelDetailManager>());
  EXPECT_EQ(LevelDetailManager::Instance(), first);
  DestroyImmediate(first);
  EXPECT_TRUE(LevelDetailManager::Instance());
}

TEST_F(ShellTest, UnpacksArchivesButNotOutOfTheFolder) {
  WriteArchive({{"empty/", ""}, {"a.txt", "one"}, {"deep/er/b.txt", "two"}, {"../evil", "x"}});
  EXPECT_TRUE(CoreUtils::unZipFile(folder / "a.zip", folder / "out").starts_with("1; "));
  EXPECT_EQ(TryReadText(folder / "out/deep/er/b.txt"), "two");
  EXPECT_TRUE(std::filesystem::is_directory(folder / "out/empty"));
  EXPECT_FALSE(std::filesystem::exists(folder / "evil"));

  WriteArchive({{"a.txt", "1"}});
  EXPECT_EQ(CoreUtils::unZipFile(" " + (folder / "a.zip").string() + "\n", folder / "out"), " ");
  EXPECT_EQ(TryReadText(folder / "out/a.txt"), "1");
}

TEST_F(ShellTest, UnpackingInTheBackgroundReportsInOrder) {
  WriteArchive({{"d/", ""}, {"a", "one"}, {"d/b", "two"}});
  Run(R"(
    local function Unzip(name, to)
      local notes = ""
      local task = CS.Druv.Script.CoreUtils.unZipFileAsync(folder .. name, folder .. to,
          function() notes = notes .. "error" end,
          function(total) notes = notes .. total .. " files " end,
          function(done, total, path) notes = notes .. done .. "/" .. total .. path:sub(#folder + 1) .. " " end)
      repeat Step() until task.IsCompleted
      return notes
    end
    Same(Unzip("/a.zip", "/out"), "2 files 1/2/out/a 2/2/out/d/b ")
    Same(Unzip("/none.zip", "/out"), "error")
    Same(Unzip("/a.zip", "/out/a"), "2 files error"))");
  EXPECT_TRUE(Logged("out/a"));
}

TEST_F(ShellTest, ScramblesHashesAndLoadsFiles) {
  WriteFileAtomic(folder / "empty", "");
  WriteFileAtomic(folder / "text", std::string(300, 'a'));
  CoreUtils::EncryptFile(folder / "text");
  std::optional<Bytes> loaded;
  const auto load = [&](std::string_view name) {
    loaded.reset();
    CoreUtils::LoadFileAsync("file://" + (folder / name).string(),
                             [&](const Bytes& bytes) { loaded = bytes; });
    EXPECT_TRUE(Logged("LoadFileAsync:file://"));
    while (!loaded) Step();
    return *loaded;
  };
  EXPECT_EQ(load("missing"), Bytes());
  EXPECT_TRUE(Logged("can't load"));
  Give("scrambled", load("text"));
  Run(R"(
    local Utils = CS.Druv.Script.CoreUtils
    assert(scrambled:sub(1, 44) == scrambled:sub(257) and not scrambled:find "aaa")
    Same(Utils.Decrypt(scrambled), ("a"):rep(300))
    Same(Utils.GetFileMd5(folder .. "/empty"), "d41d8cd98f00b204e9800998ecf8427e")
    Same(Utils.GetFileMd5(folder .. "/missing"), ""))");
}

TEST_F(ShellTest, ARestartCancelsTheTimersAndReplacesTheScene) {
  int ticks = 0;
  Timer::Start(
      0.05f, [&] { ++ticks; }, true);
  Step(7);
  Scenes::AddSource("GameApp", R"({"objects": [{"name": "App"}]})");
  CoreUtils::RestarGame();
  Step(10);
  Scenes::RemoveSource("GameApp");
  EXPECT_EQ(ticks, 2);
  EXPECT_TRUE(SceneObject::Find("App") && !camera);
}

TEST_F(ShellTest, TheCameraMoverGlidesInRealTime) {
  Give("mover", camera->GetSceneObject()->AddComponent<Controller::CameraController>());
  Time::SetScale(0);
  Run(R"(
    mover:SetPosition(0, 0, 5)
    mover:SetPosition(10, 0, 0)
    mover:MoveTo(20, 40, 0.2, error)
    Step(5)
    At(camera.transform.position, 15, 20, 5)
    mover:MoveTo(0, 0, 0, function() mover:MoveTo(9, 9, 1, error) end)
    mover:MoveTo(1, 2, 0.1, function() arrived = true end)
    Step(60)
    At(mover:GetPosition(), 1, 2)
    assert(arrived))");
  Time::SetScale(1);
}

}  // namespace
}  // namespace Druv::Script
