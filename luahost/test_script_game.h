#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include <gtest/gtest.h>

#include "assets/bundles/test_game.h"
#include "core/runtime/message_manager.h"
#include "engine/lua/lua_env.h"
#include "engine/scene/scene_object.h"
#include "luahost/lua_environment.h"
#include "luahost/lua_manager.h"
#include "luahost/main_loop.h"

namespace Druv::Script {

// The client's start scene around a small game. Its scripts lie in "bundles/luascript/".
class ScriptGame : public testing::Test {
 protected:
  explicit ScriptGame(const std::vector<Base::TestGame::File>& files,
                      std::string_view settings = "{}")
      : game(With(files), settings) {}
  ~ScriptGame() override { End(); }

  // Comes back when the scripts are called each frame.
  void Start() {
    Open();
    ASSERT_TRUE(game.RunUntil([] { return bool(LuaManager::Instance->UpdateFunc); }));
  }
  // Begins the start only.
  void Open() {
    scenix::SceneObject::Create("MainLoop")->AddComponent<MainLoop>();
    scenix::SceneObject::Create("LuaEnvironment")->AddComponent<LuaEnvironment>();
    scenix::SceneObject::Create("LuaManager")->AddComponent<LuaManager>();
    ASSERT_TRUE(game.Start());
  }
  // As when the player closes the game and opens it again.
  void Restart() {
    End();
    Start();
  }
  void End() {
    game.Stop();
    LuaEnvironment::Reset();
    // Who listened from there is gone.
    Base::MessageManager::Clear();
    MainLoop::OnApplicationPauseHandler.Clear();
  }

  template <class T>
  static std::optional<T> Global(std::string_view name) {
    return LuaEnvironment::LuaEnv()->GetGlobals().Get<T>(name);
  }

  Base::TestGame game;

 private:
  // What every game needs, unless it has its own.
  static std::vector<Base::TestGame::File> With(const std::vector<Base::TestGame::File>& files) {
    std::vector<Base::TestGame::File> all = {
        {"resources/game_config.json", R"({"RESOURCE_PASS_PHRASE": "test"})"},
        {"bundles/luascript/bundle.json", "{}"}};
    all.insert(all.end(), files.begin(), files.end());
    return all;
  }
};

}  // namespace Druv::Script
