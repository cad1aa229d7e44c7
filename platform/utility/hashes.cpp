// Digests, the text cipher, and numbers by chance.

#include <array>
#include <exception>
#include <span>

#include <openssl/evp.h>
#include <openssl/hmac.h>
#include <openssl/rand.h>

#include "core/config/game_config.h"
#include "core/crypto/aes.h"
#include "core/crypto/algorithm_utils.h"
#include "core/crypto/base64.h"
#include "core/util/text_encoding.h"
#include "engine/base/text.h"
#include "engine/object/register.h"
#include "platform/utility/utility.h"

namespace Druv::Script {

using scenix::Bytes;
using scenix::Error;

namespace {

// The state that SetSeed sets and GenerateNum moves on. It starts at 1, so without a seed each run
// gives the same numbers.
uint64_t nNext = 1;

std::string Digest(const EVP_MD* kind, const void* data, size_t size) {
  uint8_t digest[EVP_MAX_MD_SIZE];
  unsigned length = 0;
  if (!EVP_Digest(data, size, digest, &length, kind, nullptr)) {
    throw Error(scenix::Format("can't compute the {0} of {1} bytes", EVP_MD_get0_name(kind), size));
  }
  return scenix::ToHex(digest, length);
}

// The digest's 32 characters are the key's bytes.
const std::string& Key() {
  // Worked out at the first call and kept, so a later change of the configuration has no effect.
  // If the phrase is missing, the exception leaves the variable unset and the next call tries
  // again.
  static const std::string pwd_key = [] {
    const auto phrase = Base::GameConfig::TryGetString("UTILITY_PASS_PHRASE");
    if (!phrase) throw Error("the game's configuration has no UTILITY_PASS_PHRASE");
    return Common::AlgorithmUtils::HashUtf8MD5(*phrase);
  }();
  return pwd_key;
}

}  // namespace

// A missing text is one without a data pointer. An empty text that has a pointer passes.
Utility::Text Utility::Needed(Text text) {
  if (text.data() == nullptr) throw scenix::NullReference("a text is needed, and there is none");
  return text;
}

// Gives a number from 0 to 32748. For "abc" the hash goes from 97 to 12805 (97 * 131 + 98) and
// then to 7355, the rest of 1677554. Taking the remainder at each step keeps the product far below
// the 32-bit limit. Changing a constant changes every hash that was stored.
uint32_t Utility::BKDRHash(Text strToHash) {
  constexpr uint32_t kFactor = 131;
  constexpr uint32_t kPrime = 32749;
  uint32_t hash = 0;
  // UTF-16 units and UTF-8 bytes give the same hash for ASCII but not for other texts, so the
  // conversion is part of the result.
  for (const char16_t unit : scenix::ToUtf16(Needed(strToHash)))
    hash = (hash * kFactor + unit) % kPrime;
  return hash;
}

std::string Utility::Md5(Text val) {
  return Common::AlgorithmUtils::HashUtf8MD5(val);
}

// Without an encoding the text is hashed as UTF-8. Any std::exception, also one about a missing
// text or an unknown encoding, leaves as an Error with its message after the prefix.
std::string Utility::SHA1(Text content, const MaybeText& encode) {
  try {
    const Bytes bytes = Common::EncodeText(Needed(content), encode.value_or("utf-8"));
    return scenix::ToUpper(Digest(EVP_sha1(), bytes.data(), bytes.size()));
  } catch (const std::exception& error) {
    throw Error(std::string("SHA1加密出错：") + error.what());
  }
}

// Hashes the bytes as they are, with no choice of encoding as in SHA1.
std::string Utility::GetSHA256(Text text) {
  return Digest(EVP_sha256(), Needed(text).data(), text.size());
}

std::string Utility::GetSHA256Upper(Text text) {
  return scenix::ToUpper(GetSHA256(text));
}

// The data are looked at first: without them there is no code and no error, even if the secret is
// missing too. With data, a missing secret throws.
Utility::MaybeText Utility::GetHmacSHA256Code(Text data, Text secret) {
  if (data.data() == nullptr) return std::nullopt;
  uint8_t code[EVP_MAX_MD_SIZE];
  unsigned length = 0;
  if (!HMAC(EVP_sha256(), Needed(secret).data(), static_cast<int>(secret.size()),
            reinterpret_cast<const uint8_t*>(data.data()), data.size(), code, &length)) {
    throw Error(scenix::Format("can't compute the HMAC of {0} bytes", data.size()));
  }
  return scenix::ToHex(code, length);
}

// Encrypts with the key from the configuration and writes the result as Base64. Decryptor takes
// the same steps backwards and needs the same iv, which isn't part of the output.
std::string Utility::Encryptor(Text plain, Text iv) {
  Needed(plain);
  return Common::ToBase64(Common::Aes::Encryptor(Bytes(plain.begin(), plain.end()), Key(), iv));
}

std::string Utility::Decryptor(Text encrypted, Text iv) {
  // Base64 is undone before the key is asked for, so a malformed text is reported even when the
  // phrase isn't configured.
  const std::optional<Bytes> cipher = Common::FromBase64(Needed(encrypted));
  if (!cipher) throw Error("can't decrypt a text that isn't Base64");
  const Bytes plain = Common::Aes::Decryptor(*cipher, Key(), iv);
  return {plain.begin(), plain.end()};
}

void Utility::SetSeed(uint64_t seed) {
  nNext = seed;
}

// A linear congruential generator whose state wraps at 64 bits. Bits 16 to 30 are returned, a
// whole number from 0 to 32767. From the state 1 the next is 2745024, which gives 41.
double Utility::GenerateNum() {
  constexpr uint64_t kFactor = 214013;
  constexpr uint64_t kIncrement = 2531011;
  nNext = nNext * kFactor + kIncrement;
  return static_cast<double>(nNext >> 16 & 0x7FFF);
}

std::string Utility::NewGUID() {
  std::array<uint8_t, 16> bytes;
  if (RAND_bytes(bytes.data(), bytes.size()) != 1) throw Error("the system gives no random bytes");
  bytes[6] = (bytes[6] & 0x0F) | 0x40;  // version 4 of RFC 4122: random
  // The top two bits become 10, so the fourth group begins with 8, 9, a or b.
  bytes[8] = (bytes[8] & 0x3F) | 0x80;
  std::string text = scenix::ToHex(bytes.data(), bytes.size());
  // The places go up and count the dashes already put in, which turns 32 digits into groups of 8,
  // 4, 4, 4 and 12.
  for (const size_t place : {8, 13, 18, 23}) text.insert(place, 1, '-');
  return text;
}

namespace {
// The class is registered here; the files beside this one extend it with their own members.
const auto kUtility = scenix::Register<Utility>()
                          .Method<&Utility::SHA1>(Utility::MaybeText())
                          .Method<&Utility::BKDRHash>()
                          .Method<&Utility::Md5>()
                          .Method<&Utility::GetSHA256>()
                          .Method<&Utility::GetSHA256Upper>()
                          .Method<&Utility::GetHmacSHA256Code>()
                          .Method<&Utility::Encryptor>()
                          .Method<&Utility::Decryptor>()
                          .Method<&Utility::SetSeed>()
                          .Method<&Utility::GenerateNum>()
                          .Method<&Utility::NewGUID>();
}  // namespace

}  // namespace Druv::Script
