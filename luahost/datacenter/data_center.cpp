/*
 * Opens a data set from its description and copies the binary data files it lists into Lua tables.
 * A library object holds the key for descriptions and makes the data centers, each of which keeps
 * a reference back to it. Opening parses the description, then loads the file list and after it
 * the structures; an export draws on both, so OpenDataSet has to succeed first. Failures of the
 * script, the managers and the chunks end up in one stored text.
 */
#include "luahost/datacenter/data_center.h"

#include <utility>

#include "engine/base/error.h"
#include "engine/base/format.h"
#include "engine/object/register.h"

namespace basetools {

// Instances must be owned by a shared pointer, as CreateBaseToolsLib makes them, because
// CreateDataCenter calls shared_from_this, which throws std::bad_weak_ptr when nobody shares the
// object.
class CBaseToolsLib final : public IBaseToolsLib,
                            public std::enable_shared_from_this<CBaseToolsLib> {
 public:
  explicit CBaseToolsLib(uint32_t dwKey) : m_dwKey(dwKey) {}

  std::unique_ptr<IResScript2> CreateResScript(uint32_t dwStartID) const override {
    return std::make_unique<CResScript2>(dwStartID, m_dwKey);
  }
  scenix::SharedRef<DataCenterLite::IDataCenterLite> CreateDataCenter() const override;

 private:
  uint32_t m_dwKey;
};

scenix::SharedRef<DataCenterLite::IDataCenterLite> CBaseToolsLib::CreateDataCenter() const {
  auto center = std::make_shared<DataCenterLite::CDataCenterLite>();
  center->Init(shared_from_this());
  return center;
}

scenix::SharedRef<IBaseToolsLib> CBaseToolsExporter::CreateBaseToolsLib(uint32_t dwKey) {
  return std::make_shared<CBaseToolsLib>(dwKey);
}

namespace {
const auto kIBaseToolsLib =
    scenix::Register<IBaseToolsLib>().Step<&IBaseToolsLib::CreateDataCenter>();
const auto kCBaseToolsLib = scenix::Register<CBaseToolsLib, IBaseToolsLib>();
const auto kCBaseToolsExporter =
    scenix::Register<CBaseToolsExporter>().Step<&CBaseToolsExporter::CreateBaseToolsLib>();
}  // namespace

namespace DataCenterLite {

bool CDataCenterLite::Init(scenix::SharedRef<const IBaseToolsLib> pBaseLib) {
  m_pBaseLib = std::move(pBaseLib);
  return true;
}

std::string CDataCenterLite::GetLastError() const {
  return m_strLastError;
}

bool CDataCenterLite::OpenDataSet(const std::string& strDataSetFile,
                                  const std::string& strBinDataDirectory,
                                  const scenix::SharedRef<IExternalFileSystem>& pFileSystem) {
  const auto files = pFileSystem ? pFileSystem : std::make_shared<CDefaultFileSystem>();
  // The script has to live until Load returns, since Load works on a reference to its root object.
  const auto script = m_pBaseLib->CreateResScript(0);
  try {
    if (!script->LoadResScript(strDataSetFile, files)) return Fail(script->GetLastError());
    return Load(script->GetResObjectRoot(), strBinDataDirectory, files);
  } catch (const scenix::Error& error) {  // a number that is none
    return Fail(error.what());
  }
}

bool CDataCenterLite::Load(const IResObject2& root, const std::string& strBinDataDirectory,
                           const scenix::SharedRef<IExternalFileSystem>& pFileSystem) {
  constexpr const char* kMissing = "数据集文件损坏, 找不到{0}结点";
  const IResObject2* files = root.GetSubObjectByName("FileInfo");
  if (files == nullptr) return Fail(scenix::Format(kMissing, "FileInfo"));
  if (!m_pDataFileMgr.LoadFileList(files, strBinDataDirectory, pFileSystem)) {
    return Fail(m_pDataFileMgr.strLastError);
  }
  const IResObject2* structures = root.GetSubObjectByName("StructDefine");
  if (structures == nullptr) return Fail(scenix::Format(kMissing, "StructDefine"));
  return m_pStructMgr.LoadStruct(structures) || Fail(m_pStructMgr.GetLastError());
}

// One exporter serves the whole call. The loop goes up by identifier and stops at the first
// failure: with files 0 to 2 and a bad file 1, file 0 is exported and file 2 isn't tried.
bool CDataCenterLite::ExportDataToLua(ILuaInstance& pLuaInstance, int32_t iTablePos,
                                      int32_t iFileID) {
  CExportDataToLua exporter(m_pStructMgr, m_pDataFileMgr, pLuaInstance, iTablePos);
  if (iFileID >= 0) return ExportFile(exporter, iFileID);
  for (int32_t id = 0; id < m_pDataFileMgr.GetFileNums(); ++id) {
    if (!ExportFile(exporter, id)) return false;
  }
  return true;
}

bool CDataCenterLite::ExportFile(CExportDataToLua& exporter, int32_t iFileID) {
  const TDataFileInfo* file = m_pDataFileMgr.GetFileInfo(iFileID);
  if (file == nullptr) return Fail(scenix::Format("指定的数据文件不存在, id = {0}", iFileID));
  CDataChunk* chunk = m_pDataFileMgr.GetDataChunk(iFileID);
  if (chunk == nullptr) {
    return Fail(scenix::Format("指定的数据文件不存在, iFileID={0}   FileName:{1}", iFileID,
                               file->strBinFileName));
  }
  if (chunk->LoadDataArea(exporter)) return true;
  // The exporter's own message wins and comes without the stage and file name that the chunk puts
  // in front. When reading threw before the exporter noted anything, the chunk's text is used.
  return Fail(exporter.GetLastError().empty() ? chunk->strLastError : exporter.GetLastError());
}

// Answers false so that callers can return it directly. Success doesn't clear the text, so it
// counts only after a failed call.
bool CDataCenterLite::Fail(std::string strError) {
  m_strLastError = std::move(strError);
  return false;
}

}  // namespace DataCenterLite

}  // namespace basetools
