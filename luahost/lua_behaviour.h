#pragma once

#include <string>
#include <vector>

#include "engine/asset/asset.h"
#include "engine/lua/lua_env.h"
#include "engine/scene/component.h"

namespace Druv::Script {

// Gives one scene object a script of its own. The module comes from a text asset, set in the scene
// or loaded out of a bundle; the object that its New makes gets Awake, Start and OnDestroy at the
// component's own.
class LuaBehaviour : public scenix::Component {
 public:
  scenix::Ref<scenix::Object> luaScript;  // a text asset; the first that is set of these three
  std::string prefabDatabase;             // a bundle with a template that lists named objects,
  std::string doTextAssetName;            // and which of them is the module
  std::string luaScriptAssetBundleName;   // a bundle with the module itself
  std::string luaInitFncName;             // called after Awake with strParams
  std::vector<std::string> strParams;
  static inline std::string fileExtension = ".txt";

  // The component of the template that the module came from.
  scenix::Ref<scenix::Component> GetDatabase() const { return database; }

  void Awake() override;
  void Start() override;
  void OnDestroy() override;

 private:
  static const bool kSteps;

  // Gets what was loaded, or none, and the path that it was to come from.
  using Complete = void (LuaBehaviour::*)(const scenix::Ref<scenix::Object>& obj,
                                          const std::string& assetPath);
  scenix::Routine Load(std::string bundleName, Complete complete);
  void OnDatabaseLoadComplete(const scenix::Ref<scenix::Object>& obj, const std::string& assetPath);
  void OnScriptLoadComplete(const scenix::Ref<scenix::Object>& obj, const std::string& assetPath);
  void InitScript();
  template <class T>
  void CallInit(const std::string& function, const std::vector<T>& arguments);

  scenix::Ref<scenix::Component> database;
  scenix::LuaFunction luaStart;
  scenix::LuaFunction luaOnDestroy;
  scenix::LuaTable scriptModule;
  scenix::LuaTable scriptObject;
};

}  // namespace Druv::Script
