#pragma once

#include <csignal>
#include <cstdio>
#include <ctime>
#include <map>
#include <sys/wait.h>
#include <unistd.h>
#include <utility>

#include "turn_layer.h"
#include "world_digest.h"

// Copies of this process that wait until the game has failed, to play it again from there. Worlds may have parted a
// while before it shows, so the last but one counts.
class WaitingCopies {
  public:
    // Returns in the copy once it is needed, with the process that says so.
    pid_t Leave(pid_t watched, TurnLayer* layer) {
        End(SIGKILL);
        m_older = m_newer;
        sigset_t signals;
        sigemptyset(&signals);
        sigaddset(&signals, SIGUSR1);
        sigprocmask(SIG_BLOCK, &signals, nullptr);
        m_newer = fork();
        if (m_newer != 0) return 0;
        m_older = 0;
        if (layer) layer->links.front().line = Line();  // or the others wouldn't see its end
        const timespec patience{.tv_sec = 5, .tv_nsec = 0};
        siginfo_t signal;
        while (sigtimedwait(&signals, &signal, &patience) != SIGUSR1)
            if (kill(watched, 0) != 0) _exit(1);
        return signal.si_pid;
    }
    void PlayAgain() {
        if (!m_older) std::swap(m_older, m_newer);
        End(SIGUSR1);
    }
    pid_t Newest() const { return m_newer; }

  private:
    void End(int signal) {
        if (m_older == 0) return;
        kill(m_older, signal);
        waitpid(std::exchange(m_older, 0), nullptr, 0);
    }
    pid_t m_older = 0, m_newer = 0;
};

// Tells since when each fact differs between two worlds, of those that still do.
class DifferenceTrace {
  public:
    void Compare(const WorldDigest& one, const WorldDigest& other) {
        auto now = one.ListDifferences(other);
        std::erase_if(m_since, [&](const auto& entry) { return !now.contains(entry.first); });
        for (auto& [subject, text] : now) m_since.try_emplace(subject, one.Tick(), std::move(text));
    }
    void Print(const char* worlds) const {
        std::multimap<int64_t, const std::string*> byTick;
        for (const auto& [subject, entry] : m_since)
            if (subject.second != WorldDigest::Knowledge) byTick.emplace(entry.first, &entry.second);
        int left = 40;
        for (const auto& [tick, text] : byTick)
            if (left-- > 0)
                std::printf("%s, since tick %lld: %s\n", worlds, static_cast<long long>(tick), text->c_str());
    }

  private:
    std::map<WorldDigest::Subject, std::pair<int64_t, std::string>> m_since;
};
