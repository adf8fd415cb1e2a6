#!/usr/bin/env bash
# play_a_minute.sh PICTURE PROGRAM ...: starts a new game from the menu, lets it run for a minute and takes a picture
# of the screen near the end.
picture=$1
shift
"$@" &
game=$!

# The places are those of a screen of 1920 x 1080 and a user folder without saved games.
shows_menu() {  # by the sand-coloured arc of its emblem
    [ "$(import -window root -format '%[fx:p{1539,91}.r > 0.7 && p{1539,91}.b < 0.55]' info:)" = 1 ]
}
for _ in $(seq 100); do
    if shows_menu || ! kill -0 $game 2>/dev/null; then break; fi
    sleep 0.3
done
window=$(timeout 10 xdotool search --sync --onlyvisible --name "Global War" | head -1)
xdotool windowfocus --sync "$window"
# What is clicked before the window is in front is void: first the way out lights up under the mouse.
feels_mouse() {
    xdotool mousemove 330 1042 sleep 0.1
    [ "$(import -window root -format '%[fx:p{360,1065}.r > 0.8]' info:)" = 1 ]
}
for _ in $(seq 50); do
    if feels_mouse || ! kill -0 $game 2>/dev/null; then break; fi
done
xdotool mousemove 1590 338 click 1 sleep 1 mousemove 1300 350 click 1 sleep 3 key Return sleep 10 key space

for _ in $(seq 45); do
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
