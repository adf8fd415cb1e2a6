/*
 * Drives a TLS 1.3 connection through two memory buffers instead of a socket. The caller hands
 * network bytes to Receive and carries away what TakeOutput gives. The handshake goes on inside
 * Receive until the other player's key and the stream's name are known, and only then is plain
 * text read.
 */
#include "platform/secure_stream.h"

#include <openssl/err.h>
#include <openssl/ssl.h>
#include <openssl/x509.h>

namespace {

constexpr size_t ShownKeyBytes = 32, NameBytes = 32;
constexpr size_t LongestCertificate = 2048;
constexpr char NameLabel[] = "EXPORTER-global-war-stream";

// Nobody vouches for a player but his own key, which the handshake has him use.
int AcceptSelfSigned(X509_STORE_CTX*, void*) { return 1; }

}  // namespace

SecureIdentity MakeSecureIdentity(const Identity& own) {
    SecureIdentity context(SSL_CTX_new(TLS_method()), SSL_CTX_free);
    SSL_CTX_set_min_proto_version(context.get(), TLS1_3_VERSION);
    SSL_CTX_set_session_cache_mode(context.get(), SSL_SESS_CACHE_OFF);
    // Without tickets or cached sessions nothing is resumed, so each stream goes through a full
    // handshake with certificates.
    SSL_CTX_set_num_tickets(context.get(), 0);
    SSL_CTX_set_max_cert_list(context.get(), LongestCertificate);
    SSL_CTX_set_mode(context.get(), SSL_MODE_RELEASE_BUFFERS);
    SSL_CTX_set_verify(context.get(), SSL_VERIFY_PEER | SSL_VERIFY_FAIL_IF_NO_PEER_CERT, nullptr);
    SSL_CTX_set_cert_verify_callback(context.get(), AcceptSelfSigned, nullptr);
    own.Certify(*context);
    return context;
}

SecureStream::SecureStream(const SecureIdentity& own, Side side) : m_tls(SSL_new(own.get()), SSL_free) {
    SSL_set_bio(m_tls.get(), BIO_new(BIO_s_mem()), BIO_new(BIO_s_mem()));
    side == Calls ? SSL_set_connect_state(m_tls.get()) : SSL_set_accept_state(m_tls.get());
    // The calling side's greeting is written here, so it has output to send before it has received
    // anything.
    ShakeHands();
}

// False when it can come to nothing any more.
bool SecureStream::ShakeHands() {
    // SSL_get_error also looks at the thread's error queue; a leftover from another call would
    // pass for a failure of this one.
    ERR_clear_error();
    const int result = SSL_do_handshake(m_tls.get());
    return result == 1 ? Recognise() : SSL_get_error(m_tls.get(), result) == SSL_ERROR_WANT_READ;
}

// Sets key and name together or not at all, since a filled `m_otherKey` is the sign that the
// handshake is done.
bool SecureStream::Recognise() {
    const X509* certificate = SSL_get0_peer_certificate(m_tls.get());
    const EVP_PKEY* key = certificate ? X509_get0_pubkey(certificate) : nullptr;
    std::string raw(ShownKeyBytes, '\0'), name(NameBytes, '\0');
    size_t size = raw.size();
    auto out = [](std::string& bytes) { return reinterpret_cast<unsigned char*>(bytes.data()); };
    if (!key || EVP_PKEY_get_id(key) != EVP_PKEY_ED25519 || EVP_PKEY_get_raw_public_key(key, out(raw), &size) != 1 ||
        SSL_export_keying_material(m_tls.get(), out(name), name.size(), NameLabel, sizeof NameLabel - 1, nullptr, 0,
                                   0) != 1)
        return false;
    m_otherKey = std::move(raw);
    m_name = std::move(name);
    return true;
}

bool SecureStream::Receive(std::string_view encrypted, std::string& plain) {
    BIO_write(SSL_get_rbio(m_tls.get()), encrypted.data(), static_cast<int>(encrypted.size()));
    if (m_otherKey.empty() && !ShakeHands()) return false;
    if (m_otherKey.empty()) return true;
    char bytes[16384];
    // One delivery may hold several records, so this reads until no whole record is left, which
    // shows as WANT_READ; any other failure ends the stream.
    for (;;) {
        ERR_clear_error();
        const int size = SSL_read(m_tls.get(), bytes, sizeof bytes);
        if (size <= 0) return SSL_get_error(m_tls.get(), size) == SSL_ERROR_WANT_READ;
        plain.append(bytes, static_cast<size_t>(size));
    }
}

void SecureStream::Send(std::string_view plain) {
    ERR_clear_error();
    if (!plain.empty()) SSL_write(m_tls.get(), plain.data(), static_cast<int>(plain.size()));
}

std::string SecureStream::TakeOutput() {
    BIO* output = SSL_get_wbio(m_tls.get());
    std::string bytes(BIO_ctrl_pending(output), '\0');
    if (!bytes.empty()) BIO_read(output, bytes.data(), static_cast<int>(bytes.size()));
    return bytes;
}
