#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "luahost/datacenter/data_chunk_reader.h"
#include "luahost/datacenter/external_file_system.h"
#include "luahost/datacenter/string_encoding.h"

namespace basetools::DataCenterLite {

// Takes what a data file holds. It must read all objects of a call before it returns true.
class IDataObjectCreator {
 public:
  virtual ~IDataObjectCreator() = default;
  virtual bool OnCreateDataObject(int32_t iFileID, IDataChunk& pDataChunk, int32_t iObjNums) = 0;
  virtual bool OnCreateIndexObject(int32_t iFileID, int32_t iIndexID, IDataChunk& pDataChunk,
                                   int32_t iObjNums) = 0;
  virtual const std::string& GetLastError() const = 0;
};

struct TDataTrunkHead {
  static constexpr uint32_t kMagic = 0xFFEEDDBB;

  uint32_t dwMagic = 0;
  uint32_t dwFileSize = 0;
  uint16_t wIndexNums = 0;
  uint32_t dwRecordLen = 0;
  uint32_t dwRecordNums = 0;
  std::string szSrcMd5;
};

struct TDataIndexHead {
  uint32_t dwStartByte = 0;
  uint32_t dwLen = 0;
  uint32_t dwKeyLen = 0;

  uint32_t GetEntryNums() const { return dwKeyLen == 0 ? 0 : dwLen / dwKeyLen; }
};

// One binary data file: the records of one table, and indices over them. Each load reads the file
// anew; nothing of it is kept. On failure the operations answer false and say why in strLastError.
class CDataChunk {
 public:
  // Only looks whether the file is there. `enCodePage` is what the description says, so it can be
  // anything.
  bool Init(int32_t iFileID, const std::string& strDataFile,
            scenix::SharedRef<IExternalFileSystem> pFileSystem, bool bLittleEndian,
            EN_STRING_ENCODING enCodePage);
  bool LoadDataArea(IDataObjectCreator& pDataParser);

  std::string strLastError;

 private:
  struct Areas;

  // These throw Error.
  void ReadTrunkHead(CStreamReaderBase& file);
  std::vector<TDataIndexHead> ReadIndexHeads(CStreamReaderBase& file) const;
  Areas Split(const scenix::Bytes& bytes, uint64_t position,
              const std::vector<TDataIndexHead>& indices) const;
  std::unique_ptr<CStreamReaderBase> View(const scenix::Bytes& bytes, uint64_t start,
                                          uint64_t length) const;

  int32_t m_iFileID = 0;
  std::string m_strDataFile;
  scenix::SharedRef<IExternalFileSystem> m_pFileSystem;
  std::unique_ptr<CStreamReaderBase> m_pStreamReader;  // gives readers of the file's byte order
  scenix::SharedRef<const StringEncoding> m_pStringEncoding;
  TDataTrunkHead m_stTrunkHead;
};

}  // namespace basetools::DataCenterLite
