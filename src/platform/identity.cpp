/*
 * Makes Ed25519 key pairs from random bytes, a file or a password, and signs and checks texts with
 * them. The constructor derives the public key and the number of an identity from its private key,
 * so those 32 bytes are all that is saved. Sign and IsSignedBy build the same text through
 * SignedText and agree only if purpose and contents do. A password lock is a salt and the public
 * key of a pair derived from the password, so someone can show that they know the password by
 * signing a question.
 */
#include "platform/identity.h"

#include <algorithm>
#include <charconv>
#include <cstdlib>
#include <filesystem>
#include <memory>

#include <openssl/evp.h>
#include <openssl/rand.h>
#include <openssl/sha.h>
#include <openssl/ssl.h>
#include <openssl/x509.h>

#include "platform/whole_file.h"

namespace {

constexpr size_t KeyBytes = 32, SignatureBytes = 64;
constexpr uint64_t PersonIdBase = 0x0110000100000000;  // the account number fills the lower half
constexpr size_t SaltLetters = 32;
// Part of how keys are derived: another number of rounds gives other keys, and existing locks and
// password accounts would no longer match.
constexpr int PasswordRounds = 50000, AccountPasswordRounds = 600000;

using Key = std::unique_ptr<EVP_PKEY, decltype(&EVP_PKEY_free)>;
using Context = std::unique_ptr<EVP_MD_CTX, decltype(&EVP_MD_CTX_free)>;

const unsigned char* In(std::string_view bytes) { return reinterpret_cast<const unsigned char*>(bytes.data()); }
unsigned char* Out(std::string& bytes) { return reinterpret_cast<unsigned char*>(bytes.data()); }

Key MakePrivateKey(std::string_view bytes) {
    return {EVP_PKEY_new_raw_private_key(EVP_PKEY_ED25519, nullptr, In(bytes), bytes.size()), EVP_PKEY_free};
}

std::string DeriveKey(std::string_view password, std::string_view salt, int rounds) {
    std::string key(KeyBytes, '\0');
    PKCS5_PBKDF2_HMAC(password.data(), static_cast<int>(password.size()), In(salt), static_cast<int>(salt.size()),
                      rounds, EVP_sha256(), KeyBytes, Out(key));
    return key;
}

std::string SignedText(SignedAs purpose, std::string_view own, std::string_view ofOthers) {
    // Indexed by purpose, so the order must follow SignedAs. The differing heads keep a signature
    // made for one purpose from passing for another.
    constexpr const char* Heads[] = {"account ", "lobby ", "member ", "ticket ", "password "};
    std::string text = Heads[static_cast<int>(purpose)];
    // The digest has a fixed length, so it stays clear where the others' part ends and the own
    // part begins. For an account, ofOthers is left out altogether.
    if (purpose != SignedAs::Account) text += Digest(ofOthers);  // players have their accounts in files
    return text.append(own);
}

}  // namespace

std::string Digest(std::string_view bytes) {
    std::string digest(SHA256_DIGEST_LENGTH, '\0');
    SHA256(In(bytes), bytes.size(), Out(digest));
    return digest;
}

Identity::Identity(std::string privateKey) : m_privateKey(std::move(privateKey)), m_publicKey(KeyBytes, '\0') {
    size_t size = KeyBytes;
    EVP_PKEY_get_raw_public_key(MakePrivateKey(m_privateKey).get(), Out(m_publicKey), &size);
    m_id = IdOfPublicKey(m_publicKey);
}

Identity Identity::Generate() { return Identity(RandomBytes(KeyBytes)); }

std::optional<Identity> Identity::Load(const std::string& path) {
    std::error_code error;
    // A missing file is created with a fresh key and then read back like any other. One of the
    // wrong length gives nothing and is left as it is.
    if (!std::filesystem::exists(path, error) && !ReplaceSmallFile(path, RandomBytes(KeyBytes))) return std::nullopt;
    std::optional<std::string> key = ReadSmallFile(path, KeyBytes);
    if (!key || key->size() != KeyBytes) return std::nullopt;
    return Identity(*key);
}

Identity Identity::FromPassword(std::string_view email, std::string_view password) {
    // The email is the salt, so the same pair gives the same identity on any machine. It counts
    // letter by letter: different capitals make a different account.
    return Identity(DeriveKey(password, "account " + std::string(email), AccountPasswordRounds));
}

bool Identity::Save(const std::string& path) const { return ReplaceSmallFile(path, m_privateKey); }

std::string Identity::Sign(SignedAs purpose, std::string_view own, std::string_view ofOthers) const {
    const std::string text = SignedText(purpose, own, ofOthers);
    Context context(EVP_MD_CTX_new(), EVP_MD_CTX_free);
    Key key = MakePrivateKey(m_privateKey);
    std::string signature(SignatureBytes, '\0');
    size_t size = signature.size();
    // Ed25519 hashes by itself, so no digest is named and the text goes in whole. An empty result
    // means failure.
    if (EVP_DigestSignInit(context.get(), nullptr, nullptr, nullptr, key.get()) != 1 ||
        EVP_DigestSign(context.get(), Out(signature), &size, In(text), text.size()) != 1)
        return {};
    return signature;
}

bool Identity::Certify(ssl_ctx_st& context) const {
    const std::unique_ptr<X509, decltype(&X509_free)> certificate(X509_new(), X509_free);
    const Key key = MakePrivateKey(m_privateKey);
    // Stops at the first step that fails. The public key has to be set before signing, because the
    // signature covers it. The certificate is signed with its own key and names nobody, so the key
    // is what identifies its holder.
    return certificate && key && X509_set_version(certificate.get(), X509_VERSION_3) == 1 &&
           ASN1_TIME_set_string(X509_getm_notBefore(certificate.get()), "20000101000000Z") == 1 &&
           ASN1_TIME_set_string(X509_getm_notAfter(certificate.get()), "99991231235959Z") == 1 &&
           X509_set_pubkey(certificate.get(), key.get()) == 1 && X509_sign(certificate.get(), key.get(), nullptr) > 0 &&
           SSL_CTX_use_certificate(&context, certificate.get()) == 1 &&
           SSL_CTX_use_PrivateKey(&context, key.get()) == 1;
}

// Twelve bytes make 24 hex digits.
std::string AccountIdOf(std::string_view publicKey) { return ToHex(publicKey.substr(0, 12)); }

uint64_t IdOfPublicKey(std::string_view publicKey) {
    uint32_t account = 0;
    // The first byte is the highest: 00 00 01 02 gives 258.
    for (unsigned char byte : Digest(publicKey).substr(0, 4)) account = account << 8 | byte;
    // An account number of 0 becomes 1, so the lower half isn't empty.
    return PersonIdBase + (account ? account : 1);
}

bool IsSignedBy(std::string_view publicKey, std::string_view signature, SignedAs purpose, std::string_view own,
                std::string_view ofOthers) {
    // Must come first, since KeyBytes are read from it below whatever its size.
    if (publicKey.size() != KeyBytes) return false;
    const std::string text = SignedText(purpose, own, ofOthers);
    Key key(EVP_PKEY_new_raw_public_key(EVP_PKEY_ED25519, nullptr, In(publicKey), KeyBytes), EVP_PKEY_free);
    Context context(EVP_MD_CTX_new(), EVP_MD_CTX_free);
    return key && EVP_DigestVerifyInit(context.get(), nullptr, nullptr, nullptr, key.get()) == 1 &&
           EVP_DigestVerify(context.get(), In(signature), signature.size(), In(text), text.size()) == 1;
}

std::string RandomBytes(size_t count) {
    std::string bytes(count, '\0');
    // Keys and salts come from here, and bytes that weren't filled would be predictable, so the
    // program stops instead.
    if (RAND_bytes(Out(bytes), static_cast<int>(count)) != 1) std::abort();
    return bytes;
}

std::string ToHex(std::string_view bytes) {
    std::string text;
    // Capital digits, high half first. IsPasswordOf compares such texts letter by letter.
    for (unsigned char byte : bytes) text += {"0123456789ABCDEF"[byte >> 4], "0123456789ABCDEF"[byte & 15]};
    return text;
}

void HexDecodeInPlace(std::string& text) {
    for (size_t i = 0; i < text.size() / 2; i++) {
        unsigned char byte = 0;
        // Reads at 2 * i and writes at i, so it doesn't overwrite digits still to come: "4A6F"
        // becomes "Jo". A pair that doesn't begin with a hex digit gives 0, and an odd last digit
        // is dropped.
        std::from_chars(&text[2 * i], &text[2 * i + 2], byte, 16);
        text[i] = static_cast<char>(byte);
    }
    text.resize(text.size() / 2);
}

std::string MakePasswordLock(std::string_view password) {
    const std::string salt = ToHex(RandomBytes(SaltLetters / 2));
    // The salt alone serves as a lock here, because MakePasswordKey looks at the first 32 letters.
    // With 64 for the public key, a lock has 96.
    return salt + ToHex(MakePasswordKey(salt, password).PublicKey());
}

Identity MakePasswordKey(std::string_view lock, std::string_view password) {
    return Identity(DeriveKey(password, lock.substr(0, SaltLetters), PasswordRounds));
}

bool IsPasswordOf(std::string_view lock, std::string_view password) {
    return lock.ends_with(ToHex(MakePasswordKey(lock, password).PublicKey()));
}

std::string AnswerLock(const Identity& passwordKey, std::string_view question) {
    // The question counts as the others' text and the own part is empty; OpensLock has to pass
    // them the same way.
    return passwordKey.Sign(SignedAs::Password, {}, question);
}

bool OpensLock(std::string_view lock, std::string_view question, std::string_view answer) {
    // The minimum keeps substr from throwing on a short lock. The key is then empty, and
    // IsSignedBy refuses it by its length.
    std::string publicKey(lock.substr(std::min(lock.size(), SaltLetters)));
    HexDecodeInPlace(publicKey);
    return IsSignedBy(publicKey, answer, SignedAs::Password, {}, question);
}
