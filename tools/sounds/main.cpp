#include <cstdio>
#include <cstring>

#include "synth.h"

// sounds ROOT DATA PART: makes the effects or the music of the data folder.
int main(int count, char** words) {
    if (count == 4 && !std::strcmp(words[3], "effects")) return MakeEffects(words[2]), 0;
    if (count == 4 && !std::strcmp(words[3], "music")) return MakeMusic(words[2]), 0;
    std::fprintf(stderr, "sounds ROOT DATA effects|music\n");
    return 2;
}
