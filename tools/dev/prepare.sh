# What ./play and ./check share: the packages a fresh Debian 12 lacks, and the build. Sourced, not run.

say() { printf '%s\n' "$*"; }
give_up() {
    printf '\n%s\n' "$*" >&2
    exit 1
}

cores=$(nproc)
mkdir -p build || give_up "The folder build/ can't be made here: $PWD is not yours to write to."

# need_space MEGABYTES: a build that runs out of disk fails with words that help nobody.
need_space() {
    local free
    free=$(df -Pm . | awk 'NR == 2 { print $4 }')
    [ "$free" -ge "$1" ] || give_up "This needs $1 MB of free disk space in $PWD; there are $free MB."
}

# install GROUP ...: installs the packages of these groups that are missing.
install() {
    local groups wanted missing log=build/packages.log as_root=""
    groups=$(IFS='|' && echo "$*")
    wanted=$(sed -nE "s/^($groups): *//p" tools/dev/packages.txt | tr ' ' '\n' | sort -u)
    command -v dpkg-query >/dev/null ||
        give_up "This is not a Debian system, so you have to install these yourself:" $wanted
    missing=$(comm -23 <(echo "$wanted") \
        <(dpkg-query -W -f='${db:Status-Status} ${Package}\n' $wanted 2>/dev/null | sed -n 's/^installed //p' | sort -u))
    [ -n "$missing" ] || return 0
    if [ "$(id -u)" != 0 ]; then
        command -v sudo >/dev/null ||
            give_up "Some packages are missing, and only root can install them. As root, run:"$'\n'"  apt-get install" $missing
        as_root="sudo"
    fi
    need_space 3000
    say "Installing $(echo "$missing" | wc -l) packages. This happens once."
    { $as_root apt-get update && DEBIAN_FRONTEND=noninteractive $as_root apt-get install -y --no-install-recommends $missing; } \
        >"$log" 2>&1 </dev/null && return 0
    if grep -qE 'Could not resolve|Temporary failure|Could not connect|Network is unreachable|Failed to fetch' "$log"; then
        give_up "The packages can't be fetched: there is no way to Debian's servers from here. Details: $log"
    elif grep -qiE 'No space left|not enough free space' "$log"; then
        give_up "The disk is full: the packages don't fit. Details: $log"
    fi
    tail -n 5 "$log" >&2
    give_up "The packages can't be installed. Details: $log"
}

# build FOLDER "CMAKE OPTIONS" TARGET ...
build() {
    local folder=$1 options=$2 log=$1/build.log
    shift 2
    mkdir -p "$folder"
    # What was set up in another place, before the game was copied or moved, is of no use here.
    [ "$(sed -n 's/^CMAKE_HOME_DIRECTORY:INTERNAL=//p' "$folder/CMakeCache.txt" 2>/dev/null)" -ef . ] || options+=" --fresh"
    if ! cmake -G Ninja -B "$folder" $options >"$folder/configure.log" 2>&1; then
        grep -A 12 'CMake Error' "$folder/configure.log" | head -n 30 >&2
        give_up "The build can't be set up. Details: $folder/configure.log"
    fi
    ninja -C "$folder" "$@" 2>&1 | tee "$log" | progress
    if [ "${PIPESTATUS[0]}" != 0 ]; then
        grep -qi 'No space left' "$log" && give_up "The disk is full: the build doesn't fit."
        grep -E -A 8 'error:|FAILED|undefined reference|Error ' "$log" | head -n 60 >&2
        give_up "The build failed. Details: $log"
    fi
}

# Ninja's lines as one that a person can follow; without a terminal, a line for every tenth.
progress() {
    local line done total tenth=-1
    while IFS= read -r line; do
        [[ $line =~ ^\[([0-9]+)/([0-9]+)\]\ (.*) ]] || continue
        done=${BASH_REMATCH[1]} total=${BASH_REMATCH[2]}
        [ "$total" -gt 3 ] || continue
        if [ -t 1 ]; then
            printf '\r\033[KBuilding %d of %d  %.60s' "$done" "$total" "${BASH_REMATCH[3]##*/}"
        elif [ $((done * 10 / total)) != $tenth ]; then
            tenth=$((done * 10 / total))
            say "Building: $done of $total"
        fi
    done
    [ ! -t 1 ] || printf '\r\033[K'
}
