/*
 * Writes decoded records and index entries into nested script tables. Both callbacks look up the
 * file's description, find the structure by name, turn it into a building rule, and then, under
 * Protect, step down to the target table and store the entries one by one. The helpers that push
 * work on the table at the top of the stack and leave their result above it. Tables on the way are
 * made when missing, so data and indices can come in either order. A refusal answers false and
 * leaves its reason in m_strLastError.
 */
#include "luahost/datacenter/export_data_to_lua.h"

#include <utility>

#include "engine/base/format.h"
#include "luahost/datacenter/lua_record_builder.h"

namespace basetools::DataCenterLite {

namespace {
constexpr int32_t kIndices = 1;
constexpr int32_t kRecords = 2;
}  // namespace

// A position counted from the top becomes absolute here, as later pushes would shift it: -1 with
// five values on the stack gives -1 + 5 + 1 = 5.
CExportDataToLua::CExportDataToLua(const CStructElementMgr& structMgr,
                                   const CFileManager& dataFileMgr, ILuaInstance& luaInstance,
                                   int32_t iTablePos)
    : m_pLuaInstance(&luaInstance),
      m_iTablePos(iTablePos < 0 ? iTablePos + luaInstance.lua_gettop() + 1 : iTablePos),
      m_pStructMgr(&structMgr),
      m_pDataFileMgr(&dataFileMgr) {}

const std::string& CExportDataToLua::GetLastError() const {
  return m_strLastError;
}

bool CExportDataToLua::OnCreateIndexObject(int32_t iFileID, int32_t iIndexID,
                                           IDataChunk& pDataChunk, int32_t iObjNums) {
  const TDataFileInfo* file = FindFile(iFileID);
  if (file == nullptr) return false;
  // Indices count from 0, so with two names in the list, 2 is the first identifier refused.
  if (iIndexID >= static_cast<int32_t>(file->arrIndexStruct.size())) {
    return Fail(scenix::Format("{0} 号文件对应的不存在{1}号索引, 请检查数据文件的索引项.  file:{2}",
                               iFileID, iIndexID, file->strBinFileName));
  }
  return __CreateLuaObject(iFileID, true, iIndexID, file->arrIndexStruct[iIndexID], pDataChunk,
                           iObjNums);
}

// The record length is stored in a Protect call of its own, before the structure is looked up. It
// therefore stays in the table even when building the records fails.
bool CExportDataToLua::OnCreateDataObject(int32_t iFileID, IDataChunk& pDataChunk,
                                          int32_t iObjNums) {
  const TDataFileInfo* file = FindFile(iFileID);
  if (file == nullptr) return false;
  // The protected function returns nothing, so this flag carries its outcome. It stays false when
  // PushFile gives up, which has set the error by then.
  bool isDone = false;
  m_pLuaInstance->Protect(m_iTablePos, [&] {
    if (!PushFile(iFileID)) return;
    m_pLuaInstance->lua_pushstring("iRecordLen");
    m_pLuaInstance->lua_pushnumber(static_cast<double>(file->dwRecordLen));
    // Key and value lie on top, which puts the file's table at -3.
    m_pLuaInstance->lua_settable(-3);
    isDone = true;
  });
  return isDone && __CreateLuaObject(iFileID, false, 0, file->strStructName, pDataChunk, iObjNums);
}

const TDataFileInfo* CExportDataToLua::FindFile(int32_t iFileID) {
  const TDataFileInfo* file = m_pDataFileMgr->GetFileInfo(iFileID);
  if (file == nullptr) {
    Fail(scenix::Format("{0} 号文件对应的配置信息不存在, 请检查文件ID是否正确. ", iFileID));
  }
  return file;
}

bool CExportDataToLua::__CreateLuaObject(int32_t iFileID, bool bBuildIndices, int32_t iIndicesID,
                                         const std::string& strStructName, IDataChunk& pDataChunk,
                                         int32_t iObjNums) {
  const IStructElement* structure = m_pStructMgr->GetStructByName(strStructName);
  if (structure == nullptr) {
    return Fail(scenix::Format("{0} 号文件对应的结构定义{1}不存在. ", iFileID, strStructName));
  }
  CLuaRecordBuilder builder;
  // A structure that can't be built ends the call here, before any area is looked up or made.
  if (!builder.BuildRule(*structure)) return Fail(builder.GetLastError());

  bool isDone = false;
  m_pLuaInstance->Protect(m_iTablePos, [&] {
    ILuaInstance& lua = *m_pLuaInstance;
    if (!(bBuildIndices ? __PushIndicesArea(iFileID, iIndicesID) : __PushDataArea(iFileID))) return;
    // Held as an absolute position, because the makers, the key and the record all come to lie
    // above the area.
    const int32_t area = lua.lua_gettop();
    builder.PushMakers(lua);
    // The chunk only gives values in sequence, so records must be built in file order. BuildRecord
    // has to leave exactly one value above the key for lua_settable to take both. With no objects
    // the area is still made, and the call succeeds.
    for (int32_t k = 1; k <= iObjNums; ++k) {
      lua.lua_pushnumber(k);
      builder.BuildRecord(lua, pDataChunk);
      lua.lua_settable(area);
    }
    isDone = true;
  });
  return isDone;
}

// Expects the target table on top and leaves the file's table above it.
bool CExportDataToLua::PushFile(int32_t iFileID) {
  ILuaInstance& lua = *m_pLuaInstance;
  PushField(iFileID);
  if (lua.lua_isnil(-1)) {
    lua.lua_pop(1);
    SetNewTable(iFileID);
    // SetNewTable leaves nothing on the stack, so the new table is fetched again. Its two areas
    // are added only here, and a file table that exists already keeps its contents.
    PushField(iFileID);
    if (lua.lua_istable(-1)) {
      SetNewTable(kIndices);
      SetNewTable(kRecords);
    }
  }
  return lua.lua_istable(-1) || Fail("创建文件时校验失败, 栈顶对象类型不是table");
}

bool CExportDataToLua::__PushDataArea(int32_t iFileID) {
  if (!PushFile(iFileID)) return false;
  PushField(kRecords);
  return m_pLuaInstance->lua_istable(-1) || Fail("__PushDataArea失败, 栈顶对象类型不是table");
}

// The table of one index is made on its first use, since PushFile makes only the area that holds
// them.
bool CExportDataToLua::__PushIndicesArea(int32_t iFileID, int32_t iIndicesID) {
  ILuaInstance& lua = *m_pLuaInstance;
  if (!PushFile(iFileID)) return false;
  PushField(kIndices);
  if (!lua.lua_istable(-1)) return Fail("__PushIndicesArea失败, 栈顶对象类型不是table");
  PushField(iIndicesID);
  if (lua.lua_isnil(-1)) {
    lua.lua_pop(1);
    SetNewTable(iIndicesID);
    PushField(iIndicesID);
  }
  return true;
}

// The key is replaced by its value, so the stack grows by one and the table asked ends up at -2.
void CExportDataToLua::PushField(int32_t iKey) {
  m_pLuaInstance->lua_pushnumber(iKey);
  m_pLuaInstance->lua_gettable(-2);
}

// Key and value are both taken off again, which leaves the table on top as before.
void CExportDataToLua::SetNewTable(int32_t iKey) {
  m_pLuaInstance->lua_pushnumber(iKey);
  m_pLuaInstance->lua_newtable();
  m_pLuaInstance->lua_settable(-3);
}

// Answers false so that callers can return the failure in one step.
bool CExportDataToLua::Fail(std::string strError) {
  m_strLastError = std::move(strError);
  return false;
}

}  // namespace basetools::DataCenterLite
