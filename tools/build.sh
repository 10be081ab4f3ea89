#!/bin/bash
# build.sh PRESET [options of cmake --build]: installs what is missing, and builds.
set -eu
cd "$(dirname "$0")/.."
preset=$1
shift

echo "== Packages"
tools/install.sh
echo "== Build ($preset)"
mkdir -p build
exec 9>"build/$preset.lock"
flock --nonblock 9 || { echo "Another build in this folder goes first."; flock 9; }
cmake --preset "$preset" >/dev/null
cmake --build --preset "$preset" "$@"
