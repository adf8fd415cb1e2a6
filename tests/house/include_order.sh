#!/usr/bin/env bash
# Headers look up the table of rooms: a header may include headers of its own room and of rooms that stand before it.
# What decides a war doesn't know what shows it: none of its files includes anything of the screen's wing, and "core"
# and "platform" include nothing but themselves.
rooms="platform core graph ui rules world nav players units net session render hud effects script ai menus warplan online"
screen="ui render hud menus online"
cd "${1:?the source folder}" || exit 1
find . -mindepth 2 \( -name '*.h' -o -name '*.cpp' \) -print0 | sort -z |
    xargs -0 awk -v rooms="$rooms" -v screen="$screen" '
    function shows(path, room) { return (room in screens) || path ~ /\/view\// }
    function complain(text) { print FILENAME ":" FNR ": " text; bad++ }
    BEGIN {
        n = split(rooms, list, " "); for (i = 1; i <= n; i++) rank[list[i]] = i
        n = split(screen, list, " "); for (i = 1; i <= n; i++) screens[list[i]] = 1
    }
    /^#include "/ {
        split(FILENAME, own, "/"); split($2, other, /["\/]/)
        isHeader = FILENAME ~ /\.h$/
        if (!(other[2] in rank)) {
            if (isHeader || !shows(FILENAME, own[2])) complain($2 " names no room")
        } else if (isHeader && rank[other[2]] > rank[own[2]]) complain(own[2] " stands above " other[2])
        else if (!shows(FILENAME, own[2]) && shows($2, other[2])) complain("decides, and " $2 " shows")
        else if (rank[own[2]] <= 2 && rank[other[2]] > 2) complain(own[2] " stands under everything, also " other[2])
    }
    END { exit bad > 0 }'
