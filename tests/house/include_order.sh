#!/usr/bin/env bash
# Headers look up the table of rooms, sources look anywhere: a header may include headers of its own room and of
# rooms that stand before it here.
rooms="platform core graph ui rules world nav players units net session render hud effects script ai menus warplan online"
cd "${1:?the source folder}" || exit 1
find . -name '*.h' -print0 | sort -z | xargs -0 awk -v rooms="$rooms" '
    BEGIN { n = split(rooms, list, " "); for (i = 1; i <= n; i++) rank[list[i]] = i }
    /^#include "/ {
        split(FILENAME, own, "/"); split($2, other, /["\/]/)
        if (!(other[2] in rank)) { print FILENAME ":" FNR ": " $2 " names no room"; bad++ }
        else if (rank[other[2]] > rank[own[2]]) { print FILENAME ":" FNR ": " own[2] " stands above " other[2]; bad++ }
    }
    END { exit bad > 0 }'
