#pragma once

#include <bit>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <string_view>

#include "engine/base/error.h"
#include "luahost/datacenter/string_encoding.h"

namespace basetools::DataCenterLite {

class EndOfStream : public scenix::Error {
 public:
  EndOfStream() : Error("已达数据流尾") {}
};

// Reads a part of a file value by value. It never looks outside of that part: a read that would
// throws EndOfStream or another Error.
class CStreamReaderBase {
 public:
  virtual ~CStreamReaderBase() = default;
  // A reader of the same byte order that reads nothing yet.
  virtual std::unique_ptr<CStreamReaderBase> Clone() const = 0;
  virtual uint16_t ReadUINT16() = 0;
  virtual uint32_t ReadUINT32() = 0;
  virtual uint64_t ReadUINT64() = 0;

  // The bytes must outlive the reader. Throws Error when the part isn't within them.
  void SetStream(std::span<const uint8_t> arrStream, uint64_t iStartPos, uint64_t iLen,
                 scenix::SharedRef<const StringEncoding> pEncoding);
  void SetPosition(size_t iPos) { m_iCurrentPos = iPos; }
  size_t GetPosition() const { return m_iCurrentPos; }
  // Throws when fewer than `count` values of `size` bytes are left.
  void Require(uint64_t count, size_t size) const;

  uint8_t ReadUINT8() { return *Take(1); }
  int8_t ReadINT8() { return static_cast<int8_t>(ReadUINT8()); }
  int16_t ReadINT16() { return static_cast<int16_t>(ReadUINT16()); }
  int32_t ReadINT32() { return static_cast<int32_t>(ReadUINT32()); }
  int64_t ReadINT64() { return static_cast<int64_t>(ReadUINT64()); }
  float ReadFLOAT() { return std::bit_cast<float>(ReadUINT32()); }
  double ReadDOUBLE() { return std::bit_cast<double>(ReadUINT64()); }
  // A field of `iCapacity` bytes when its last one is zero; else what stands before the next zero.
  std::string ReadSTRING(size_t iCapacity = 0);

 protected:
  const uint8_t* Take(size_t size) {
    if (size > GetRest()) [[unlikely]]
      throw EndOfStream();
    const uint8_t* bytes = m_arrStream.data() + m_iCurrentPos;
    m_iCurrentPos += size;
    return bytes;
  }

 private:
  size_t GetRest() const {
    return m_iCurrentPos > m_arrStream.size() ? 0 : m_arrStream.size() - m_iCurrentPos;
  }

  std::span<const uint8_t> m_arrStream;
  size_t m_iCurrentPos = 0;
  scenix::SharedRef<const StringEncoding> m_pStringEncoding;
};

class CStreamReader_LittleEndian final : public CStreamReaderBase {
 public:
  std::unique_ptr<CStreamReaderBase> Clone() const override;
  uint16_t ReadUINT16() override;
  uint32_t ReadUINT32() override;
  uint64_t ReadUINT64() override;
};

class CStreamReader_BigEndian final : public CStreamReaderBase {
 public:
  std::unique_ptr<CStreamReaderBase> Clone() const override;
  uint16_t ReadUINT16() override;
  uint32_t ReadUINT32() override;
  uint64_t ReadUINT64() override;
};

}  // namespace basetools::DataCenterLite
