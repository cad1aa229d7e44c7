/*
 * Measures what the AES and MD5 helpers cost on top of OpenSSL. A row pairs a helper with a direct
 * call on the same input, key and iv, so both sides do the same cipher or digest work. The plain
 * text is made once and shared by the rows.
 */
#include <cstdint>
#include <string>
#include <string_view>

#include <openssl/evp.h>

#include "benchmark/compare.h"
#include "core/crypto/aes.h"
#include "core/crypto/algorithm_utils.h"

// 16 MiB through the helpers and through the library's own calls, which make the same results.
namespace Druv::Common {
namespace {

using scenix::Bytes;

constexpr std::string_view kKey = "0123456789abcdef0123456789abcdef";
constexpr std::string_view kIv = "fedcba9876543210";

const uint8_t* BytesOf(std::string_view text) {
  return reinterpret_cast<const uint8_t*>(text.data());
}

// The 32-byte key fits the fixed AES-256-CBC. The final call writes behind the `first` bytes of
// the update, and the sum of both counts is the length of the result.
Bytes Direct(const Bytes& input, bool encrypt) {
  EVP_CIPHER_CTX* context = EVP_CIPHER_CTX_new();
  EVP_CipherInit_ex(context, EVP_aes_256_cbc(), nullptr, BytesOf(kKey), BytesOf(kIv), encrypt);
  Bytes output(input.size() + 16);
  int first = 0;
  int last = 0;
  EVP_CipherUpdate(context, output.data(), &first, input.data(), static_cast<int>(input.size()));
  EVP_CipherFinal_ex(context, output.data() + first, &last);
  EVP_CIPHER_CTX_free(context);
  output.resize(static_cast<size_t>(first + last));
  return output;
}

// Gives the 16 raw bytes, without the hexadecimal step that HashMD5 adds.
std::string DirectMd5(const Bytes& input) {
  uint8_t digest[16];
  EVP_Digest(input.data(), input.size(), digest, nullptr, EVP_md5(), nullptr);
  return std::string(digest, digest + 16);
}

const Bytes& Plain() {
  static const Bytes plain(16 << 20, 7);
  return plain;
}

using scenix::bench::Pair;
using scenix::bench::Use;

const scenix::bench::Row kEncrypt{"AES encryption of 16 MiB", "OpenSSL called directly", 1.02, [] {
                                    return Pair{[] { Use(Aes::Encryptor(Plain(), kKey, kIv)); },
                                                [] { Use(Direct(Plain(), true)); }};
                                  }};
const scenix::bench::Row kDecrypt{"AES decryption of 16 MiB", "OpenSSL called directly", 1.02, [] {
                                    // Made while the pair is set up, outside both closures, so
                                    // neither side includes the encryption. Being static, it can
                                    // be used in them without a capture.
                                    static const Bytes cipher = Direct(Plain(), true);
                                    return Pair{[] { Use(Aes::Decryptor(cipher, kKey, kIv)); },
                                                [] { Use(Direct(cipher, false)); }};
                                  }};
const scenix::bench::Row kMd5{
    "MD5 of 16 MiB", "OpenSSL called directly", 1.02, [] {
      return Pair{[] { Use(AlgorithmUtils::HashMD5(Plain())); }, [] { Use(DirectMd5(Plain())); }};
    }};

}  // namespace
}  // namespace Druv::Common
