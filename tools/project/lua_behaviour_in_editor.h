#pragma once

#include <memory>
#include <string>
#include <vector>

#include "engine/asset/asset.h"
#include "engine/lua/lua_env.h"
#include "engine/scene/scene_object.h"

namespace global {

enum class UseType { NETGENERATOR, OTHER };

struct Injection {
  std::string name;
  scenix::Ref<scenix::SceneObject> value;
};

// Runs a developer's script apart from the game's, in a new environment each time it is enabled.
// The script finds `self` and the injections, and may define awake, start, update and ondestroy.
// What it assigns stays in a table of its own. It requires "NAME.txt" from anywhere below the
// `loaders`.
class LuaBehaviourInEditor : public scenix::Component {
 public:
  // Choices for `rootPath` and `microServiceType`. They throw without the project's protocol files.
  static std::vector<std::string> GET_PROTO_PATH();
  static std::vector<std::string> GET_MicroServiceType();

  void Exe();
  // Starts anew, with the script and its awake, then runs the snippet beside it.
  scenix::ValueList ExeScript(std::string Script);

  void OnEnable() override;
  void Start() override;
  void Update() override;
  void OnDestroy() override;

  UseType useType = UseType::OTHER;  // a generator finds the next two, and `clientPath`
  std::string rootPath = "协议所在路径";
  std::string microServiceType = "None";
  bool startWhenPlay = false;  // whether Start runs the snippet
  scenix::Ref<scenix::TextAsset> luaScript;
  std::string Script;  // the snippet
  std::vector<Injection> injections;
  std::vector<std::string> loaders{"Assets/Lua"};

 private:
  static constexpr float GCInterval = 1;

  void MakeSandbox();
  void DropSandbox();

  static inline std::weak_ptr<scenix::LuaEnv> luaEnv;  // the latest of all; that one is ticked
  static inline double lastGCTime = 0;
  scenix::SharedRef<scenix::LuaEnv> own_;
  scenix::LuaFunction luaStart, luaUpdate, luaOnDestroy;
  scenix::LuaTable scriptEnv;
  std::string chunk = "LuaBehaviour";
};

}  // namespace global
