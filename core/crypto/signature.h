#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

// What proves who made a file, other than a checksum. Any thread.
namespace Druv::Common {

std::string Sha256(std::span<const uint8_t> data);  // 64 digits in lower case

// Whether `signature` was made of `text` with the private half of an RSA or elliptic-curve key:
//
//   openssl dgst -sha256 -sign private.pem FILE
//
// `publicKey` is a PEM text. Throws Error when it holds no key.
bool IsSignedBy(std::string_view publicKey, std::string_view text,
                std::span<const uint8_t> signature);

}  // namespace Druv::Common
