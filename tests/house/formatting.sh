#!/usr/bin/env bash
# Every source file is as clang-format leaves it.
cd "${1:?the root folder}" || exit 1
find src tests tools bench \( -name '*.h' -o -name '*.cpp' \) -print0 2>/dev/null |
    xargs -0 -P "$(nproc)" -n 16 clang-format --dry-run -Werror 2>&1 | grep 'error:' | cut -d: -f1 | sort -u |
    sed 's/$/ is not formatted: clang-format -i/' | (! grep .)
