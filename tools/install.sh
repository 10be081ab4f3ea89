#!/bin/bash
# Installs the Debian packages of tools/packages.txt that this machine lacks.
set -eu
cd "$(dirname "$0")/.."

wanted=$(sed 's/#.*//' tools/packages.txt)
missing=$(for package in $wanted; do
  dpkg-query -W -f='${db:Status-Status}' "$package" 2>/dev/null | grep -qx installed || echo "$package"
done)
[ -z "$missing" ] && exit 0

as_root=""
if [ "$(id -u)" -ne 0 ]; then
  command -v sudo >/dev/null || { echo "These packages are missing, and installing them needs root:" $missing >&2; exit 1; }
  as_root="sudo"
fi
echo "Installing" $missing
$as_root apt-get update -qq
DEBIAN_FRONTEND=noninteractive $as_root apt-get install -y -qq --no-install-recommends $missing >/dev/null
