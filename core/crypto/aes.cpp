/*
 * Encrypts and decrypts whole buffers through OpenSSL's EVP interface. Encryptor and Decryptor
 * differ just in the flag they hand to Run, which checks the key and the iv, feeds the input in
 * pieces and trims the output to what was written. Calls share nothing but the table of ciphers,
 * which is filled on first use; the context belongs to one call.
 */
#include "core/crypto/aes.h"

#include <algorithm>
#include <cstdint>
#include <memory>

#include <fmt/core.h>
#include <openssl/evp.h>

#include "core/crypto/algorithm_utils.h"
#include "engine/base/error.h"
#include "engine/object/register.h"

namespace Druv::Common {

namespace {

constexpr size_t kBlock = 16;

// Looked up once: asking for a cipher takes longer than encrypting a short text.
const EVP_CIPHER* CipherFor(size_t keySize) {
  static const EVP_CIPHER* const ciphers[] = {EVP_CIPHER_fetch(nullptr, "AES-128-CBC", nullptr),
                                              EVP_CIPHER_fetch(nullptr, "AES-192-CBC", nullptr),
                                              EVP_CIPHER_fetch(nullptr, "AES-256-CBC", nullptr)};
  if (keySize != 16 && keySize != 24 && keySize != 32) {
    throw scenix::Error(fmt::format("an AES key has 16, 24 or 32 bytes, not {}", keySize));
  }
  // Key sizes 16, 24 and 32 give the indexes 0, 1 and 2, so the table has to stay in this order.
  return ciphers[keySize / 8 - 2];
}

const uint8_t* BytesOf(std::string_view text) {
  return reinterpret_cast<const uint8_t*>(text.data());
}

scenix::Bytes Run(const scenix::Bytes& input, std::string_view key, std::string_view iv,
                  bool encrypt) {
  const EVP_CIPHER* cipher = CipherFor(key.size());
  // OpenSSL gets a bare pointer and reads 16 bytes from it, so a shorter iv would be read past its
  // end.
  if (iv.size() != kBlock) {
    throw scenix::Error(fmt::format("an AES iv has {} bytes, not {}", kBlock, iv.size()));
  }
  const auto fail = [&] {
    throw scenix::Error(
        fmt::format("can't {} {} bytes with AES: the data is damaged or the key is "
                    "another one",
                    encrypt ? "encrypt" : "decrypt", input.size()));
  };
  const std::unique_ptr<EVP_CIPHER_CTX, decltype(&EVP_CIPHER_CTX_free)> context(
      EVP_CIPHER_CTX_new(), &EVP_CIPHER_CTX_free);
  if (!EVP_CipherInit_ex2(context.get(), cipher, BytesOf(key), BytesOf(iv), encrypt, nullptr))
    fail();

  // One extra block is enough, as padding adds 1 to 16 bytes: 20 bytes become 32, 16 from the
  // update and 16 from the final call. Decrypting holds the last block back until its padding is
  // checked, so those 32 give 16, then 4.
  scenix::Bytes output(input.size() + kBlock);
  constexpr size_t kMostAtOnce = 1 << 30;  // the library counts in int
  size_t done = 0;
  for (size_t at = 0; at < input.size(); at += kMostAtOnce) {
    int written = 0;
    const auto size = static_cast<int>(std::min(kMostAtOnce, input.size() - at));
    if (!EVP_CipherUpdate(context.get(), &output[done], &written, &input[at], size)) fail();
    done += static_cast<size_t>(written);
  }
  int written = 0;
  if (!EVP_CipherFinal_ex(context.get(), &output[done], &written)) fail();
  output.resize(done + static_cast<size_t>(written));
  return output;
}

}  // namespace

scenix::Bytes Aes::Encryptor(const scenix::Bytes& bs, std::string_view key, std::string_view iv) {
  return Run(bs, key, iv, true);
}

scenix::Bytes Aes::Decryptor(const scenix::Bytes& bs, std::string_view key, std::string_view iv) {
  return Run(bs, key, iv, false);
}

std::string Aes::IvOfName(std::string_view name) {
  // Skips 8 of the 32 digits and takes 16, the length Run asks of an iv: "abc" gives
  // "3cd24fb0d6963f7d".
  return AlgorithmUtils::HashUtf8MD5(name).substr(8, 16);
}

static const auto kAes = scenix::Register<Aes>()
                             .AnyThread()
                             .Method<&Aes::Encryptor>()
                             .RefusesNil()
                             .Method<&Aes::Decryptor>()
                             .RefusesNil();

}  // namespace Druv::Common
