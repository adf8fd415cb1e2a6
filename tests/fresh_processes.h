#pragma once

#include <csignal>
#include <functional>
#include <string>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include "turn_layer.h"

// Processes in which no game has been loaded yet. Their origin is left before the first one, and waits for orders.
class FreshProcesses {
  public:
    explicit FreshProcesses(const std::function<void(const std::string& order)>& carryOut)
        : m_name("fresh_" + std::to_string(getpid())) {
        const Line place = Line::MakePlace(m_name);
        m_origin = fork();
        if (m_origin != 0) return;
        DieWithParent();
        signal(SIGCHLD, SIG_IGN);
        for (std::string order;;) {
            if (!place.AwaitOther().Receive(order)) continue;
            if (fork() != 0) continue;
            DieWithParent();
            signal(SIGCHLD, SIG_DFL);
            carryOut(order);
            _exit(0);
        }
    }
    ~FreshProcesses() {
        kill(m_origin, SIGKILL);
        waitpid(m_origin, nullptr, 0);
    }

    void Start(const std::string& order) const { Line::ComeTo(m_name).Send(order); }

    static void DieWithParent() { prctl(PR_SET_PDEATHSIG, SIGKILL); }

  private:
    const std::string m_name;
    pid_t m_origin;
};
