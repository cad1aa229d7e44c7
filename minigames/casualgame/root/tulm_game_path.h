#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/asset/asset.h"

namespace CasualGame::lib_Pelvar::TulmG {

// Where the content of a plug-in lies, and where editing tools are to put it.
class TulmPlugin : public scenix::DataAsset {
 public:
  std::string description, pluginName, pluginPath;
  std::string artFolderCur, artFolderTar;
  std::string dataFolderCur, dataFolderTar;
  std::string luaFolderCur, luaFolderTar;
  std::string matFolderCur, matFolderTar;
  std::string otherFolderCur, otherFolderTar;
  std::string prefabFolderCur, prefabFolderTar;
  std::string scriptFolderCur, scriptFolderTar;
  std::string shaderFolderCur, shaderFolderTar;
};

// The name and the folders of a casual game, for its scripts and for editing tools.
class TulmGamePath : public scenix::DataAsset {
 public:
  static constexpr std::string_view Art = "Art";
  static constexpr std::string_view Data = "Data";
  static constexpr std::string_view Lua = "Lua";
  static constexpr std::string_view Mat = "Material";
  static constexpr std::string_view Other = "Other";
  static constexpr std::string_view Prefab = "Prefab";
  static constexpr std::string_view Script = "Script";
  static constexpr std::string_view Shader = "Shader";

  // Those of the root that woke last.
  static inline scenix::Ref<TulmGamePath> instance;
  static inline std::optional<std::string> GameNameStatic;

  // `instance`, else that of the current root; absent after a log line when there is no root.
  static scenix::Ref<TulmGamePath> Instance();
  static void SetInstance(scenix::Ref<TulmGamePath> path);

  std::string gameName;
  std::string gamePath, artPath, dataPath, luaPath, matPath;
  std::string otherPath, prefabPath, scriptPath, shaderPath;
  std::string PoolReferSo = "Assets/CasualGame/Sample/Data/PoolReferSo.asset";
  std::string savePath = "Sample_save";
  std::string FolderPath = "Assets/CasualGame/Sample";
  std::string AssetBundlePrefix = "casualgame/Sample/";
  std::string softShadowHiddenFolder = "CasualGame/Sample";
  std::string softShadowUIFolder = "CasualGame/Sample";
  std::vector<scenix::Ref<TulmPlugin>> plugins;

  static inline scenix::Ref<TulmGamePath>
      _Instance;  // the last one that was set or taken from a root
};

}  // namespace CasualGame::lib_Pelvar::TulmG
