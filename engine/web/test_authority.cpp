/*
 * Makes a small certificate authority in memory with OpenSSL: one self-signed root for the
 * process, and for each server context a new key with a certificate signed by that root. A client
 * that is given the root's PEM text can verify such a server. Names, dates and extensions have to
 * be in place before X509_sign, because the signature covers them.
 */
#include "engine/web/test_authority.h"

#include <cstdint>

#include <arpa/inet.h>
#include <openssl/pem.h>
#include <openssl/x509v3.h>

namespace scenix {

namespace {

SharedRef<EVP_PKEY> MakeKey() {
  return {EVP_EC_gen("P-256"), EVP_PKEY_free};
}

void AddExtension(X509* certificate, int kind, const std::string& value) {
  const std::unique_ptr<X509_EXTENSION, decltype(&X509_EXTENSION_free)> extension(
      X509V3_EXT_conf_nid(nullptr, nullptr, kind, value.c_str()), X509_EXTENSION_free);
  // The certificate gets a copy, so the extension is still freed here; -1 appends it.
  X509_add_ext(certificate, extension.get(), -1);
}

// A certificate for `key`, valid for a day and still without signature.
SharedRef<X509> MakeCertificate(EVP_PKEY* key, const std::string& name, long serial) {
  SharedRef<X509> certificate(X509_new(), X509_free);
  // Versions count from zero, so 2 stands for X.509 v3, the first with extensions.
  X509_set_version(certificate.get(), 2);
  ASN1_INTEGER_set(X509_get_serialNumber(certificate.get()), serial);
  // The start lies an hour back, so a clock that is slightly behind still finds the certificate
  // valid.
  X509_gmtime_adj(X509_getm_notBefore(certificate.get()), -3600);
  X509_gmtime_adj(X509_getm_notAfter(certificate.get()), 24 * 3600);
  X509_set_pubkey(certificate.get(), key);
  X509_NAME_add_entry_by_txt(X509_get_subject_name(certificate.get()), "CN", MBSTRING_UTF8,
                             reinterpret_cast<const uint8_t*>(name.c_str()), -1, -1, 0);
  return certificate;
}

}  // namespace

const TestAuthority& TestAuthority::Get() {
  // Built at the first call; C++ lets only one thread do it while others wait.
  static const TestAuthority authority;
  return authority;
}

TestAuthority::TestAuthority()
    : key_(MakeKey()), certificate_(MakeCertificate(key_.get(), "test authority", 1)) {
  // Issuer and subject are the same, which makes this a root.
  X509_set_issuer_name(certificate_.get(), X509_get_subject_name(certificate_.get()));
  AddExtension(certificate_.get(), NID_basic_constraints, "critical,CA:TRUE");
  AddExtension(certificate_.get(), NID_key_usage, "critical,keyCertSign");
  X509_sign(certificate_.get(), key_.get(), EVP_sha256());

  BIO* text = BIO_new(BIO_s_mem());
  PEM_write_bio_X509(text, certificate_.get());
  char* data = nullptr;
  const long size = BIO_get_mem_data(text, &data);
  // `data` points into the BIO's own memory, so it must be copied before BIO_free.
  pem_.assign(data, static_cast<size_t>(size));
  BIO_free(text);
}

SharedRef<SSL_CTX> TestAuthority::MakeServerContext(const std::string& host) const {
  const auto key = MakeKey();
  const auto certificate = MakeCertificate(key.get(), host, 2);
  X509_set_issuer_name(certificate.get(), X509_get_subject_name(certificate_.get()));
  in_addr address;
  const bool isAddress = inet_pton(AF_INET, host.c_str(), &address) == 1;
  AddExtension(certificate.get(), NID_subject_alt_name, (isAddress ? "IP:" : "DNS:") + host);
  X509_sign(certificate.get(), key_.get(), EVP_sha256());

  SharedRef<SSL_CTX> context(SSL_CTX_new(TLS_server_method()), SSL_CTX_free);
  // The context takes its own references, so key and certificate may go at the end of this method.
  SSL_CTX_use_certificate(context.get(), certificate.get());
  SSL_CTX_use_PrivateKey(context.get(), key.get());
  return context;
}

}  // namespace scenix
