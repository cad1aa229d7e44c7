#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <unordered_map>
#include <utility>
#include <vector>

#include "assets/versions/hash_check.h"
#include "core/config/res_key.h"
#include "engine/base/event.h"
#include "engine/lua/lua_env.h"
#include "engine/scene/component.h"
#include "luahost/script_compiler.h"

namespace Druv::Script {

enum class SEL_TABLE { en_ulvex = 0, cn = 1 };

// Starts the game's scripts. When the asset loader is ready it takes them from the script bundle,
// from packs that bundles delivered, or from packs that it compiled itself at an earlier start;
// then it makes the script environment, runs the module "init" and looks up the functions that
// MainLoop calls. Later the scripts hand more scripts to it. Main thread.
class LuaManager : public scenix::Component {
 public:
  static inline scenix::Ref<LuaManager> Instance;

  void SetIsByteCodeLoader(bool flag);
  // The same for a manager that isn't there yet.
  static void SetIsByteCodeLoaderAtStart(bool flag) { isByteCodeLoaderAtStart = flag; }
  bool IsCoreScriptLoadFromVFS() const;

  // Takes named scripts, or protocol descriptions when the asset's name has "exec_pb" in it.
  void AddRKLoader(scenix::Ref<Common::ResKey> resKey);

  // Bring a pack into use; the callback comes when its scripts can be required.
  void LoadVFSAsync(const std::string& packName, const scenix::Delegate<void()>& callback);
  void LoadByteCodeAsync(const std::string& packName, const scenix::Delegate<void()>& callback);
  static std::string GetCacheRawName(const std::string& assetName);
  static bool HasByteCodeCache(const std::string& assetName);

  static int32_t GetLuaMemory();  // kilobytes
  void RegisterDestroy(const scenix::Delegate<void()>&);
  float GetDecryptorPercent() const;

  // Has the saved copy of a bundle taken instead of the shipped or cached one.
  static void UsePersistentFiles(const std::string& abName);
  static void RemoveHastAssetByABName(const std::string& abName,
                                      const scenix::SharedRef<Base::hashCheck>& list,
                                      const std::string& desc);

  static std::string LuaScriptAssetBundleNameWithSeason();
  static std::string LuaScriptVFSAssetBundleNameWithSeason();
  static std::string PBAssetBundleNameWithSeason();
  static std::string PBAssetVFSBundleNameWithSeason();
  static bool IsSystem32();

  // The module "init" has run to its end, at the start and after each restart.
  static inline scenix::Event<> Started;

  // What MainLoop calls; empty until the scripts run, and for functions that they don't have.
  scenix::Delegate<void(bool)> ClickBackBtn;
  scenix::Delegate<void(float)> FixedUpdateFunc;
  scenix::Delegate<void(float)> UpdateFunc;
  scenix::Delegate<void()> LateUpdateFunc;
  scenix::Delegate<void()> OnEndOfFrameFunc;
  scenix::Delegate<void(float)> UpdateOnDemandFunc;

  SEL_TABLE TabelMarkCn = SEL_TABLE::en_ulvex;
  static inline bool bNonLua = false;  // these three are developer switches
  static inline bool bDeleteLua = false;
  static inline bool bCachingLua = false;
  static inline bool isPBNew = false;
  static inline bool isVFSLoader = false;
  static inline bool useBytesFile = false;
  static inline std::string EssentialPBTableName = "__ESSENTIAL_PB";
  static inline bool bSimulatAbAndLocalLua = false;
  static inline bool LUA_SCRIPT_ASSET_ENABLE = false;
  static inline bool LUA_PRECOMPILE_ENABLE = false;
  static inline int32_t mainThreadId = 1;

  void Awake() override;
  void Start() override;
  void Update() override;
  void OnDestroy() override;

 private:
  static const bool kSteps;

  using Scripts = std::unordered_map<std::string, scenix::Bytes>;

  scenix::Routine StartUp();
  void ReadSwitches();
  static void ApplyServerMarks();
  scenix::Routine LoadScripts();
  scenix::Routine LoadScriptBundle();
  bool OnWaitUntilDecrytorComplete();
  void TakeScriptBundle(const scenix::Value& assets);
  scenix::Routine LoadVFSCoro(std::string packName, bool bDeleteCache,
                              scenix::Delegate<void()> callback);
  scenix::Routine LoadByteCodeCoro(std::string packName, scenix::Delegate<void()> callback);
  scenix::Routine TakePack(std::string bundle);
  scenix::Routine MapPack(std::string fileName);
  static void AddLoaderOnce(scenix::LuaEnv& environment);
  void SetUpEnvironment();
  void SetLuaGlobals();
  bool RunInit();
  void InstallTracebacks();
  void FetchFrameFunctions();
  void AddProtocols(const Common::ResKey& resKey);
  void AddScripts(const Common::ResKey& resKey);
  std::optional<scenix::Bytes> ScriptLoader(const std::string& module);
  void InitProgressUI();
  void SetDecryptorPercent(float percent);

  static inline bool isByteCodeLoaderAtStart = false;
  bool bIsByteCodeLoader = isByteCodeLoaderAtStart;
  bool bIsCoreScriptLoadFromVFS = false;
  scenix::LuaEnv* luaEnv = nullptr;
  Scripts m_ScriptTextBytes;        // wait to be required
  Scripts m_backupScriptTextBytes;  // sources beside byte code, in a 32-bit process
  std::vector<std::pair<std::string, scenix::Bytes>> binaryPBData;
  std::unique_ptr<CompileInfo> pbCompileInfo;
  scenix::SharedRef<ScriptCompiler> compiler_;
  double decryptorStartTime = 0;
  float decryptorPercent = -1;
  bool bundleFailed_ = false;
};

}  // namespace Druv::Script
