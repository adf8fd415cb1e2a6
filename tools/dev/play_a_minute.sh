#!/usr/bin/env bash
# play_a_minute.sh PICTURE PROGRAM ...: runs the program for a minute and takes a picture of the screen near the end.
picture=$1
shift
"$@" &
game=$!
for _ in $(seq 55); do
    kill -0 $game 2>/dev/null || break
    sleep 1
done
if kill -0 $game 2>/dev/null; then
    import -window root "$picture"
    sleep 5
    kill -TERM $game
    wait $game
    exit 0
fi
wait $game
status=$?
echo "The game ended by itself before the minute was over, with code $status."
exit $status
