#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "luahost/datacenter/export_data_to_lua.h"
#include "luahost/datacenter/external_file_system.h"
#include "luahost/datacenter/file_manager.h"
#include "luahost/datacenter/lua_instance.h"
#include "luahost/datacenter/res_script.h"
#include "luahost/datacenter/struct_element_mgr.h"

namespace basetools {

namespace DataCenterLite {

// One data set: a description and the data files that it lists. Operations answer false on failure,
// and GetLastError says why. One thread at a time.
class IDataCenterLite {
 public:
  virtual ~IDataCenterLite() = default;
  virtual std::string GetLastError() const = 0;
  // Once for each data center. Reads the description; the data files only have to be there. Without
  // a file system they are local files.
  virtual bool OpenDataSet(const std::string& strDataSetFile,
                           const std::string& strBinDataDirectory,
                           const scenix::SharedRef<IExternalFileSystem>& pFileSystem) = 0;
  // Puts a file, or all of them for a negative identifier, into the table at `iTablePos` (see
  // export_data_to_lua.h). What was put there before a failure stays.
  virtual bool ExportDataToLua(ILuaInstance& pLuaInstance, int32_t iTablePos, int32_t iFileID) = 0;
};

}  // namespace DataCenterLite

class IBaseToolsLib {
 public:
  virtual ~IBaseToolsLib() = default;
  virtual std::unique_ptr<IResScript2> CreateResScript(uint32_t dwStartID) const = 0;
  // It keeps the library.
  virtual scenix::SharedRef<DataCenterLite::IDataCenterLite> CreateDataCenter() const = 0;
};

class CBaseToolsExporter {
 public:
  // `dwKey` opens scrambled descriptions.
  static scenix::SharedRef<IBaseToolsLib> CreateBaseToolsLib(uint32_t dwKey);
};

namespace DataCenterLite {

class CDataCenterLite final : public IDataCenterLite {
 public:
  bool Init(scenix::SharedRef<const IBaseToolsLib> pBaseLib);

  std::string GetLastError() const override;
  bool OpenDataSet(const std::string& strDataSetFile, const std::string& strBinDataDirectory,
                   const scenix::SharedRef<IExternalFileSystem>& pFileSystem) override;
  bool ExportDataToLua(ILuaInstance& pLuaInstance, int32_t iTablePos, int32_t iFileID) override;

 private:
  bool Load(const IResObject2& root, const std::string& strBinDataDirectory,
            const scenix::SharedRef<IExternalFileSystem>& pFileSystem);
  bool ExportFile(CExportDataToLua& exporter, int32_t iFileID);
  bool Fail(std::string strError);

  scenix::SharedRef<const IBaseToolsLib> m_pBaseLib;
  std::string m_strLastError;
  CFileManager m_pDataFileMgr;
  CStructElementMgr m_pStructMgr;
};

}  // namespace DataCenterLite

}  // namespace basetools
