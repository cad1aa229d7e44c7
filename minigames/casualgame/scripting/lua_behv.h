#pragma once

#include <string>
#include <vector>

#include "engine/lua/lua_env.h"
#include "minigames/casualgame/root/tulm_behv.h"

namespace global {
class GameLuaBehaviour;
}

namespace CasualGame::lib_Pelvar {

namespace TulmG {
class TulmReferCollection;
}
class LuaData;

// Names the script of an object. Once the scene is inited it hands its object to the root's
// createLuaComponentDel; the scripts then make their table, put it in luaComp, and bind and enable
// the GameLuaBehaviour, which every such object has.
class LuaBehv : public TulmG::TulmBehv {
 public:
  using Tables = std::vector<scenix::LuaTable>;

  bool forceValidate = false;  // OnValidate runs in Awake and Init
  bool debug = false;
  std::string luaName;
  std::string fullPath;
  std::string luaName2;  // takes the place of luaName
  // For the GameLuaBehaviour.
  bool isStaticType = false;
  bool isLuaHaveLifeCycle = true;
  bool isUpdate = false;
  bool isFixedUpdate = false;
  bool isLateUpdate = false;
  scenix::Ref<global::GameLuaBehaviour> luaBehaviour;
  scenix::Ref<LuaData> luaData;
  scenix::Ref<TulmG::TulmReferCollection> referCol;
  bool hasLuaBehvEvent = false;
  scenix::LuaTable luaComp;

  // The one beside a component that needs it; added when there is none.
  static scenix::Ref<LuaBehv> Beside(const scenix::Component& component);

  // Finds the components beside it, and hands its switches to the GameLuaBehaviour, which it
  // disables.
  virtual void OnValidate();
  virtual void Init();  // hands the object to the scripts once more

  // The tables of others of that luaName: on its object, also below it, also above it.
  scenix::LuaTable GetLuaComp(const std::string& name) const;
  Tables GetLuaComps(const std::string& name) const;
  scenix::LuaTable GetLuaCompInChildren(const std::string& name) const;
  Tables GetLuaCompsInChildren(const std::string& name) const;
  scenix::LuaTable GetLuaCompInParent(const std::string& name) const;
  Tables GetLuaCompsInParent(const std::string& name) const;

  // An object that is stored without its GameLuaBehaviour has never met an editing tool, and gets
  // that here, set up as a tool does it. Whatever is stored with one, or copied, stays as it is.
  void OnLoaded() override;
  void Awake() override;

 private:
  void RequireBehaviour();
  void SetUpAsEditingTool();
  void CreateLuaSide();
};

// One whose script is a global table, and that can be registered as a manager.
class LuaBehvSingleton : public LuaBehv, public TulmG::ITulmSingleton, public TulmG::ITulmAsync {
 public:
  std::string CallLuaFunctionStr;
  scenix::Event<> onAsyncInited;

  void CallLuaFunction(const std::string& str);  // empty: CallLuaFunctionStr

  void OnValidate() override;
  bool needAysncInit() const override;
  bool isAsyncInited() const override;
  void SetAsyncInited(bool isInited) override;
  void SetAysncInitBool(bool bo) override;
  void RegisterOnAsyncInited(scenix::Delegate<void()> a) override;  // runs it at once

 private:
  bool isAsyncInited_ = false;
};

// Has editing tools show the object's values.
class LuaShowData : public scenix::Component {
 public:
  void OnLoaded() override;
  void Awake() override;
};

// The same look-ups from any scene object or component. Those that go down or up pass over a
// LuaBehv that they are given.
class LuaBehvExt {
 public:
  using From = scenix::Ref<scenix::Object>;

  static scenix::Ref<LuaBehv> GetLuaBehv(From go);
  static scenix::Ref<LuaData> GetLuaData(From go);
  static scenix::Ref<TulmG::TulmReferCollection> GetTulmReferCollection(From go);

  static scenix::LuaTable GetLuaComp(From comp);  // of the first, whatever its name
  static scenix::LuaTable GetLuaComp(From comp, const std::string& name);
  static LuaBehv::Tables GetLuaComps(From comp, const std::string& name);
  static scenix::LuaTable GetLuaCompInChildren(From comp, const std::string& name);
  static LuaBehv::Tables GetLuaCompsInChildren(From comp, const std::string& name);
  static scenix::LuaTable GetLuaCompInParent(From comp, const std::string& name);
  static LuaBehv::Tables GetLuaCompsInParent(From comp, const std::string& name);
};

}  // namespace CasualGame::lib_Pelvar
