#pragma once

#include <algorithm>
#include <vector>

#include "state/technology.h"

// What the calling thread supposes about research, so that it can ask "what if" without changing anything for others.
struct ResearchSupposition {
    std::vector<const Technology*> missing{};  // nobody has them
    std::vector<bool> researched{};            // by UID: everybody has them

    bool IsMissing(const Technology& technology) const {
        return std::ranges::find(missing, &technology) != missing.end();
    }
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
