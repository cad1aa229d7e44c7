#pragma once

#include <memory>
#include <string>

#include <openssl/ssl.h>

namespace scenix {

// Stands for a public authority in tests and issues certificates that no system trusts. There is
// one for the process; its certificate is the same all the time.
class TestAuthority {
 public:
  static const TestAuthority& Get();

  const std::string& GetCertificate() const noexcept { return pem_; }
  // What a server for `host`, a name or an IPv4 address, needs to answer over TLS.
  std::shared_ptr<SSL_CTX> MakeServerContext(const std::string& host) const;

 private:
  TestAuthority();

  std::shared_ptr<EVP_PKEY> key_;
  std::shared_ptr<X509> certificate_;
  std::string pem_;
};

}  // namespace scenix
