#!/usr/bin/env bash
# play_a_minute.sh PICTURE PROGRAM ...: starts a new game from the menu, lets it run for a minute and takes a picture
# of the screen near the end.
picture=$1
shift
"$@" &
game=$!

# The places are those of a screen of 1920 x 1080 and a user folder without saved games.
log=$XDG_DATA_HOME/VARN-Dovremarch/Fatal.txt
until grep -qs "Installed extra" "$log" || ! kill -0 $game 2>/dev/null; do sleep 0.3; done
window=$(timeout 10 xdotool search --sync --onlyvisible --name "Global War" | head -1)
xdotool windowfocus "$window" \
    mousemove --window "$window" 1590 330 click 1 sleep 1 \
    mousemove --window "$window" 1300 350 click 1 sleep 3 \
    key Return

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
