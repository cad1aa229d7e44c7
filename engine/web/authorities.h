#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

struct ssl_ctx_st;

namespace scenix {

// The authorities whose certificates every TLS connection of the client accepts: the system's, and
// those that were added for test servers and private networks. Any thread.
class Authorities {
 public:
  // Adds the first certificate of a PEM text, also for connections that are already set up. Throws
  // Error when there is none.
  static void Trust(std::string_view certificate);

  // Whether a server's certificate is one of theirs, valid now and made for `host`, a name or an
  // address. It comes in DER, followed by the certificates between it and its authority.
  static bool Accept(std::span<const uint8_t> certificates, const std::string& host);

  // Makes an OpenSSL client context check certificates against them.
  static void ApplyTo(ssl_ctx_st* context);
  static void ApplyToTransfer(void* curl);  // the same for a handle of libcurl
};

}  // namespace scenix
