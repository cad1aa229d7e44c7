/*
 * Loads one binary data file and hands its contents to a creator. Init chooses the byte order and
 * text encoding and must succeed before LoadDataArea, which reads the whole file, checks the heads
 * and splits the rest into areas for index entries, records and variable data. The creator then
 * gets each index in turn and the records last. The helpers throw, and LoadDataArea turns that
 * into a false answer and a text that names the stage.
 */
#include "luahost/datacenter/data_chunk.h"

#include <algorithm>
#include <exception>
#include <limits>
#include <string_view>
#include <utility>

#include "engine/base/error.h"
#include "engine/base/format.h"

namespace basetools::DataCenterLite {

namespace {

// With this field the head takes 4 + 4 + 2 + 4 + 4 + 33 = 51 bytes.
constexpr size_t kMd5Field = 33;
constexpr size_t kIndexHead = 12;

void Expect(bool isDone, const IDataObjectCreator& creator) {
  if (!isDone) throw scenix::Error(creator.GetLastError());
}

}  // namespace

// Separate readers keep entries and records from running into the next area. Texts and dynamic
// arrays of both are in the variable area.
struct CDataChunk::Areas {
  std::unique_ptr<CStreamReaderBase> indices;
  std::unique_ptr<CStreamReaderBase> records;
  std::unique_ptr<CStreamReaderBase> variable;
};

bool CDataChunk::Init(int32_t iFileID, const std::string& strDataFile,
                      scenix::SharedRef<IExternalFileSystem> pFileSystem, bool bLittleEndian,
                      EN_STRING_ENCODING enCodePage) {
  if (!pFileSystem->IsFileExist(strDataFile)) {
    strLastError = scenix::Format("{0}文件不存在", strDataFile);
    return false;
  }
  m_iFileID = iFileID;
  m_pFileSystem = std::move(pFileSystem);
  if (bLittleEndian)
    m_pStreamReader = std::make_unique<CStreamReader_LittleEndian>();
  else
    m_pStreamReader = std::make_unique<CStreamReader_BigEndian>();
  try {
    // The range check and an encoding that can't be created share one catch, so both give the same
    // message.
    if (enCodePage < 0 || enCodePage >= enStringEncoding_max) throw scenix::Error("unknown code");
    m_pStringEncoding = std::make_shared<const StringEncoding>(
        enCodePage == enStringEncoding_gbk ? "gbk" : "utf-8");
  } catch (const scenix::Error&) {
    strLastError = scenix::Format("遇到了不支持的字符编码  {0}", static_cast<int32_t>(enCodePage));
    return false;
  }
  m_strDataFile = strDataFile;
  return true;
}

bool CDataChunk::LoadDataArea(IDataObjectCreator& pDataParser) {
  // Set before each step, so that the catch can name the one that threw. Split still runs under
  // the stage of the index heads.
  std::string_view stage = "读取文件时发生异常.  File:{0}";
  try {
    const auto bytes = m_pFileSystem->ReadAllBytes(m_strDataFile);
    if (!bytes) throw scenix::Error("");
    const auto file = View(*bytes, 0, bytes->size());

    stage = "加载数据块头结构发生异常.  File:{0}";
    ReadTrunkHead(*file);

    stage = "加载索引头结构发生异常.  File:{0}";
    const std::vector<TDataIndexHead> indices = ReadIndexHeads(*file);
    const Areas areas = Split(*bytes, file->GetPosition(), indices);

    stage = "加载索引数据发生异常.  File:{0}";
    // One importer runs through all indices, so each starts where the creator stopped reading the
    // one before. An entry left unread would shift all that follow.
    CDataChunkImporter entries(*areas.indices, *areas.variable);
    for (size_t i = 0; i < indices.size(); ++i) {
      const auto count = static_cast<int32_t>(indices[i].GetEntryNums());
      Expect(pDataParser.OnCreateIndexObject(m_iFileID, static_cast<int32_t>(i), entries, count),
             pDataParser);
    }

    stage = "加载记录数据发生异常.  File:{0}";
    CDataChunkImporter records(*areas.records, *areas.variable);
    const auto count = static_cast<int32_t>(m_stTrunkHead.dwRecordNums);
    Expect(pDataParser.OnCreateDataObject(m_iFileID, records, count), pDataParser);
    return true;
  } catch (const std::exception& error) {
    strLastError =
        scenix::Format("{0}     Reason:{1}", scenix::Format(stage, m_strDataFile), error.what());
    return false;
  }
}

// The reads follow the file layout, so their order is fixed. The mark is checked last: a file
// shorter than the head reports the end of the stream, not a wrong mark.
void CDataChunk::ReadTrunkHead(CStreamReaderBase& file) {
  m_stTrunkHead.dwMagic = file.ReadUINT32();
  m_stTrunkHead.dwFileSize = file.ReadUINT32();
  m_stTrunkHead.wIndexNums = file.ReadUINT16();
  m_stTrunkHead.dwRecordLen = file.ReadUINT32();
  m_stTrunkHead.dwRecordNums = file.ReadUINT32();
  m_stTrunkHead.szSrcMd5 = file.ReadSTRING(kMd5Field);
  if (m_stTrunkHead.dwMagic != TDataTrunkHead::kMagic) throw scenix::Error("文件识别标记错误");
}

std::vector<TDataIndexHead> CDataChunk::ReadIndexHeads(CStreamReaderBase& file) const {
  // Checked before the vector is allocated, so the claimed number must fit the bytes that are
  // there.
  file.Require(m_stTrunkHead.wIndexNums, kIndexHead);
  std::vector<TDataIndexHead> heads(m_stTrunkHead.wIndexNums);
  for (TDataIndexHead& head : heads) {
    head.dwStartByte = file.ReadUINT32();
    head.dwLen = file.ReadUINT32();
    head.dwKeyLen = file.ReadUINT32();
  }
  return heads;
}

CDataChunk::Areas CDataChunk::Split(const scenix::Bytes& bytes, uint64_t position,
                                    const std::vector<TDataIndexHead>& indices) const {
  uint64_t indexLength = 0;
  for (const TDataIndexHead& head : indices) indexLength += head.dwLen;
  // Widened first, because 4 * 2147483647 wouldn't fit 32 bits; the largest product of two 32-bit
  // numbers still fits 64.
  const uint64_t recordLength = uint64_t{m_stTrunkHead.dwRecordLen} * m_stTrunkHead.dwRecordNums;
  const uint64_t recordStart = position + indexLength;

  Areas areas;
  areas.indices = View(bytes, position, indexLength);
  areas.records = View(bytes, recordStart, recordLength);
  // Has to come after the view of the records: if these reached past the end of the file, the
  // subtraction would wrap around.
  areas.variable =
      View(bytes, recordStart + recordLength, bytes.size() - (recordStart + recordLength));
  // Records that take no bytes could be any number.
  const uint64_t most = std::min<uint64_t>(bytes.size(), std::numeric_limits<int32_t>::max());
  // A 55-byte file may thus claim at most 55 records, and the count fits the int32_t that the
  // creator gets.
  if (m_stTrunkHead.dwRecordNums > most) throw EndOfStream();
  return areas;
}

std::unique_ptr<CStreamReaderBase> CDataChunk::View(const scenix::Bytes& bytes, uint64_t start,
                                                    uint64_t length) const {
  // The clone keeps the byte order and has a position of its own, so the areas are read
  // independently.
  auto reader = m_pStreamReader->Clone();
  reader->SetStream(bytes, start, length, m_pStringEncoding);
  return reader;
}

}  // namespace basetools::DataCenterLite
