/*
 * Checks AES, MD5, the XOR scramble and CRC-32 against known results, against their own inverse
 * and against input they must refuse. The CRC test also writes a temporary file and removes it,
 * then uses its absence for the failure case.
 */
#include <cstdint>
#include <filesystem>
#include <span>
#include <string_view>

#include <gtest/gtest.h>

#include "core/crypto/aes.h"
#include "core/crypto/algorithm_utils.h"
#include "core/crypto/crc32.h"
#include "engine/base/error.h"
#include "engine/base/file.h"
#include "engine/base/text.h"

namespace Druv::Common {
namespace {

using scenix::Bytes;

constexpr std::string_view kKey = "0123456789abcdef0123456789abcdef";
constexpr std::string_view kIv = "fedcba9876543210";

Bytes BytesOf(std::string_view text) {
  return Bytes(text.begin(), text.end());
}

TEST(Aes, GivesThePublishedCipherText) {
  const std::string_view key("\x2b\x7e\x15\x16\x28\xae\xd2\xa6\xab\xf7\x15\x88\x09\xcf\x4f\x3c",
                             16);
  // The explicit length matters: the text begins with a zero byte, where a view made from the bare
  // literal would end.
  const std::string_view iv("\x00\x01\x02\x03\x04\x05\x06\x07\x08\x09\x0a\x0b\x0c\x0d\x0e\x0f", 16);
  const Bytes plain = BytesOf("\x6b\xc1\xbe\xe2\x2e\x40\x9f\x96\xe9\x3d\x7e\x11\x73\x93\x17\x2a");
  const Bytes cipher = Aes::Encryptor(plain, key, iv);
  ASSERT_EQ(cipher.size(), 32u);
  // The plain text fills one block, so the second block is padding alone; the known result covers
  // the first.
  EXPECT_EQ(scenix::ToHex(cipher.data(), 16), "7649abac8119b246cee98e9b12e9197d");
}

TEST(Aes, DecryptsWhatItEncrypted) {
  for (const size_t keySize : {16, 24, 32}) {
    // Sizes 0 to 33 include the empty text and the lengths just below, at and above one and two
    // blocks. Padding is added even to full blocks: 15 bytes give 16, 16 give 32 and 33 give 48.
    for (size_t size = 0; size <= 33; ++size) {
      const Bytes plain(size, static_cast<uint8_t>(size));
      const Bytes cipher = Aes::Encryptor(plain, kKey.substr(0, keySize), kIv);
      EXPECT_EQ(cipher.size(), (size / 16 + 1) * 16);
      EXPECT_EQ(Aes::Decryptor(cipher, kKey.substr(0, keySize), kIv), plain);
    }
  }
}

TEST(Aes, RefusesWhatCannotBeRight) {
  const Bytes cipher = Aes::Encryptor(BytesOf("text"), kKey, kIv);
  EXPECT_THROW(Aes::Encryptor({}, kKey.substr(0, 20), kIv), scenix::Error);
  EXPECT_THROW(Aes::Encryptor({}, kKey, kIv.substr(1)), scenix::Error);
  // This key has 32 characters, so it passes the length check and fails in the decryption itself.
  EXPECT_THROW(Aes::Decryptor(cipher, "another key text another key tex", kIv), scenix::Error);
  EXPECT_THROW(Aes::Decryptor(Bytes(cipher.begin(), cipher.end() - 1), kKey, kIv), scenix::Error);
  // Encrypting nothing gives one block, so no bytes at all can't be a cipher text.
  EXPECT_THROW(Aes::Decryptor({}, kKey, kIv), scenix::Error);
}

TEST(AlgorithmUtils, HashesTextInItsEncoding) {
  EXPECT_EQ(AlgorithmUtils::HashUtf8MD5(""), "d41d8cd98f00b204e9800998ecf8427e");
  EXPECT_EQ(AlgorithmUtils::HashMD5(BytesOf("abc")), "900150983cd24fb0d6963f7d28e17f72");
  EXPECT_EQ(AlgorithmUtils::HashUtf8MD5("赛季"), AlgorithmUtils::HashTextMD5("赛季", "UTF-8"));
  // The second character is U+8D5B: "utf-16" puts its low byte first and adds no byte-order mark,
  // "utf-16BE" turns each pair around.
  EXPECT_EQ(AlgorithmUtils::HashTextMD5("a赛", "utf-16"),
            AlgorithmUtils::HashMD5({0x61, 0x00, 0x5b, 0x8d}));
  EXPECT_EQ(AlgorithmUtils::HashTextMD5("a赛", "utf-16BE"),
            AlgorithmUtils::HashMD5({0x00, 0x61, 0x8d, 0x5b}));
  EXPECT_THROW(AlgorithmUtils::HashTextMD5("a", "runes"), scenix::Error);
  // A default view has a null pointer and counts as absent, unlike the empty literal above.
  EXPECT_THROW(AlgorithmUtils::HashUtf8MD5({}), scenix::NullReference);
}

TEST(AlgorithmUtils, TheScrambleUndoesItself) {
  const auto scrambled = AlgorithmUtils::XorEncrypt(Bytes{0, 1, 255}, 0x5a);
  EXPECT_EQ(scrambled, (Bytes{0x5a, 0x5b, 0xa5}));
  EXPECT_EQ(AlgorithmUtils::XorEncrypt(scrambled, 0x5a), (Bytes{0, 1, 255}));
  EXPECT_EQ(AlgorithmUtils::XorEncrypt(std::nullopt, 0x5a), std::nullopt);
}

TEST(Crc32, IsTheSameInOnePieceInSeveralAndFromAFile) {
  const Bytes digits = BytesOf("123456789");
  EXPECT_EQ(Crc32(digits), 0xCBF43926u);
  // The CRC of the first 4 digits is carried into the remaining 5 and must give the value for all
  // 9.
  EXPECT_EQ(Crc32(std::span(digits).subspan(4), Crc32(std::span(digits).first(4))), 0xCBF43926u);

  // More than two blocks of Crc32OfFile: two of 262144 bytes and a last one of 75712.
  Bytes large(600'000);
  for (size_t i = 0; i < large.size(); ++i) large[i] = static_cast<uint8_t>(i * 7 >> 3);
  const std::filesystem::path path = testing::TempDir() + "crc32_test";
  scenix::WriteFileAtomic(path, large);
  EXPECT_EQ(Crc32OfFile(path), Crc32(large));
  std::filesystem::remove(path);
  EXPECT_THROW(Crc32OfFile(path), scenix::Error);
}

}  // namespace
}  // namespace Druv::Common
