#pragma once

#include <memory>
#include <optional>
#include <string>

#include "engine/base/bytes.h"
#include "engine/base/delegate.h"
#include "engine/base/ordered_map.h"
#include "engine/object/ref.h"
#include "engine/scene/component.h"
#include "luahost/datacenter/data_center.h"
#include "luahost/datacenter/external_file_system.h"

namespace Druv::Script {

// The game's configuration tables. Scripts ask for a data set once, and then copy its files into
// tables of their own:
//
//   CS.Druv.Script.GameSchemeMgr.Instance:Init(function()
//     ExportGameSchemeToLua(3, tables)      -- file 3; -1 for all. Gives whether it worked
//   end)
//
// Texts of the language in use are a second data set, with ExportGameSchemeToLua_Lang. Main thread.
class GameSchemeMgr : public scenix::Component {
 public:
  // The text assets of a bundle, kept in memory.
  class AssetBundleFileSystem : public basetools::IExternalFileSystem,
                                public std::enable_shared_from_this<AssetBundleFileSystem> {
   public:
    // The callback comes when the files are there; without any when the bundle can't be had.
    void Init(const std::string& bundleName, const scenix::Delegate<void()>& callback);

    std::optional<scenix::Bytes> ReadAllBytes(const std::string& strFilePath) override;
    bool IsFileExist(const std::string& strFilePath) override;
    std::string GetLastError() override;
    // Changes nothing and answers true.
    bool WriteAllBytes(const std::string& strFilePath, const scenix::Bytes& arrMBS);

    scenix::OrderedMap<std::string, scenix::Bytes> schemeBytes_;
  };
  using DataCenter = basetools::DataCenterLite::IDataCenterLite;

  // The callback comes when the tables can be exported, never after a failure. Later calls do
  // nothing.
  void Init(const scenix::Delegate<void()>& callback);
  // The same for a language, as often as it changes.
  void InitLangScheme(const std::string& langAssetBundleName, const std::string& langDsrName,
                      const scenix::Delegate<void()>& callback);

  void Start() override;

  static inline scenix::SharedRef<basetools::IBaseToolsLib> pToolsLib;
  static inline scenix::Ref<GameSchemeMgr> Instance;
  static constexpr char GameSchemeAssetBundleName[] = "gamescp";
  static constexpr char BattleSchemeAssetBundleName[] = "battlescp";

  scenix::SharedRef<DataCenter> GameSchemeDataCenter;
  scenix::SharedRef<AssetBundleFileSystem> gameSchemeFileSystem;
  scenix::SharedRef<DataCenter> langDataCenter;
  scenix::SharedRef<AssetBundleFileSystem> langFileSystem;
};

}  // namespace Druv::Script
