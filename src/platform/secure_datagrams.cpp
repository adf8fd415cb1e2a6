/*
 * Seals datagrams with ChaCha20-Poly1305 under a key that both sides derive from the shared
 * secret. On the wire stand an 8 byte number, the encrypted body and a 16 byte seal. Close counts
 * the datagrams and builds the nonce from side and number; Open rebuilds it from the number it
 * reads and gives nothing unless the seal fits.
 */
#include "platform/secure_datagrams.h"

#include <openssl/evp.h>

#include "platform/identity.h"
#include "platform/lan_frame.h"

namespace {

unsigned char* BytesIn(std::string& text) { return reinterpret_cast<unsigned char*>(text.data()); }
const unsigned char* BytesIn(std::string_view text) { return reinterpret_cast<const unsigned char*>(text.data()); }

// Never used twice with a key: the side that speaks, and its number.
std::string MakeNonce(SecureDatagrams::Side side, uint64_t number) {
    // 3 zero bytes, 1 for the side and 8 for the number make the 12 that the cipher takes. Both
    // directions share a key, so the side byte keeps their nonces apart.
    std::string nonce(3, '\0');
    nonce += side;
    AppendNumber(nonce, number, SecureDatagrams::NumberBytes);
    return nonce;
}

}  // namespace

SecureDatagrams::SecureDatagrams(std::string_view secret, Side side)
    : m_side(side),
      m_out(MakeCipher(Digest("datagrams " + std::string(secret)), true)),
      m_in(MakeCipher(Digest("datagrams " + std::string(secret)), false)) {}

SecureDatagrams::Cipher SecureDatagrams::MakeCipher(const std::string& key, bool closes) {
    Cipher cipher(EVP_CIPHER_CTX_new(), EVP_CIPHER_CTX_free);
    // Key and algorithm are set once; the later calls pass null for both and change only the
    // nonce.
    EVP_CipherInit_ex(cipher.get(), EVP_chacha20_poly1305(), nullptr, BytesIn(std::string_view(key)), nullptr, closes);
    return cipher;
}

std::string SecureDatagrams::Close(std::string_view plain) {
    const std::string nonce = MakeNonce(m_side, ++m_closed);
    std::string datagram, body(plain.size(), '\0'), seal(SealBytes, '\0');
    AppendNumber(datagram, m_closed, NumberBytes);
    int size = 0;
    EVP_CipherInit_ex(m_out.get(), nullptr, nullptr, nullptr, BytesIn(std::string_view(nonce)), 1);
    EVP_CipherUpdate(m_out.get(), BytesIn(body), &size, BytesIn(plain), static_cast<int>(plain.size()));
    EVP_CipherFinal_ex(m_out.get(), BytesIn(seal), &size);
    EVP_CIPHER_CTX_ctrl(m_out.get(), EVP_CTRL_AEAD_GET_TAG, SealBytes, seal.data());
    return datagram + body + seal;
}

std::optional<SecureDatagrams::Opened> SecureDatagrams::Open(std::string_view datagram) const {
    // 24 bytes are the least: an empty text still has number and seal.
    if (datagram.size() < NumberBytes + SealBytes) return std::nullopt;
    std::string seal(datagram.substr(datagram.size() - SealBytes));
    datagram.remove_suffix(SealBytes);
    Opened opened{TakeNumber(datagram, NumberBytes), std::string(datagram.size(), '\0')};
    // The nonce of the one who closed it, which is the other side.
    const std::string nonce = MakeNonce(m_side == Calls ? IsCalled : Calls, opened.number);
    unsigned char rest[SealBytes];
    int size = 0;
    EVP_CipherInit_ex(m_in.get(), nullptr, nullptr, nullptr, BytesIn(std::string_view(nonce)), 0);
    EVP_CIPHER_CTX_ctrl(m_in.get(), EVP_CTRL_AEAD_SET_TAG, SealBytes, seal.data());
    EVP_CipherUpdate(m_in.get(), BytesIn(opened.plain), &size, BytesIn(datagram), static_cast<int>(datagram.size()));
    if (EVP_CipherFinal_ex(m_in.get(), rest, &size) != 1) return std::nullopt;
    return opened;
}
