/*
 * Sets up the client's side of TLS with OpenSSL: a context that holds the authorities, then a
 * session bound to one host. A step that fails gives null, and what was made so far is freed by
 * its owner.
 */
#include "sockets/tls.h"

#include <arpa/inet.h>
#include <openssl/err.h>
#include <openssl/x509v3.h>

#include <cstdlib>

namespace platform {

TlsContext makeTlsContext() {
  TlsContext context(SSL_CTX_new(TLS_client_method()));
  if (!context) return {};
  SSL_CTX_set_min_proto_version(context.get(), TLS1_2_VERSION);
  // Makes the handshake fail when the certificate doesn't pass.
  SSL_CTX_set_verify(context.get(), SSL_VERIFY_PEER, nullptr);
  // The library reads SSL_CERT_FILE itself, but adds the system's folder.
  const char* file = std::getenv("SSL_CERT_FILE");
  const bool trusted = file && *file ? SSL_CTX_load_verify_locations(context.get(), file, nullptr) == 1
                                     : SSL_CTX_set_default_verify_paths(context.get()) == 1;
  return trusted ? std::move(context) : TlsContext();
}

TlsSession makeTlsSession(SSL_CTX* context, const std::string& host) {
  TlsSession session(SSL_new(context));
  if (!session) return {};
  // Has room for both kinds; only whether the text parses is used.
  in6_addr address;
  const bool isAddress =
      inet_pton(AF_INET, host.c_str(), &address) == 1 || inet_pton(AF_INET6, host.c_str(), &address) == 1;
  // An address is compared with the certificate's IP entries. A name is also sent to the server,
  // which may hold certificates for several hosts.
  const bool named = isAddress
                         ? X509_VERIFY_PARAM_set1_ip_asc(SSL_get0_param(session.get()), host.c_str()) == 1
                         : SSL_set1_host(session.get(), host.c_str()) == 1 &&
                               SSL_set_tlsext_host_name(session.get(), host.c_str()) == 1;
  if (!named) return {};
  SSL_set_connect_state(session.get());
  return session;
}

std::string tlsErrorText(const SSL* session) {
  const long fault = SSL_get_verify_result(session);
  const unsigned long code = ERR_get_error();
  // SSL_get_error looks at this thread's queue too, so leftovers would distort the next call's
  // result.
  ERR_clear_error();
  if (fault != X509_V_OK) return X509_verify_cert_error_string(fault);
  const char* reason = code ? ERR_reason_error_string(code) : nullptr;
  return reason ? reason : "no reason given";
}

}  // namespace platform
