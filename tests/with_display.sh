#!/usr/bin/env bash
# Runs a program in a virtual display of its own. The server picks a free number, so many can run side by side.
# -noreset: otherwise the server starts afresh when its last client leaves, and refuses one that comes just then.
set -uo pipefail
# Tests keep their files in memory where there is room: the game waits for the disk with each file that it writes.
[ "$(df -Pm /dev/shm 2>/dev/null | awk 'NR == 2 { print $4 }')" -gt 4000 ] 2>/dev/null && export TMPDIR=/dev/shm
folder=$(mktemp -d)
Xvfb -displayfd 3 -noreset -screen 0 1920x1080x24 -nolisten tcp 3>"$folder/number" 2>"$folder/log" &
server=$!
trap 'kill $server 2>/dev/null; wait $server 2>/dev/null; rm -rf "$folder"' EXIT
for _ in $(seq 200); do
    [ -s "$folder/number" ] && break
    kill -0 $server 2>/dev/null || break
    sleep 0.05
done
if [ ! -s "$folder/number" ]; then
    echo "The virtual display did not start:" >&2
    cat "$folder/log" >&2
    exit 1
fi
# Games under test stay off the network, and each display has a loopback address of its own to find lobbies at.
number=$(cat "$folder/number")
export GLOBALWAR_LOOPBACK=${GLOBALWAR_LOOPBACK:-127.77.$((number / 250)).$((number % 250 + 1))}
# xdotool types other alphabets only where the locale knows them.
LC_ALL=C.UTF-8 XDG_DATA_HOME=$folder DISPLAY=:$number LIBGL_ALWAYS_SOFTWARE=1 "$@"
