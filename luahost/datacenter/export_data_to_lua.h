#pragma once

#include <cstdint>
#include <string>

#include "luahost/datacenter/data_chunk.h"
#include "luahost/datacenter/file_manager.h"
#include "luahost/datacenter/lua_instance.h"
#include "luahost/datacenter/struct_element_mgr.h"

namespace basetools::DataCenterLite {

// Puts the contents of data files into a script table T. For a file F:
//
//   T[F].iRecordLen      as the description states it
//   T[F][1][i][k]        entry k, from 1, of index i, from 0
//   T[F][2][k]           record k, from 1
class CExportDataToLua final : public IDataObjectCreator {
 public:
  // The table's position can count from the top of the stack as it is now.
  CExportDataToLua(const CStructElementMgr& structMgr, const CFileManager& dataFileMgr,
                   ILuaInstance& luaInstance, int32_t iTablePos);

  // These throw Error for a file that ends too soon, and for script errors.
  bool OnCreateDataObject(int32_t iFileID, IDataChunk& pDataChunk, int32_t iObjNums) override;
  bool OnCreateIndexObject(int32_t iFileID, int32_t iIndexID, IDataChunk& pDataChunk,
                           int32_t iObjNums) override;
  const std::string& GetLastError() const override;

 private:
  const TDataFileInfo* FindFile(int32_t iFileID);
  bool __CreateLuaObject(int32_t iFileID, bool bBuildIndices, int32_t iIndicesID,
                         const std::string& strStructName, IDataChunk& pDataChunk,
                         int32_t iObjNums);
  bool Fail(std::string strError);

  // Inside Protect. These push a table, or answer false.
  bool PushFile(int32_t iFileID);
  bool __PushDataArea(int32_t iFileID);
  bool __PushIndicesArea(int32_t iFileID, int32_t iIndicesID);
  void PushField(int32_t iKey);    // of the table on the stack
  void SetNewTable(int32_t iKey);  // in the table on the stack

  std::string m_strLastError;
  ILuaInstance* m_pLuaInstance;
  int32_t m_iTablePos;
  const CStructElementMgr* m_pStructMgr;
  const CFileManager* m_pDataFileMgr;
};

}  // namespace basetools::DataCenterLite
