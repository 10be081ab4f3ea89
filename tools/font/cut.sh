#!/bin/bash
# Cuts the Simplified Chinese face, whole, out of the collection of Noto Sans CJK
# and lays its licence beside it:  cut.sh collection.ttc out.otf
set -eu
collection=$1 out=$2

face=$(fc-scan --format '%{index} %{fullname[0]}\n' "$collection" | sed -n 's/ Noto Sans CJK SC$//p' | head -1)
hb-subset --face-index="$face" --unicodes='*' --layout-features='*' --output-file="$out.new" "$collection"
cp /usr/share/doc/fonts-noto-cjk/copyright "$out.license"
mv "$out.new" "$out"
