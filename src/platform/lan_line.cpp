#include "platform/lan_line.h"

void LanLine::Add(char kind, std::string_view body) {
    m_waiting.push_back({kind, std::string(body), LanClock::now()});
    m_waitingBytes += body.size();
}

void LanLine::Send(LanLink& link) {
    for (; HasUnsent() && link.HasRoom(); m_sent++) link.Send(m_waiting[m_sent].kind, m_waiting[m_sent].body);
}

void LanLine::GoOn(uint64_t arrived) {
    NoteArrived(arrived);
    m_sent = 0;
}

void LanLine::NoteArrived(uint64_t arrived) {
    for (; m_arrived < arrived && m_sent > 0; m_arrived++) {
        m_waitingBytes -= m_waiting.front().body.size();
        m_waiting.pop_front();
        m_sent--;
    }
}

LanClock::duration LanLine::Delay() const {
    return m_waiting.empty() ? LanClock::duration() : LanClock::now() - m_waiting.front().since;
}
