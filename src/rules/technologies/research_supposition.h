#pragma once

#include <vector>

#include "state/technology.h"

// What the calling thread supposes about research, so that it can ask "what if" without changing anything for others.
struct ResearchSupposition {
    const Technology* missing = nullptr;  // nobody has it
    std::vector<bool> researched;         // by UID: everybody has it

    bool HasSupposed(const Technology& technology) const {
        return technology.uid < researched.size() && researched[technology.uid];
    }
    void SupposeResearched(const Technology& technology) {
        if (researched.size() <= technology.uid) researched.resize(technology.uid + 1);
        researched[technology.uid] = true;
    }
};

// Holds until the end of the scope.
class SupposeResearch {
  public:
    explicit SupposeResearch(const ResearchSupposition& supposition);
    ~SupposeResearch();
    SupposeResearch(const SupposeResearch&) = delete;
    SupposeResearch& operator=(const SupposeResearch&) = delete;

  private:
    const ResearchSupposition* m_outer;
};
