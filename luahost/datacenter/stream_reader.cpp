/*
 * Reads numbers and strings from a bounded part of a byte buffer. SetStream picks the part and the
 * string encoding, and from then on a read checks what is left, takes its bytes and moves the
 * position. The two subclasses differ in the byte order they hand to Compose.
 */
#include "luahost/datacenter/stream_reader.h"

#include <cstring>
#include <utility>

#include "engine/base/error.h"

namespace basetools::DataCenterLite {

namespace {

template <class T, std::endian Order>
T Compose(const uint8_t* bytes) {
  T value;
  // Copied because the bytes may stand at an address that isn't aligned for T.
  std::memcpy(&value, bytes, sizeof value);
  if constexpr (Order == std::endian::native) return value;
  // Moves the lowest byte of `value` to the low end of `turned` on each turn: 0x1234 gives 0x34,
  // then 0x3412.
  T turned = 0;
  for (size_t i = 0; i < sizeof value; ++i) {
    turned = static_cast<T>(turned << 8 | (value & 0xFF));
    value = static_cast<T>(value >> 8);
  }
  return turned;
}

}  // namespace

void CStreamReaderBase::SetStream(std::span<const uint8_t> arrStream, uint64_t iStartPos,
                                  uint64_t iLen,
                                  scenix::SharedRef<const StringEncoding> pEncoding) {
  // Subtracting avoids the overflow that iStartPos + iLen could have. Of 10 bytes, a part from 8
  // can have at most 2.
  if (iStartPos > arrStream.size() || iLen > arrStream.size() - iStartPos) {
    throw EndOfStream();
  }
  m_arrStream = arrStream.subspan(iStartPos, iLen);
  m_iCurrentPos = 0;
  m_pStringEncoding = std::move(pEncoding);
}

void CStreamReaderBase::Require(uint64_t count, size_t size) const {
  // Dividing keeps count * size from overflowing. With 10 bytes left and a size of 4, 2 values fit
  // and 3 throw. `size` must not be zero.
  if (count > GetRest() / size) throw EndOfStream();
}

std::string CStreamReaderBase::ReadSTRING(size_t iCapacity) {
  if (iCapacity > 0) {
    Require(1, iCapacity);
    const auto* field = reinterpret_cast<const char*>(m_arrStream.data()) + m_iCurrentPos;
    if (field[iCapacity - 1] == 0) {
      m_iCurrentPos += iCapacity;
      return m_pStringEncoding->Decode({field, iCapacity - 1});
    }
  }
  const auto* begin = reinterpret_cast<const char*>(m_arrStream.data()) + m_iCurrentPos;
  const void* end = GetRest() == 0 ? nullptr : std::memchr(begin, 0, GetRest());
  if (end == nullptr) throw scenix::Error("字符串读取错误, 流数据中未发现结束符");
  const std::string_view text(begin, static_cast<const char*>(end) - begin);
  // Steps over the terminator too: "ab" moves the position by 3.
  m_iCurrentPos += text.size() + 1;
  return m_pStringEncoding->Decode(text);
}

// The position, the bytes and the encoding aren't carried over, so the clone needs its own
// SetStream.
std::unique_ptr<CStreamReaderBase> CStreamReader_LittleEndian::Clone() const {
  return std::make_unique<CStreamReader_LittleEndian>();
}
uint16_t CStreamReader_LittleEndian::ReadUINT16() {
  return Compose<uint16_t, std::endian::little>(Take(2));
}
uint32_t CStreamReader_LittleEndian::ReadUINT32() {
  return Compose<uint32_t, std::endian::little>(Take(4));
}
uint64_t CStreamReader_LittleEndian::ReadUINT64() {
  return Compose<uint64_t, std::endian::little>(Take(8));
}

std::unique_ptr<CStreamReaderBase> CStreamReader_BigEndian::Clone() const {
  return std::make_unique<CStreamReader_BigEndian>();
}
uint16_t CStreamReader_BigEndian::ReadUINT16() {
  return Compose<uint16_t, std::endian::big>(Take(2));
}
uint32_t CStreamReader_BigEndian::ReadUINT32() {
  return Compose<uint32_t, std::endian::big>(Take(4));
}
uint64_t CStreamReader_BigEndian::ReadUINT64() {
  return Compose<uint64_t, std::endian::big>(Take(8));
}

}  // namespace basetools::DataCenterLite
