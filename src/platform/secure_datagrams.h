#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

struct evp_cipher_ctx_st;

// Datagrams between two players who share a secret. Nobody else can read or make one.
class SecureDatagrams {
  public:
    enum Side : char { Calls, IsCalled };
    SecureDatagrams(std::string_view secret, Side side);

    std::string Close(std::string_view plain);
    struct Opened {
        uint64_t number;  // each has its own, and a later one a higher
        std::string plain;
    };
    std::optional<Opened> Open(std::string_view datagram) const;

    static constexpr size_t NumberBytes = 8, SealBytes = 16;

  private:
    using Cipher = std::unique_ptr<evp_cipher_ctx_st, void (*)(evp_cipher_ctx_st*)>;
    static Cipher MakeCipher(const std::string& key, bool closes);

    Side m_side;
    uint64_t m_closed = 0;
    Cipher m_out, m_in;
};
