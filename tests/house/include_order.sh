#!/usr/bin/env bash
# The rooms from the ground up: a file includes its own room and those that come before it. What decides a war comes
# before what shows it. Only the sources of the screen's rooms may include one another as they like.
rooms="core platform graph seams state rules nav world net effects units players ai warplan script session
    ui render hud view menus online"
cd "${1:?the source folder}" || exit 1
find . -mindepth 2 \( -name '*.h' -o -name '*.cpp' \) -print0 | sort -z |
    xargs -0 awk -v rooms="$rooms" '
    function room(path, parts) { split(path, parts, "/"); return path ~ /\/view\// ? "view" : parts[1] }
    BEGIN { n = split(rooms, list, " "); for (i = 1; i <= n; i++) rank[list[i]] = i }
    /^#include "/ {
        own = room(substr(FILENAME, 3)); other = room(substr($2, 2))
        if (FILENAME ~ /\.cpp$/ && rank[own] >= rank["ui"]) next
        if (!(other in rank)) fault = "names no room"
        else if (rank[other] > rank[own]) fault = "comes after " own
        else next
        print FILENAME ":" FNR ": " $2 " " fault; bad++
    }
    END { exit bad > 0 }'
