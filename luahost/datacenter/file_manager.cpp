/*
 * Turns the file entries of a description into loaded chunks, stored by file identifier. Each
 * entry is read, checked and loaded before it takes its slot. Identifiers must be unique and below
 * the number of entries, so a full load leaves no slot empty. The first failure stops the work,
 * with earlier files still in place and the other slots null.
 */
#include "luahost/datacenter/file_manager.h"

#include <utility>

#include "engine/base/format.h"

namespace basetools::DataCenterLite {

namespace {

// Properties left out take defaults. A single file can do without FILEID and gets 0, but two such
// entries would clash in Check.
TDataFileInfo ReadFileInfo(const IResObject2& node) {
  TDataFileInfo info;
  info.iFileID = node.GetPropertyInt("FILEID", 0);
  info.strBinFileName = node.GetPropertyString("BIN_FILE_NAME", "");
  info.iIndexNums = node.GetPropertyInt("INDEX_NUMS", 0);
  info.dwRecordLen = static_cast<uint32_t>(node.GetPropertyInt("RECORD_LEN", 0));
  info.iStringEncoding = node.GetPropertyInt("STR_ENCODING", 0);
  info.iIsLittleEndian = node.GetPropertyInt("LITTLE_ENDIAN", 1);
  info.strStructName = node.GetPropertyString("STRCUT_NAME", "");
  // Names are numbered from 0 and end at the first one missing or empty: with 0, 1 and 3 given,
  // only two are taken.
  for (int32_t i = 0;; ++i) {
    std::string name = node.GetPropertyString(scenix::Format("INDEX_NAME_{0}", i), "");
    if (name.empty()) return info;
    info.arrIndexStruct.push_back(std::move(name));
  }
}

}  // namespace

bool CFileManager::LoadFileList(const IResObject2* pFileInfoNode,
                                const std::string& strBinDataDirectory,
                                const scenix::SharedRef<IExternalFileSystem>& pFileSystem) {
  if (pFileInfoNode == nullptr) {
    strLastError = "pFileInfoNode == null";
    return false;
  }
  const int32_t count = pFileInfoNode->GetSubObjectCount();
  // Both lists start again with null slots, which drops an earlier load. Check needs them at full
  // size, as it takes its upper bound from there.
  m_arrDataChunk = std::vector<std::unique_ptr<CDataChunk>>(count);
  m_arrFileInfo = std::vector<std::unique_ptr<TDataFileInfo>>(count);
  for (int32_t i = 0; i < count; ++i) {
    TDataFileInfo file = ReadFileInfo(*pFileInfoNode->GetSubObjectByIndex(i));
    const int32_t id = file.iFileID;
    // Has to come before the identifier is used as a subscript below.
    if (std::string reason = Check(file); !reason.empty()) {
      strLastError = std::move(reason);
      return false;
    }
    // Without a directory the name stays bare, with no slash in front, which suits file systems
    // that look files up by name alone.
    const std::string path = strBinDataDirectory.empty()
                                 ? file.strBinFileName
                                 : strBinDataDirectory + "/" + file.strBinFileName;
    auto chunk = std::make_unique<CDataChunk>();
    if (!chunk->Init(id, path, pFileSystem, file.iIsLittleEndian != 0,
                     file.iStringEncoding == 0 ? enStringEncoding_gbk : enStringEncoding_utf8)) {
      strLastError =
          scenix::Format("加载数据文件发生错误.  FileID:{0}   Reason:{1}", id, chunk->strLastError);
      return false;
    }
    // Stored only once the chunk has loaded, so a file with a description here has its data too.
    m_arrFileInfo[id] = std::make_unique<TDataFileInfo>(std::move(file));
    m_arrDataChunk[id] = std::move(chunk);
  }
  return true;
}

// The range is tested before the slot is looked at. With three entries, 0 to 2 pass.
std::string CFileManager::Check(const TDataFileInfo& info) const {
  if (info.iFileID < 0 || info.iFileID >= GetFileNums()) {
    return scenix::Format("文件ID异常.  iFileID:{0}  > {1}", info.iFileID, GetFileNums());
  }
  if (m_arrFileInfo[info.iFileID] != nullptr) {
    return scenix::Format("存在多个ID相同的数据块.  iFileID:{0}", info.iFileID);
  }
  return info.strBinFileName.empty() ? "bin文件名为NULL" : "";
}

// A slot that a failed load left empty gives null as well, just like an identifier out of range.
CDataChunk* CFileManager::GetDataChunk(int32_t iFileID) const {
  return iFileID < 0 || iFileID >= GetFileNums() ? nullptr : m_arrDataChunk[iFileID].get();
}

const TDataFileInfo* CFileManager::GetFileInfo(int32_t iFileID) const {
  return iFileID < 0 || iFileID >= GetFileNums() ? nullptr : m_arrFileInfo[iFileID].get();
}

int32_t CFileManager::GetFileNums() const {
  return static_cast<int32_t>(m_arrFileInfo.size());
}

}  // namespace basetools::DataCenterLite
