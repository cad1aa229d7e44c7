#include "engine/web/authorities.h"

#include <memory>

#include <openssl/pem.h>
#include <openssl/ssl.h>
#include <openssl/x509v3.h>

#include "engine/base/error.h"

namespace scenix {

namespace {

// Read once; OpenSSL guards it for all connections that share it.
X509_STORE* GetStore() {
  static X509_STORE* const store = [] {
    X509_STORE* filled = X509_STORE_new();
    X509_STORE_set_default_paths(filled);
    return filled;
  }();
  return store;
}

}  // namespace

void Authorities::Trust(std::string_view certificate) {
  const std::unique_ptr<BIO, decltype(&BIO_free)> text(
      BIO_new_mem_buf(certificate.data(), static_cast<int>(certificate.size())), &BIO_free);
  const std::unique_ptr<X509, decltype(&X509_free)> authority(
      PEM_read_bio_X509(text.get(), nullptr, nullptr, nullptr), &X509_free);
  if (!authority) throw Error("can't trust an authority: its text holds no certificate");
  X509_check_purpose(authority.get(), -1, 0);  // else several connections at once work it out
  X509_STORE_add_cert(GetStore(), authority.get());
}

void Authorities::ApplyTo(SSL_CTX* context) {
  SSL_CTX_set1_cert_store(context, GetStore());
}

}  // namespace scenix
