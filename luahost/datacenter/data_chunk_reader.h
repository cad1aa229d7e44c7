#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "luahost/datacenter/stream_reader.h"

namespace basetools::DataCenterLite {

// Gives the values of records one after another. A length of -1 stands for an array that says its
// own length. Every read throws Error when the file doesn't hold what it should.
class IDataChunk {
 public:
  virtual ~IDataChunk() = default;
  virtual uint8_t ReadUINT8() = 0;
  virtual uint16_t ReadUINT16() = 0;
  virtual uint32_t ReadUINT32() = 0;
  virtual uint64_t ReadUINT64() = 0;
  virtual int8_t ReadINT8() = 0;
  virtual int16_t ReadINT16() = 0;
  virtual int32_t ReadINT32() = 0;
  virtual int64_t ReadINT64() = 0;
  virtual float ReadFLOAT() = 0;
  virtual double ReadDOUBLE() = 0;
  virtual std::string ReadSTRING() = 0;
  virtual std::vector<uint8_t> ReadUINT8_Array(int32_t iLength) = 0;
  virtual std::vector<uint16_t> ReadUINT16_Array(int32_t iLength) = 0;
  virtual std::vector<uint32_t> ReadUINT32_Array(int32_t iLength) = 0;
  virtual std::vector<uint64_t> ReadUINT64_Array(int32_t iLength) = 0;
  virtual std::vector<int8_t> ReadINT8_Array(int32_t iLength) = 0;
  virtual std::vector<int16_t> ReadINT16_Array(int32_t iLength) = 0;
  virtual std::vector<int32_t> ReadINT32_Array(int32_t iLength) = 0;
  virtual std::vector<int64_t> ReadINT64_Array(int32_t iLength) = 0;
  virtual std::vector<float> ReadFLOAT_Array(int32_t iLength) = 0;
  virtual std::vector<double> ReadDOUBLE_Array(int32_t iLength) = 0;
  virtual std::vector<std::string> ReadSTRING_Array(int32_t iLength) = 0;
};

// Reads records out of one part of a data file; what has no fixed size stands in another part, at
// the offsets that the records hold.
class CDataChunkImporter final : public IDataChunk {
 public:
  CDataChunkImporter(CStreamReaderBase& mainData, CStreamReaderBase& varLenData)
      : m_pMainData(&mainData), m_pVarLenData(&varLenData) {}

  uint8_t ReadUINT8() override;
  uint16_t ReadUINT16() override;
  uint32_t ReadUINT32() override;
  uint64_t ReadUINT64() override;
  int8_t ReadINT8() override;
  int16_t ReadINT16() override;
  int32_t ReadINT32() override;
  int64_t ReadINT64() override;
  float ReadFLOAT() override;
  double ReadDOUBLE() override;
  std::string ReadSTRING() override;
  std::vector<uint8_t> ReadUINT8_Array(int32_t iLength) override;
  std::vector<uint16_t> ReadUINT16_Array(int32_t iLength) override;
  std::vector<uint32_t> ReadUINT32_Array(int32_t iLength) override;
  std::vector<uint64_t> ReadUINT64_Array(int32_t iLength) override;
  std::vector<int8_t> ReadINT8_Array(int32_t iLength) override;
  std::vector<int16_t> ReadINT16_Array(int32_t iLength) override;
  std::vector<int32_t> ReadINT32_Array(int32_t iLength) override;
  std::vector<int64_t> ReadINT64_Array(int32_t iLength) override;
  std::vector<float> ReadFLOAT_Array(int32_t iLength) override;
  std::vector<double> ReadDOUBLE_Array(int32_t iLength) override;
  std::vector<std::string> ReadSTRING_Array(int32_t iLength) override;

 private:
  template <class T>
  std::vector<T> ReadArray(int32_t iLength, T (CStreamReaderBase::*read)());

  CStreamReaderBase* m_pMainData;
  CStreamReaderBase* m_pVarLenData;
};

}  // namespace basetools::DataCenterLite
