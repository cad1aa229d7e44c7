#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "luahost/datacenter/data_chunk.h"
#include "luahost/datacenter/external_file_system.h"
#include "luahost/datacenter/res_script.h"

namespace basetools::DataCenterLite {

// What the description says of one data file.
struct TDataFileInfo {
  int32_t iFileID = 0;
  std::string strBinFileName;
  int32_t iIndexNums = 0;
  uint32_t dwRecordLen = 0;
  int32_t iStringEncoding = 0;  // 0: GBK, else UTF-8
  int32_t iIsLittleEndian = 1;
  std::string strStructName;                // of a record
  std::vector<std::string> arrIndexStruct;  // of an entry of each index
};

// The data files of a data set, by their identifiers from 0.
class CFileManager {
 public:
  // Every file must be there. False on failure, with the reason in strLastError. Throws Error for a
  // property that should be a number.
  bool LoadFileList(const IResObject2* pFileInfoNode, const std::string& strBinDataDirectory,
                    const scenix::SharedRef<IExternalFileSystem>& pFileSystem);

  // Null for an identifier that no file has.
  CDataChunk* GetDataChunk(int32_t iFileID) const;
  const TDataFileInfo* GetFileInfo(int32_t iFileID) const;
  int32_t GetFileNums() const;

  std::string strLastError;

 private:
  // The reason why the entry can't be taken, or nothing.
  std::string Check(const TDataFileInfo& info) const;

  std::vector<std::unique_ptr<CDataChunk>> m_arrDataChunk;
  std::vector<std::unique_ptr<TDataFileInfo>> m_arrFileInfo;
};

}  // namespace basetools::DataCenterLite
