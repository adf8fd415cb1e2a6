#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

struct ssl_ctx_st;

// What a key signs begins with what it is for, and counts for nothing else. Of what others have chosen it holds no more
// than a digest: nobody can have words of his own signed.
enum class SignedAs { Account, Lobby, Member, Ticket, Password };

// A player is a pair of keys. The id is worked out from the public one, so only its owner can appear under it.
class Identity {
  public:
    static Identity Generate();
    // The one kept in the file, which is made when it is missing. Nothing when it is damaged or can't be written.
    static std::optional<Identity> Load(const std::string& path);
    // The same for the same two texts, on every machine. Slow on purpose.
    static Identity FromPassword(std::string_view email, std::string_view password);
    bool Save(const std::string& path) const;  // for its owner alone to read

    uint64_t Id() const { return m_id; }
    const std::string& PublicKey() const { return m_publicKey; }
    std::string Sign(SignedAs purpose, std::string_view own, std::string_view ofOthers = {}) const;
    // Gives the TLS context the key, and a certificate that the key has signed itself.
    bool Certify(ssl_ctx_st& context) const;

  private:
    friend Identity MakePasswordKey(std::string_view lock, std::string_view password);
    explicit Identity(std::string privateKey);
    std::string m_privateKey, m_publicKey;
    uint64_t m_id = 0;
};

uint64_t IdOfPublicKey(std::string_view publicKey);
// Under which the player's account is kept. Unlike the id it is too long to be hit by trying keys.
std::string AccountIdOf(std::string_view publicKey);
std::string Digest(std::string_view bytes);
bool IsSignedBy(std::string_view publicKey, std::string_view signature, SignedAs purpose, std::string_view own,
                std::string_view ofOthers = {});

std::string RandomBytes(size_t count);
std::string ToHex(std::string_view bytes);
void HexDecodeInPlace(std::string& text);  // a pair that is no number gives 0

// A lock is a text that may be shown to everybody; the password gives the key that opens it. The key is never shown: it
// signs a question that only the one before the lock is asked.
std::string MakePasswordLock(std::string_view password);
bool IsPasswordOf(std::string_view lock, std::string_view password);
Identity MakePasswordKey(std::string_view lock, std::string_view password);
std::string AnswerLock(const Identity& passwordKey, std::string_view question);
bool OpensLock(std::string_view lock, std::string_view question, std::string_view answer);
