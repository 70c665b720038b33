#!/usr/bin/env bash
# Packs a built program as a signed release, or installs it for this user.
#   release.sh feed    BIN KEY.pem FOLDER   adds the release to a feed: a folder on any web server
#   release.sh install BIN KEY.pem FOLDER   starts an installed copy there, which updates itself from such a feed
# BIN is the folder with pelvantir in it. The key: openssl genpkey -algorithm ed25519 -out KEY.pem
set -euo pipefail
[ $# = 4 ] || { sed -n 2,5p "$0" | cut -c3- >&2; exit 64; }
what=$1 bin=$2 key=$3 target=$4
version=$("$bin/pelvantir" --version)
parts=()
for part in pelvantir assets looks content shaders; do
  [ ! -e "$bin/$part" ] || parts+=("$part")
done
mkdir -p "$target"

case $what in
feed)
  file=pelvantir-$version.tar.gz
  tar --dereference -czf "$target/$file" -C "$bin" "${parts[@]}"
  printf '{"version": "%s", "file": "%s", "bytes": %s, "sha256": "%s"}\n' "$version" "$file" \
    "$(stat -c %s "$target/$file")" "$(sha256sum "$target/$file" | cut -d' ' -f1)" >"$target/releases.new"
  openssl pkeyutl -sign -rawin -inkey "$key" -in "$target/releases.new" -out "$target/releases.json.sig"
  mv "$target/releases.new" "$target/releases.json"
  ;;
install)
  mkdir -p "$target/versions/$version"
  tar --dereference -cf - -C "$bin" "${parts[@]}" | tar -xf - -C "$target/versions/$version"
  printf '{"key": "%s"}\n' "$(openssl pkey -in "$key" -pubout -outform DER | tail -c 32 | od -An -v -tx1 | tr -d ' \n')" \
    >"$target/install.json"
  ln -sfn "versions/$version" "$target/current"
  "$target/current/pelvantir" --duduzod-install
  ;;
*) exit 64 ;;
esac
