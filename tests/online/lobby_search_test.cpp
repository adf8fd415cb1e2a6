#include "online/lobby_search.h"

#include <netinet/in.h>
#include <sys/socket.h>

#include <gtest/gtest.h>

#include "own_loopback.h"
#include "platform/lan_search.h"

namespace {

size_t CountFound() {
    LobbySearch search;
    EXPECT_TRUE(Eventually([&] { return search.Poll(), !search.IsRunning(); }));
    return search.Found().size();
}

TEST(LobbySearch, LobbiesAnswerWhenTheyPassTheFilters) {
    UseOwnLoopback();
    LanLobby fresh(Identity::Generate()), open(Identity::Generate());
    fresh.SetData("STATUS", "1");
    open.SetData("STATUS", "2");
    open.SetData("Q_STAGE", "4");
    EXPECT_TRUE(Eventually([] { return CountFound() == 1; }));
    EXPECT_TRUE(Eventually([] { return SearchLanLobbies({{"Q_STAGE", 4, 4}}).size() == 1; }));
    EXPECT_TRUE(SearchLanLobbies({{"Q_STAGE", 3, 3}}).empty());
}

// Machines of a network that isn't there, each with so many lobbies.
class Neighbours {
  public:
    struct Machine {
        int lobbies;
        Socket socket;
        std::vector<std::string> answers{};
    };
    explicit Neighbours(std::initializer_list<int> lobbyCounts) {
        for (int count : lobbyCounts) {
            const std::string address = "127.99.0." + std::to_string(m_machines.size() + 1);
            ConfineLanToLoopback(address.c_str());
            Machine& machine = m_machines.emplace_back(count, Socket::OpenDatagrams(0));
            const Identity owner = Identity::Generate();
            for (int i = 0; i < count; i++)
                machine.answers.push_back(AdvertiseLobby("", {m_lobbies++, owner.PublicKey(), 0, {}, {}}, owner).at(0));
        }
        UseOwnLoopback();
        m_ear = Socket::OpenDatagrams(28841);
        m_thread = std::jthread([this](std::stop_token stop) {
            while (!stop.stop_requested()) Answer();
        });
    }

  private:
    // The first search is answered with everything, each further one with a tenth of what everybody has.
    void Answer() {
        LanAddress from;
        const std::optional<std::string> question = m_ear.ReceiveDatagram(from);
        if (!question) return std::this_thread::sleep_for(std::chrono::milliseconds(1));
        if (m_questions.empty() || m_questions.back() != *question) m_questions.push_back(*question);
        const size_t stage = m_questions.size() - 1;
        for (const Machine& machine : m_machines)
            for (size_t i = 0; i < machine.answers.size(); i++)
                if (stage == 0 || i % 10 == stage - 1) Send(machine.socket, from, "GWLAN2!L" + machine.answers[i]);
    }
    static void Send(const Socket& socket, LanAddress to, const std::string& bytes) {
        const sockaddr_in there{AF_INET, htons(to.port), {htonl(to.host)}, {}};
        sendto(socket.Descriptor(), bytes.data(), bytes.size(), 0, reinterpret_cast<const sockaddr*>(&there),
               sizeof there);
    }

    uint64_t m_lobbies = 1;
    std::vector<Machine> m_machines;
    std::vector<std::string> m_questions;
    Socket m_ear;
    std::jthread m_thread;
};

TEST(LobbySearch, MoreLobbiesThanOneSearchBringsAreFoundInStages) {
    const Neighbours neighbours{4, 4, 4, 4, 4, 4, 4, 4, 4, 4, 4, 4, 4, 4, 4};
    EXPECT_EQ(CountFound(), 60);
}

TEST(LobbySearch, AMachineWithManyLobbiesHidesNoOthers) {
    const Neighbours neighbours{200, 1};
    EXPECT_EQ(CountFound(), 5);
}

}  // namespace
