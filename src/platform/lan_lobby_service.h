#pragma once

#include <algorithm>
#include <chrono>
#include <deque>
#include <future>
#include <list>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <thread>
#include <utility>
#include <vector>

#include "core/memory/bit_stream.h"
#include "platform/lan_discovery.h"
#include "platform/lan_line.h"
#include "platform/lan_link.h"
#include "platform/lan_lobby.h"
#include "platform/wire_form.h"

// What stands behind a LanLobby. Its three sources are the room itself, how those who belong there find each other, and
// what is carried between them.
class LanLobby::Service {
  public:
    Service(const Identity& own, const LobbyListing* lobby, std::string_view password);
    ~Service();

    bool IsOwner() const { return !m_lost && Owner() == m_own.Id(); }
    bool IsLost() const { return m_lost; }
    bool Send(uint64_t member, std::string_view bytes);
    void SetData(const std::string& key, const std::string& value);
    void Remove(uint64_t member);
    std::optional<LobbyEvent> TakeEvent();
    LineState GetLineState(uint64_t member);
    std::string KeyOf(uint64_t member) const;
    std::vector<uint64_t> ListMembers(LanClock::duration time) const;

    std::mutex lock;
    const uint64_t lobbyId;
    int64_t timeOffset = 0;
    LanClock::duration longestSilence = std::chrono::seconds(15);

  private:
    static constexpr std::chrono::seconds GreetingTime{4};  // to be admitted
    static constexpr std::chrono::seconds RelinkTime{5};    // to come back after a broken link

    // The caller says hello and is welcomed or turned away. From then on the two talk over their line, until one of
    // them says farewell or the link ends.
    enum FrameKind : char { HelloFrame = 1, WelcomeFrame, FarewellFrame };
    enum MessageKind : char { StateMessage, PlainMessage };

    struct Hello {
        std::string passwordProof;  // good for this link alone
        uint16_t port = 0;          // at which the caller would be the owner
        bool returning = false;     // a member whose owner has gone
        uint64_t line = 0;          // to go on with; 0 for a new one

        void Exchange(BitExchange& form) {
            form(passwordProof);
            form(port);
            form.Bit(returning);
            form.As<int64_t>(line);
        }
    };

    struct Welcome {
        uint64_t line = 0;

        void Exchange(BitExchange& form) { form.As<int64_t>(line); }
    };

    struct Member {
        Member() = default;
        Member(std::string key, LanAddress address)
            : key(std::move(key)), address(address), id(IdOfPublicKey(this->key)) {}

        void Exchange(BitExchange& form) {
            form(key);
            form(address.host);
            form(address.port);
            id = IdOfPublicKey(key);
        }

        std::string key;
        LanAddress address;
        uint64_t id = 0;
        LanClock::time_point since = LanClock::now();  // as this program knows
    };

    struct FormerMember {
        enum Way : uint8_t { Left, Missing, MissingOwner };  // the missing may have gone on without the others

        void Exchange(BitExchange& form) {
            form(key);
            form.As<uint8_t>(way);
        }

        std::string key;
        Way way = Left;
    };

    // All that a member needs to become the owner.
    struct LobbyState {
        int64_t time = 0;
        LobbyData data;
        std::vector<Member> members;       // the owner, then the others from the oldest on
        std::vector<FormerMember> former;  // from the oldest on

        void Exchange(BitExchange& form) {
            form(time);
            ExchangeTexts(form, data);
            constexpr size_t LeastMemberBits = 64, LeastFormerBits = 24;
            form.List(
                members, [](BitExchange& form, Member& member) { member.Exchange(form); }, LeastMemberBits);
            form.List(
                former, [](BitExchange& form, FormerMember& one) { one.Exchange(form); }, LeastFormerBits);
        }

        auto FindFormer(const std::string& key) { return std::ranges::find(former, key, &FormerMember::key); }
    };

    struct Connection {
        enum Role { Stranger, ToMember, Calling, ToOwner };

        Connection(Socket socket, const SecureIdentity& own, Role role, LanAddress address)
            : link(std::move(socket), own, role == Calling ? SecureStream::Calls : SecureStream::IsCalled),
              role(role),
              address(address),
              lineAddress(role == Calling ? address : LanAddress()) {}

        bool IsAdmitted() const { return role == ToMember || role == ToOwner; }
        bool IsOpen() const { return !link.IsClosing() && !link.IsOver(); }

        LanLink link;
        Role role;
        LanAddress address;
        LanAddress lineAddress;  // from where his newest datagram came; a caller knows it
        uint64_t member = 0;
        LanClock::time_point greetingEnd = LanClock::now() + GreetingTime;
        std::optional<Hello> hello;  // while the answer is open
        bool greeted = false;        // a call that has said hello
    };

    // ---- lan_lobby.cpp: the room ----
    uint64_t Owner() const { return m_state.members.front().id; }
    const Member* FindMember(uint64_t id) const;
    std::vector<Connection*> LinksTo(uint64_t member);
    void Report(LobbyEvent::Kind kind, uint64_t member = 0, std::string bytes = {});
    void Lose();
    void OpenDoor();
    void AcceptStrangers();
    bool MayCall(LanAddress from);
    void MakeRoomForStranger();
    size_t CountMembersOf(uint32_t host) const;
    bool MayEnter(const Hello& hello, const Connection& connection) const;
    void AnswerHello(Connection& connection);
    void ForgetFormer(const std::string& key);
    void TurnAway(Connection& connection);
    void DropAbsentMembers();
    void SendState();
    void TakeState(Connection& connection, std::string_view bytes);

    // ---- lan_lobby_meeting.cpp: finding each other ----
    std::vector<std::string> Advertise(std::string_view wish);
    bool IsPlayer(const std::string& key) const;
    bool YieldsTo(const LobbyListing& other) const;
    void LookForTheMissing();
    void CallOwner();
    void CallOwnerAgain();
    void OnCallFailed(bool refused);
    void Doubt();
    void SayHello(Connection& connection);
    void TakeWelcome(Connection& connection, std::string_view bytes);
    bool HasWitness() const;
    void WatchOwner();
    void FollowNextOwner(FormerMember::Way way = FormerMember::MissingOwner);

    // ---- lan_lobby_traffic.cpp: what is carried ----
    void Run();
    void Wait(std::unique_lock<std::mutex>& held);
    void Step();
    void Serve(Connection& connection);
    void TakeFrame(Connection& connection, const LanFrame& frame);
    void EndFor(Connection& connection);
    void CheckLimits(Connection& connection);
    void Leave(Connection& connection);
    bool IsOverdue(const Connection& connection);
    void OnEnded(Connection& connection);
    void TakeMessages(Connection& connection);
    void TakeMessage(Connection& connection, LanFrame& message);
    void ReceiveDatagrams();
    bool Receive(Connection& connection, LanAddress from, std::string_view datagram);
    void SendDatagrams();

    const Identity m_own;
    const SecureIdentity m_secure;
    std::optional<Identity> m_passwordKey;
    LobbyState m_state;
    bool m_entered = false, m_lost = false, m_leaving = false, m_stateChanged = false;
    LanClock::time_point m_returnEnd, m_leavingEnd;

    // The link to the owner has ended, and it isn't known yet which of the two is gone.
    std::optional<LanClock::time_point> m_doubtEnd;
    LanClock::time_point m_lastCall;
    bool m_cutOff = false;  // perhaps: an owner was given up who never refused a call

    std::future<std::vector<LobbyListing>> m_search;  // for those who are missing
    LanClock::time_point m_nextSearch;

    Socket m_listener, m_datagrams;  // at the same port
    std::list<Connection> m_connections;
    std::deque<std::pair<LanClock::time_point, uint32_t>> m_calls;  // of the last second
    std::map<uint64_t, LanLine> m_lines;                            // also for members who are changing their owner
    std::deque<LobbyEvent> m_events;
    std::map<uint64_t, size_t> m_unreadBytes;

    Waker m_waker;
    std::thread m_thread;
    std::unique_ptr<LanBeacon> m_beacon;
};
