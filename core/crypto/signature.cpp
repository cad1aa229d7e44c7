/*
 * Makes SHA-256 digests as hexadecimal text and checks signatures against a PEM public key with
 * OpenSSL. IsSignedBy parses the key, lets Verify hash the text and compare, then empties the
 * error queue before it answers or throws.
 */
#include "core/crypto/signature.h"

#include <memory>

#include <openssl/err.h>
#include <openssl/evp.h>
#include <openssl/pem.h>
#include <openssl/sha.h>

#include "engine/base/error.h"
#include "engine/base/text.h"

namespace Druv::Common {

namespace {

using Key = std::unique_ptr<EVP_PKEY, decltype(&EVP_PKEY_free)>;

// Null when there is none.
Key ReadPublicKey(std::string_view pem) {
  // The source reads straight from `pem` without a copy, so it must not outlive that text.
  const std::unique_ptr<BIO, decltype(&BIO_free)> source(
      BIO_new_mem_buf(pem.data(), static_cast<int>(pem.size())), &BIO_free);
  return {source ? PEM_read_bio_PUBKEY(source.get(), nullptr, nullptr, nullptr) : nullptr,
          &EVP_PKEY_free};
}

bool Verify(EVP_PKEY* key, std::string_view text, std::span<const uint8_t> signature) {
  const std::unique_ptr<EVP_MD_CTX, decltype(&EVP_MD_CTX_free)> check(EVP_MD_CTX_new(),
                                                                      &EVP_MD_CTX_free);
  // Compares with 1, because OpenSSL can report errors with negative numbers, which would count as
  // true. The digest is fixed to SHA-256; the signature scheme follows from the key.
  return check && EVP_DigestVerifyInit(check.get(), nullptr, EVP_sha256(), nullptr, key) == 1 &&
         EVP_DigestVerify(check.get(), signature.data(), signature.size(),
                          reinterpret_cast<const uint8_t*>(text.data()), text.size()) == 1;
}

}  // namespace

std::string Sha256(std::span<const uint8_t> data) {
  uint8_t digest[SHA256_DIGEST_LENGTH];
  SHA256(data.data(), data.size(), digest);
  return scenix::ToHex(digest, sizeof digest);
}

bool IsSignedBy(std::string_view publicKey, std::string_view text,
                std::span<const uint8_t> signature) {
  const Key key = ReadPublicKey(publicKey);
  const bool isSigned = key && Verify(key.get(), text, signature);
  ERR_clear_error();  // or this thread's next TLS call would take it for its own
  // A key that can't be read is an error, while a signature that doesn't match is an ordinary
  // false.
  if (!key) throw scenix::Error("can't check a signature: the public key is no PEM text of one");
  return isSigned;
}

}  // namespace Druv::Common
