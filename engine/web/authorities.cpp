/*
 * Keeps one OpenSSL certificate store for the process and has servers checked against it in two
 * ways: Accept verifies a chain that the caller hands over, while ApplyTo gives the store to a
 * context whose own handshake does the checking. The contexts share the store and don't copy it,
 * so what Trust adds later reaches those set up before. libcurl gets the store through a callback
 * that runs when it sets up a context.
 */
#include "engine/web/authorities.h"

#include <memory>

#include <curl/curl.h>
#include <openssl/err.h>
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
  // Reads the text in place, so it needs no terminating zero.
  const std::unique_ptr<BIO, decltype(&BIO_free)> text(
      BIO_new_mem_buf(certificate.data(), static_cast<int>(certificate.size())), &BIO_free);
  const std::unique_ptr<X509, decltype(&X509_free)> authority(
      PEM_read_bio_X509(text.get(), nullptr, nullptr, nullptr), &X509_free);
  if (!authority) throw Error("can't trust an authority: its text holds no certificate");
  X509_check_purpose(authority.get(), -1, 0);  // else several connections at once work it out
  // The store takes a reference of its own, so ours can be released at the end.
  X509_STORE_add_cert(GetStore(), authority.get());
}

bool Authorities::Accept(std::span<const uint8_t> certificates, const std::string& host) {
  const auto freeAll = [](STACK_OF(X509) * all) { sk_X509_pop_free(all, &X509_free); };
  const std::unique_ptr<STACK_OF(X509), decltype(freeAll)> chain(sk_X509_new_null(), freeAll);
  const uint8_t* next = certificates.data();
  const uint8_t* const end = next + certificates.size();
  // d2i_X509 moves `next` past what it has read, so the loop walks through certificates laid end
  // to end. It stops at the first bytes that don't parse; those read before still count.
  while (X509* one = next == end ? nullptr : d2i_X509(nullptr, &next, end - next)) {
    sk_X509_push(chain.get(), one);
  }
  const std::unique_ptr<X509_STORE_CTX, decltype(&X509_STORE_CTX_free)> check(X509_STORE_CTX_new(),
                                                                              &X509_STORE_CTX_free);
  // An empty host has to be refused here: OpenSSL takes an empty name as no name to check.
  bool isAccepted =
      !host.empty() && sk_X509_num(chain.get()) > 0 &&
      X509_STORE_CTX_init(check.get(), GetStore(), sk_X509_value(chain.get(), 0), chain.get()) == 1;
  if (isAccepted) {
    X509_STORE_CTX_set_default(check.get(), "ssl_server");
    X509_VERIFY_PARAM* wanted = X509_STORE_CTX_get0_param(check.get());
    isAccepted = (X509_VERIFY_PARAM_set1_ip_asc(wanted, host.c_str()) == 1 ||
                  X509_VERIFY_PARAM_set1_host(wanted, host.data(), host.size()) == 1) &&
                 X509_verify_cert(check.get()) == 1;
  }
  // Failed steps can leave errors in this thread's queue, where a later SSL_get_error would take
  // them for its own.
  ERR_clear_error();
  return isAccepted;
}

void Authorities::ApplyTo(SSL_CTX* context) {
  SSL_CTX_set1_cert_store(context, GetStore());
}

// In place of libcurl's own list, which it would read again and again.
void Authorities::ApplyToTransfer(void* curl) {
  curl_easy_setopt(curl, CURLOPT_CAINFO, nullptr);
  curl_easy_setopt(curl, CURLOPT_CAPATH, nullptr);
  curl_easy_setopt(
      curl, CURLOPT_SSL_CTX_FUNCTION, +[](CURL*, void* context, void*) -> CURLcode {
        ApplyTo(static_cast<SSL_CTX*>(context));
        return CURLE_OK;
      });
}

}  // namespace scenix
