/*
 * Computes MD5 digests as hexadecimal text and XORs buffers with one byte. The three hash methods
 * end in Md5; the two that take text go through RequireText first, and HashTextMD5 encodes its
 * text before it hands the bytes to HashMD5. The digest algorithm is fetched on the first call and
 * kept for later ones.
 */
#include "core/crypto/algorithm_utils.h"

#include <fmt/core.h>
#include <openssl/evp.h>

#include "core/util/text_encoding.h"
#include "engine/base/error.h"
#include "engine/base/text.h"
#include "engine/object/register.h"

namespace Druv::Common {

namespace {

std::string Md5(const void* data, size_t size) {
  static const EVP_MD* const md5 = EVP_MD_fetch(nullptr, "MD5", nullptr);
  // Has room for the library's longest digest; `length` comes back as 16 for MD5, which makes 32
  // digits.
  uint8_t digest[EVP_MAX_MD_SIZE];
  unsigned length = 0;
  if (!EVP_Digest(data, size, digest, &length, md5, nullptr)) {
    throw scenix::Error(fmt::format("can't compute the MD5 of {} bytes", size));
  }
  return scenix::ToHex(digest, length);
}

// A script's nil arrives as a view of nothing, and its digest would look like any other.
void RequireText(std::string_view text) {
  // The pointer decides, not the length: an empty text that points somewhere passes and is hashed
  // as zero bytes.
  if (text.data() == nullptr) throw scenix::NullReference("MD5 of an absent text");
}

}  // namespace

std::string AlgorithmUtils::HashMD5(const scenix::Bytes& bs) {
  return Md5(bs.data(), bs.size());
}

std::string AlgorithmUtils::HashTextMD5(std::string_view text, std::string_view encoder) {
  RequireText(text);
  return HashMD5(EncodeText(text, encoder));
}

std::string AlgorithmUtils::HashUtf8MD5(std::string_view text) {
  RequireText(text);
  return Md5(text.data(), text.size());
}

std::optional<scenix::Bytes> AlgorithmUtils::XorEncrypt(std::optional<scenix::Bytes> bytes,
                                                        uint8_t key) {
  if (!bytes) return std::nullopt;
  // `bytes` was taken by value, so this changes the method's own buffer.
  for (uint8_t& byte : *bytes) byte ^= key;
  return bytes;
}

static const auto kAlgorithmUtils = scenix::Register<AlgorithmUtils>()
                                        .AnyThread()
                                        .Method<&AlgorithmUtils::HashMD5>()
                                        .RefusesNil()
                                        .Method<&AlgorithmUtils::HashTextMD5>()
                                        .RefusesNil()
                                        .Method<&AlgorithmUtils::HashUtf8MD5>()
                                        .RefusesNil()
                                        .Method<&AlgorithmUtils::XorEncrypt>();

}  // namespace Druv::Common
