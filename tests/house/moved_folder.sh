#!/usr/bin/env bash
# A game that was built can be built again once its folder is copied or moved.
root=$(realpath "${1:?the root folder}") place=$(mktemp -d)
trap 'rm -rf "$place"' EXIT
mkdir "$place/old" && cd "$place/old" || exit 1
printf 'cmake_minimum_required(VERSION 3.25)\nproject(game NONE)\nadd_custom_target(game)\n' >CMakeLists.txt
. "$root/tools/dev/prepare.sh"
build build "" game
cp -r "$place/old" "$place/a copy" && cd "$place/a copy" && build build "" game
mv "$place/a copy" "$place/new" && cd "$place/new" && build build "" game
