#pragma once

#include <filesystem>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "minigames/base/containers/behv_singleton.h"
#include "minigames/lua/lua_env_handle.h"

namespace zerk::MiniGameBase {

// Keeps the environment of a mini-game's scripts: one that it is handed, which it never ends, or
// one of its own, which ends with the manager. That one finds module "a.b" in a file "a.b.txt"
// anywhere below "CasualGame" in the application's data folder, and then where the main one does.
// Errors of scripts are logged. Main thread.
class LuaVmManager : public BehvSingleton<LuaVmManager> {
 public:
  using Handle = scenix::SharedRef<Druv::Script::LuaEnvHandle>;

  std::string commonMainScriptName = "zerk_common_game_ctrl";

  // Adopts the environment. Given none, it makes its own and runs the common script.
  void Create(Handle environment);
  void CreateAsync(Handle environment, scenix::Delegate<void()> cb);
  void SetCustomLuaEnv(Handle environment);
  Handle GetLuaEnv() const;  // null when there is none
  // A new environment of its own in place of the present one; no script is run.
  void Restart();

  void LoadScript(const std::string& scriptName);
  void ReloadScript(const std::string& scriptName);
  // What the chunk returns; nothing when it fails or there is no environment.
  std::optional<scenix::ValueList> SafeDoString(const std::string& scriptContent);

  std::optional<scenix::Bytes> CustomLoader(const std::string& filepath);
  // The file of a module below `path`; empty when there is none. The folder is listed only once.
  std::string GetAllFilesAndDertorys(const std::string& path, const std::string& filename);

  void InitLuaEnv();  // nothing while an adopted one is there
  void DisposeLuaEnv();
  void LoadCommonLua();
  // Nothing for an empty path or a missing file; nothing after a log line for one that can't be
  // read.
  static std::optional<scenix::Bytes> SafeReadAllBytes(const std::string& inFile);
  scenix::Routine WaitLoadAllLua(scenix::Delegate<void()> cb);

  void OnDispose() override;
  void Awake() override;
  void Update() override;
  void OnDestroy() override;

 private:
  template <class Work>
  void RunGuarded(const Work& work);

  Handle luaEnv;
  std::unique_ptr<scenix::LuaEnv> own_;
  bool isDone = false;
  std::optional<std::vector<std::filesystem::path>> allFiles;
};

}  // namespace zerk::MiniGameBase
