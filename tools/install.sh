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
# Debian may be busy with its own updates, as it is after it has started, or another checkout with the same.
tries=120
until answer=$($as_root apt-get update -qq 2>&1); do
  tries=$((tries - 1))
  if [ $tries -eq 0 ] || ! grep -q "/lock" <<<"$answer"; then
    echo "$answer" >&2
    exit 1
  fi
  sleep 5
done
$as_root env DEBIAN_FRONTEND=noninteractive apt-get install -y -qq --no-install-recommends \
  -o DPkg::Lock::Timeout=600 $missing >/dev/null
