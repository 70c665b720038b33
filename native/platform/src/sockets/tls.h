#pragma once
#include <openssl/ssl.h>

#include <memory>
#include <string>

namespace platform {

struct TlsFree {
  void operator()(SSL_CTX* context) const { SSL_CTX_free(context); }
  void operator()(SSL* session) const { SSL_free(session); }
};
using TlsContext = std::unique_ptr<SSL_CTX, TlsFree>;
using TlsSession = std::unique_ptr<SSL, TlsFree>;

// For connections to servers, at least TLS 1.2. Certificates are checked against the system's authorities, or
// those in the file that SSL_CERT_FILE names. Null when the library fails.
TlsContext makeTlsContext();

// A session that accepts no certificate but one for this host. Null when the library fails.
TlsSession makeTlsSession(SSL_CTX* context, const std::string& host);

// Why the last step of a session failed: the certificate's fault, or the library's words.
std::string tlsErrorText(const SSL* session);

}  // namespace platform
