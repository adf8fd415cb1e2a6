#pragma once

#include <algorithm>
#include <cstdio>
#include <functional>
#include <map>
#include <string>
#include <vector>

#include "free_match.h"

// What the tireless player found wrong. Each kind is counted, and its first case told so that one can meet it again.
class Complaints {
  public:
    unsigned seed = 1;
    int click = 0;
    bool tellsAll = false;

    void Add(const std::string& kind, const std::string& what) {
        auto& [count, first] = m_kinds[kind];
        if (count++ == 0)
            first = kind + ": " + what + "  (seed " + std::to_string(seed) + ", click " + std::to_string(click) +
                    ", tick " + std::to_string(FreeMatch::Tick()) + ")";
        if (tellsAll) std::printf("  ! %s: %s\n", kind.c_str(), what.c_str());
    }

    // Gives the number of kinds.
    size_t Print() const {
        std::vector<const Complaint*> complaints;
        for (const auto& [kind, complaint] : m_kinds) complaints.push_back(&complaint);
        std::ranges::stable_sort(complaints, std::greater(), &Complaint::count);
        for (const Complaint* complaint : complaints)
            std::printf("%4d  %s\n", complaint->count, complaint->first.c_str());
        return complaints.size();
    }

  private:
    struct Complaint {
        int count = 0;
        std::string first;
    };
    std::map<std::string, Complaint> m_kinds;
};
inline Complaints TheComplaints;

inline void Complain(const std::string& kind, const std::string& what) { TheComplaints.Add(kind, what); }
