#include "platform/lan_discovery.h"

#include <algorithm>
#include <map>
#include <netinet/in.h>
#include <poll.h>
#include <set>

namespace {

using namespace std::chrono_literals;

constexpr LanClock::duration Rounds[] = {100ms, 100ms, 400ms};  // a datagram may get lost, or take its time
constexpr size_t MostAnswers = 2048, MostAnswersOfAMachine = 256;

std::string Question(LanService service) { return std::string("GWLAN2?") + static_cast<char>(service); }
std::string AnswerHead(LanService service) { return std::string("GWLAN2!") + static_cast<char>(service); }

// What each machine may be told in a second. Answers are longer than questions, and anybody can ask in another's name.
// Those whose addresses end alike share it, so there is always one for who is new. While very many ask, it is enough
// for a lobby alone.
class Budget {
  public:
    bool HasLeft(uint32_t host) {
        if (LanClock::now() > m_end) {
            std::ranges::fill(m_told, 0);
            m_toldToAll = 0;
            m_end = LanClock::now() + 1s;
        }
        return m_told[PlaceOf(host)] < (m_toldToAll < PlentyForAll ? MostBytes : FewBytes);
    }
    void Spend(uint32_t host, size_t bytes) {
        m_told[PlaceOf(host)] += bytes;
        m_toldToAll += bytes;
    }

  private:
    static constexpr size_t MostBytes = size_t{256} << 10, FewBytes = size_t{4} << 10, PlentyForAll = size_t{4} << 20;
    static uint16_t PlaceOf(uint32_t host) { return static_cast<uint16_t>(host); }

    std::vector<size_t> m_told = std::vector<size_t>(size_t{1} << 16);
    size_t m_toldToAll = 0;
    LanClock::time_point m_end;
};

Socket OpenInRange() {
    Socket socket;
    for (uint16_t port = FirstLanPort; port < FirstLanPort + LanPortCount && !socket; port++)
        socket = Socket::OpenDatagrams(port);
    return socket;
}

void AnswerQuestions(const Socket& socket, const Waker& stop, LanService service, const LanBeacon::Answers& answers) {
    for (Budget budget;;) {
        pollfd waits[] = {{socket.Descriptor(), POLLIN, 0}, {stop.Descriptor(), POLLIN, 0}};
        poll(waits, 2, -1);
        if (waits[1].revents) return;
        LanAddress from;
        const std::string question = socket.ReceiveDatagram(from).value_or(""), head = Question(service);
        // Answers are longer than the question: nobody further away may have them sent to somebody else.
        if (!question.starts_with(head) || !budget.HasLeft(from.host) || !from.IsLocalNetwork()) continue;
        for (const std::string& answer : answers(std::string_view(question).substr(head.size()))) {
            if (!budget.HasLeft(from.host)) break;
            socket.SendDatagram(from, AnswerHead(service) + answer);
            budget.Spend(from.host, answer.size());
        }
    }
}

}  // namespace

LanBeacon::LanBeacon(LanService service, Answers answers) : m_socket(OpenInRange()) {
    if (m_socket) m_thread = std::thread(AnswerQuestions, std::cref(m_socket), std::cref(m_stop), service, answers);
}

LanBeacon::~LanBeacon() {
    m_stop.Wake();
    if (m_thread.joinable()) m_thread.join();
}

std::vector<LanAnswer> AskLan(LanService service, std::string_view wish) {
    std::vector<LanAnswer> answers;
    Socket socket = OpenInRange();  // a firewall takes the answers for unasked
    if (!socket) socket = Socket::OpenDatagrams(0);
    const std::string head = AnswerHead(service);
    std::set<std::string> seen;
    std::map<uint32_t, size_t> counts;  // of each machine
    for (const LanClock::duration time : Rounds) {
        if (!socket) break;
        for (uint32_t own : ListOwnHosts())  // out of each network; the neighbours' masks may be others
            for (uint16_t port = FirstLanPort; port < FirstLanPort + LanPortCount; port++)
                socket.SendDatagram({INADDR_BROADCAST, port}, Question(service).append(wish), own);
        for (auto end = LanClock::now() + time; LanClock::now() < end && answers.size() < MostAnswers;) {
            pollfd wait{socket.Descriptor(), POLLIN, 0};
            poll(&wait, 1, 25);
            LanAddress from;
            std::optional<std::string> answer = socket.ReceiveDatagram(from);
            if (!answer || !answer->starts_with(head) || counts[from.host] == MostAnswersOfAMachine) continue;
            if (!seen.insert(*answer).second) continue;
            answers.push_back({from, answer->substr(head.size())});
            counts[from.host]++;
        }
    }
    return answers;
}
