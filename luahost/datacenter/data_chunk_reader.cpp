/*
 * Decodes record values from two streams that work together. Scalars come straight from the main
 * stream, which moves on with each read, so calls must follow the order of the fields in the
 * record. Strings and arrays that state their own length leave only a 32-bit offset there, and the
 * second stream is moved to that offset before it is read.
 */
#include "luahost/datacenter/data_chunk_reader.h"

#include "engine/base/error.h"

namespace basetools::DataCenterLite {

// With a length of 0 or more the elements lie in the record itself. A negative length takes an
// offset from the main stream instead, and the count stands at that offset with the elements after
// it: for -1 and an offset of 40, the count is read at 40, and if it is 3, three elements follow.
template <class T>
std::vector<T> CDataChunkImporter::ReadArray(int32_t iLength, T (CStreamReaderBase::*read)()) {
  CStreamReaderBase* source = m_pMainData;
  if (iLength < 0) {
    source = m_pVarLenData;
    source->SetPosition(m_pMainData->ReadUINT32());
    iLength = source->ReadINT32();
    // The count below becomes the size of a vector, where a negative number would turn into a huge
    // one.
    if (iLength < 0) throw EndOfStream();
  }
  source->Require(iLength, sizeof(T));  // before memory is taken for what a damaged file claims
  std::vector<T> values(iLength);
  for (T& value : values) value = (source->*read)();
  return values;
}

uint8_t CDataChunkImporter::ReadUINT8() {
  return m_pMainData->ReadUINT8();
}
uint16_t CDataChunkImporter::ReadUINT16() {
  return m_pMainData->ReadUINT16();
}
uint32_t CDataChunkImporter::ReadUINT32() {
  return m_pMainData->ReadUINT32();
}
uint64_t CDataChunkImporter::ReadUINT64() {
  return m_pMainData->ReadUINT64();
}
int8_t CDataChunkImporter::ReadINT8() {
  return m_pMainData->ReadINT8();
}
int16_t CDataChunkImporter::ReadINT16() {
  return m_pMainData->ReadINT16();
}
int32_t CDataChunkImporter::ReadINT32() {
  return m_pMainData->ReadINT32();
}
int64_t CDataChunkImporter::ReadINT64() {
  return m_pMainData->ReadINT64();
}
float CDataChunkImporter::ReadFLOAT() {
  return m_pMainData->ReadFLOAT();
}
double CDataChunkImporter::ReadDOUBLE() {
  return m_pMainData->ReadDOUBLE();
}
// The record holds only the offset, so the main stream moves by the same four bytes however long
// the text is.
std::string CDataChunkImporter::ReadSTRING() {
  m_pVarLenData->SetPosition(m_pMainData->ReadUINT32());
  return m_pVarLenData->ReadSTRING();
}

// The element type of ReadArray follows from the method passed in, so the two can't disagree.
std::vector<uint8_t> CDataChunkImporter::ReadUINT8_Array(int32_t iLength) {
  return ReadArray(iLength, &CStreamReaderBase::ReadUINT8);
}
std::vector<uint16_t> CDataChunkImporter::ReadUINT16_Array(int32_t iLength) {
  return ReadArray(iLength, &CStreamReaderBase::ReadUINT16);
}
std::vector<uint32_t> CDataChunkImporter::ReadUINT32_Array(int32_t iLength) {
  return ReadArray(iLength, &CStreamReaderBase::ReadUINT32);
}
std::vector<uint64_t> CDataChunkImporter::ReadUINT64_Array(int32_t iLength) {
  return ReadArray(iLength, &CStreamReaderBase::ReadUINT64);
}
std::vector<int8_t> CDataChunkImporter::ReadINT8_Array(int32_t iLength) {
  return ReadArray(iLength, &CStreamReaderBase::ReadINT8);
}
std::vector<int16_t> CDataChunkImporter::ReadINT16_Array(int32_t iLength) {
  return ReadArray(iLength, &CStreamReaderBase::ReadINT16);
}
std::vector<int32_t> CDataChunkImporter::ReadINT32_Array(int32_t iLength) {
  return ReadArray(iLength, &CStreamReaderBase::ReadINT32);
}
std::vector<int64_t> CDataChunkImporter::ReadINT64_Array(int32_t iLength) {
  return ReadArray(iLength, &CStreamReaderBase::ReadINT64);
}
std::vector<float> CDataChunkImporter::ReadFLOAT_Array(int32_t iLength) {
  return ReadArray(iLength, &CStreamReaderBase::ReadFLOAT);
}
std::vector<double> CDataChunkImporter::ReadDOUBLE_Array(int32_t iLength) {
  return ReadArray(iLength, &CStreamReaderBase::ReadDOUBLE);
}
// Unlike the other arrays, this one needs its length from the caller: the record holds that many
// offsets in a row, each leading to one text.
std::vector<std::string> CDataChunkImporter::ReadSTRING_Array(int32_t iLength) {
  if (iLength < 0) throw scenix::Error("动态不支持字符串类型");
  // Five texts, for example, need 20 bytes of offsets in the main stream.
  m_pMainData->Require(iLength, sizeof(uint32_t));
  std::vector<std::string> texts(iLength);
  for (std::string& text : texts) text = ReadSTRING();
  return texts;
}

}  // namespace basetools::DataCenterLite
