#pragma once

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

  // Makes an OpenSSL client context check certificates against them.
  static void ApplyTo(ssl_ctx_st* context);
};

}  // namespace scenix
