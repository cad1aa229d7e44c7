#pragma once

#include <memory>
#include <string>

#include <openssl/ssl.h>

#include "engine/object/shared_ref.h"

namespace scenix {

// Stands for a public authority in tests and issues certificates that no system trusts. There is
// one for the process; its certificate is the same all the time.
class TestAuthority {
 public:
  static const TestAuthority& Get();

  const std::string& GetCertificate() const noexcept { return pem_; }
  // What a server for `host`, a name or an IPv4 address, needs to answer over TLS.
  SharedRef<SSL_CTX> MakeServerContext(const std::string& host) const;

 private:
  TestAuthority();

  SharedRef<EVP_PKEY> key_;
  SharedRef<X509> certificate_;
  std::string pem_;
};

}  // namespace scenix
