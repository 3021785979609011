#!/bin/bash
# render_speed.sh [BUILD]
#
# Compares whole runs of `dwfhost render` with `mutool draw` on the same drawings at 640 x 480, then shows how time and
# memory grow from one million points to ten. BUILD (default: build/) holds dwfhost and bench/make_drawing.
# Times are processor seconds, the best of three runs. Takes about two minutes and 300 MB in the temporary folder.
set -euo pipefail
shopt -s inherit_errexit
export LC_ALL=C

build=${1:-$(dirname "$0")/../build}
dwfhost=$build/dwfhost
work=$(mktemp -d)
trap 'rm -rf "$work"' EXIT

# Prints the seconds and the peak memory in bytes that a command takes.
measure() {
    python3 - "$@" <<'END'
import os, subprocess, sys

def run():
    _, status, usage = os.wait4(subprocess.Popen(sys.argv[1:], stdout=subprocess.DEVNULL).pid, 0)
    if status != 0:
        sys.exit("failed: " + " ".join(sys.argv[1:]))
    return usage.ru_utime + usage.ru_stime, usage.ru_maxrss * 1024

print(*min(run() for _ in range(int(os.environ.get("RUNS", 3)))))
END
}

# report WHAT MEASURED BASELINE TARGET
report() {
    awk 'BEGIN { printf "%-60s %9.4f / %9.4f = %5.2f  (target %.2f)\n",
                        ARGV[1], ARGV[2], ARGV[3], ARGV[2] / ARGV[3], ARGV[4] }' "$@"
}

# compare WHAT TARGET KIND COUNT REACH
compare() {
    local theirs ours form
    "$build/bench/make_drawing" "$3" "$4" "$work/drawing" "$5"
    theirs=$(measure sh -c 'exec mutool draw -q -w 640 -h 480 -o "$0/theirs.png" "$0/drawing.pdf" 2>/dev/null' "$work")
    for form in ascii binary; do
        ours=$(measure "$dwfhost" render "$work/drawing.$form.w2d" "$work/ours.png" --size 640x480)
        report "$1, $form" "${ours% *}" "${theirs% *}" "$2"
    done
}

# grow WHAT COMMAND [ARGUMENT...]; leaves the peak memory of both runs in `small` and `large`.
grow() {
    small=$(measure "$dwfhost" "$2" "$work/small.binary.w2d" "${@:3}")
    large=$(measure "$dwfhost" "$2" "$work/large.binary.w2d" "${@:3}")
    report "$1" "${large% *}" "${small% *}" 10
    small=${small#* } large=${large#* }
}

echo "dwfhost render / mutool draw"
compare "200,000 polylines of 5 points" 0.07 lines 200000 10
compare "the same with pieces up to 60 pixels long" 0.25 lines 200000 60
compare "200,000 filled triangles" 0.3 triangles 200000 10
compare "20,000 texts" 0.4 texts 20000 0
compare "50,000 polylines 4 pixels wide" 0.2 wide 50000 20

echo "Chinese / Latin"
for kind in chinese texts; do "$build/bench/make_drawing" $kind 20000 "$work/$kind"; done
chinese=$(measure "$dwfhost" render "$work/chinese.binary.w2d" "$work/ours.png" --size 640x480)
latin=$(measure "$dwfhost" render "$work/texts.binary.w2d" "$work/ours.png" --size 640x480)
report "20,000 labels" "${chinese% *}" "${latin% *}" 2

# The filter ends a Path after some thousand points, for the viewers' sake. Other programs need not.
join_paths() {
    python3 - "$1" <<'END'
import re, sys, zipfile

with zipfile.ZipFile(sys.argv[1]) as package:
    parts = [(entry, package.read(entry)) for entry in package.infolist()]
with zipfile.ZipFile(sys.argv[1], "w") as package:
    for entry, data in parts:
        package.writestr(entry, re.sub(rb'"/><Path [^>]*Data="', b"", data))
with open(sys.argv[1], "r+b") as file:
    file.seek(6)
    file.write(b"\2")  # the flag by which the filter knows DWFx: packed at the highest level
END
}

# compare_dwfx WHAT TARGET KIND [EDIT]
compare_dwfx() {
    local theirs ours
    "$build/bench/make_drawing" "$3" 200000 "$work/drawing"
    "$dwfhost" convert "$work/drawing.binary.w2d" "$work/drawing.dwfx"
    "${4:-true}" "$work/drawing.dwfx"
    cp "$work/drawing.dwfx" "$work/drawing.xps"
    # Once is enough: for one huge Path the viewer needs a minute.
    theirs=$(RUNS=1 measure sh -c 'exec mutool draw -q -w 640 -h 480 -o "$0.png" "$0.xps" 2>/dev/null' "$work/drawing")
    ours=$(measure "$dwfhost" render "$work/drawing.dwfx" "$work/ours.png" --size 640x480)
    report "$1" "${ours% *}" "${theirs% *}" "$2"
}

compare_dwfx "DWFx, 200,000 polylines in one Path" 0.25 plain join_paths
compare_dwfx "DWFx, the same as the filter saves them" 0.75 plain
compare_dwfx "DWFx, 200,000 polylines with a Path each" 0.75 motley

# compare_page WHAT TARGET KIND COUNT
compare_page() {
    local theirs ours
    "$(dirname "$0")/make_page.py" "$3" "$4" "$work/page.dwfx"
    cp "$work/page.dwfx" "$work/page.xps"
    theirs=$(measure sh -c 'exec mutool draw -q -w 1100 -h 850 -o "$0.png" "$0.xps" 2>/dev/null' "$work/page")
    ours=$(measure "$dwfhost" render "$work/page.dwfx" "$work/ours.png" --size 1100x850)
    report "$1" "${ours% *}" "${theirs% *}" "$2"
}

echo "DWFx pages of other programs, at 1100 x 850"
compare_page "300,000 short lines" 0.4 lines 300000
compare_page "300,000 small filled squares" 0.9 squares 300000
compare_page "200,000 parcels and their outlines" 0.4 parcels 200000
compare_page "400 photos, 20 of them different" 1.1 photos 400

"$build/bench/make_drawing" lines 50000 "$work/small"
"$build/bench/make_drawing" lines 200000 "$work/large"
small=$(measure "$dwfhost" convert "$work/small.binary.w2d" "$work/saved.dwfx")
large=$(measure "$dwfhost" convert "$work/large.binary.w2d" "$work/saved.dwfx")
report "saving 200,000 polylines as DWFx / 50,000" "${large% *}" "${small% *}" 4

echo "10 million points / 1 million"
"$build/bench/make_drawing" lines 200000 "$work/small"
"$build/bench/make_drawing" lines 2000000 "$work/large"
grow "load and paint" render "$work/ours.png" --size 640x480
grow "load and save" convert "$work/saved.dwf"
grow "load" info

echo "Peak memory in MB / the points in records of 32 bytes"
report "1 million points, the whole process" $((small / 1000000)) 32 2
report "10 million points, the whole process" $((large / 1000000)) 320 2
