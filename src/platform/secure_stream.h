#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "platform/identity.h"

struct ssl_st;

// TLS 1.3 between two players. Each shows a certificate that he has signed himself, and proves that he holds its key:
// who speaks is known to both, for every byte.

// What a player needs for it; all his streams share one.
using SecureIdentity = std::shared_ptr<ssl_ctx_st>;
SecureIdentity MakeSecureIdentity(const Identity& own);

class SecureStream {
  public:
    enum Side { Calls, IsCalled };
    SecureStream(const SecureIdentity& own, Side side);

    // Adds what the other one has said to `plain`. False when he has ended the stream, or was never somebody who can.
    bool Receive(std::string_view encrypted, std::string& plain);
    void Send(std::string_view plain);
    std::string TakeOutput();  // for the network, after each of the others

    // Empty until he has proved it; only then anything can be sent.
    const std::string& OtherKey() const { return m_otherKey; }
    // The same at both ends of this stream, and unlike that of any other.
    const std::string& Name() const { return m_name; }

  private:
    bool ShakeHands();
    bool Recognise();

    std::unique_ptr<ssl_st, void (*)(ssl_st*)> m_tls;
    std::string m_otherKey, m_name;
};
