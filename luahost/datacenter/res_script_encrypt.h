#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string>

#include "engine/base/bytes.h"

namespace basetools {

// What stands before a scrambled description: 29 bytes, little-endian.
struct TResScriptEncryptHead {
  static constexpr uint32_t kMagic = 0xC9B2F1BA;
  static constexpr uint32_t kVersion = 1;

  uint32_t dwMagic = kMagic;
  uint32_t dwVer = kVersion;
  int8_t cCharSize = 1;
  int32_t arrRevert0 = 0;
  int32_t arrRevert1 = 0;
  int32_t arrRevert2 = 0;
  int32_t arrRevert3 = 0;
  uint32_t dwDecryptDataLen = 0;  // of the plain document

  static constexpr size_t GetSizeof() { return 29; }
  // Reads the fields from the first bytes of `arrData`, or writes them there. False when it is too
  // short.
  bool Serialize(bool bLoadData, std::span<uint8_t> arrData);
};

// Undoes the scrambling of descriptions, which keeps curious readers away and is no protection.
class CResScriptFileEncrypt {
 public:
  explicit CResScriptFileEncrypt(uint32_t dwKey) : m_dwKey(dwKey) {}

  // `arrOutBuffer` gets the plain bytes when the input was scrambled, which `bNeedDecrypt` tells.
  // False when it was and can't be undone; strLastError says why.
  bool Decrypt(bool& bNeedDecrypt, scenix::Bytes& arrOutBuffer,
               std::span<const uint8_t> arrInBuffer);

  std::string strLastError;

 private:
  uint32_t m_dwKey;
};

}  // namespace basetools
