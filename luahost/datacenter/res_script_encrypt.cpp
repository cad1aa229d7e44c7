/*
 * Recognises a scrambled file by its head and turns it back into the plain document. Decrypt
 * copies the first 29 bytes, has the head parse them, and treats a file without the expected magic
 * and version as plain. The words of the body are chained: a plain word is the scrambled word
 * XORed with the scrambled word before it, and the key stands in for the one before the first.
 */
#include "luahost/datacenter/res_script_encrypt.h"

#include <algorithm>
#include <array>

namespace basetools {

namespace {

uint32_t ReadWord(const uint8_t* bytes) {
  return bytes[0] | bytes[1] << 8 | bytes[2] << 16 | static_cast<uint32_t>(bytes[3]) << 24;
}

void WriteWord(uint8_t* bytes, uint32_t word) {
  for (int i = 0; i < 4; ++i) bytes[i] = static_cast<uint8_t>(word >> (8 * i));
}

template <class T>
void Transfer(bool isLoading, uint8_t* bytes, T& word) {
  if (isLoading)
    word = static_cast<T>(ReadWord(bytes));
  else
    WriteWord(bytes, static_cast<uint32_t>(word));
}

}  // namespace

bool TResScriptEncryptHead::Serialize(bool bLoadData, std::span<uint8_t> arrData) {
  if (arrData.size() < GetSizeof()) return false;
  uint8_t* bytes = arrData.data();
  // The offsets are written out because the one-byte cCharSize leaves the later fields unaligned,
  // at 9, 13 and so on, which the struct's layout in memory does not match.
  Transfer(bLoadData, bytes, dwMagic);
  Transfer(bLoadData, bytes + 4, dwVer);
  if (bLoadData)
    cCharSize = static_cast<int8_t>(bytes[8]);
  else
    bytes[8] = static_cast<uint8_t>(cCharSize);
  Transfer(bLoadData, bytes + 9, arrRevert0);
  Transfer(bLoadData, bytes + 13, arrRevert1);
  Transfer(bLoadData, bytes + 17, arrRevert2);
  Transfer(bLoadData, bytes + 21, arrRevert3);
  Transfer(bLoadData, bytes + 25, dwDecryptDataLen);
  return true;
}

bool CResScriptFileEncrypt::Decrypt(bool& bNeedDecrypt, scenix::Bytes& arrOutBuffer,
                                    std::span<const uint8_t> arrInBuffer) {
  constexpr size_t kHead = TResScriptEncryptHead::GetSizeof();
  bNeedDecrypt = false;
  // Too short to hold a head, so it is a plain file and not an error.
  if (arrInBuffer.size() < kHead) return true;
  std::array<uint8_t, kHead> headBytes;
  std::copy_n(arrInBuffer.begin(), kHead, headBytes.begin());
  TResScriptEncryptHead head;
  if (!head.Serialize(true, headBytes)) {
    strLastError = "加密头标记反序列化失败";
    return false;
  }
  if (head.dwMagic != head.kMagic || head.dwVer != head.kVersion) return true;

  bNeedDecrypt = true;
  const std::span<const uint8_t> body = arrInBuffer.subspan(kHead);
  if (body.size() % 4 != 0) {
    strLastError = "数据解码异常.   bit align fail.";
    return false;
  }
  if (head.dwDecryptDataLen > body.size()) {
    strLastError = "数据解码异常.   the document is longer than the file.";
    return false;
  }
  arrOutBuffer.resize(body.size());
  // With key 0x0F, the words 0x0D and 0x0C become 0x0D ^ 0x0F = 0x02 and 0x0C ^ 0x0D = 0x01.
  uint32_t before = m_dwKey;
  for (size_t at = 0; at < body.size(); at += 4) {
    const uint32_t word = ReadWord(&body[at]);
    WriteWord(&arrOutBuffer[at], word ^ before);
    before = word;
  }
  // Cuts off the padding that filled the last word.
  arrOutBuffer.resize(head.dwDecryptDataLen);
  return true;
}

}  // namespace basetools
