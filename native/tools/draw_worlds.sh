#!/bin/sh
# Draws the pictures of the shipped roads anew (assets/worlds), with the program and the worlds that were built last.
set -e
cd "$(dirname "$0")/../.."
program=${1:-build/dev/bin/pelvantir}
drawn=$(mktemp -d)
for package in "$(dirname "$program")"/content/worlds/*/*/world.bin; do
  world=$(basename "$(dirname "$(dirname "$package")")")
  "$program" --offline --world "$world" --capture "$drawn/$world.jpg" --capture-screen card-shot --size 1600x900
  mkdir -p assets/worlds && cp "$drawn/$world.jpg" "assets/worlds/$world.jpg"
done
rm -r "$drawn"
