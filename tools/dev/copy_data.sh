#!/usr/bin/env bash
# Copies the written data to where the game reads it, and removes what an earlier copy brought and is gone since.
# copy_data.sh FROM TO LIST: LIST keeps the names that were copied.
set -euo pipefail
from=$1 to=$2 list=$3
names=$(cd "$from" && find . -type f | LC_ALL=C sort)
if [ -f "$list" ]; then
    LC_ALL=C comm -13 <(printf '%s\n' "$names") "$list" | while IFS= read -r gone; do rm -f "$to/$gone"; done
fi
cp -ru --no-preserve=mode "$from/." "$to/"
printf '%s\n' "$names" >"$list"
