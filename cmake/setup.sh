# Shared by ./run, ./test, ./measure, ./fuzz and the CI: what must be there before anything can be built.
# shellcheck shell=bash
set -euo pipefail
export LC_ALL=C.UTF-8
: "${HOME:=$(getent passwd "$(id -u)" | cut -d: -f6)}"
export HOME

# Says which step it is and, on a terminal, how far: Ninja's last "[12/345]".
show_progress() {
  local line
  printf '%s' "$1"
  while IFS= read -r line; do
    if [ -t 1 ] && [[ $line =~ ^\[[0-9]+/[0-9]+\] ]]; then printf '\r%s %s' "$1" "${BASH_REMATCH[0]}"; fi
  done
  echo
}

# A failing step says how to repeat it.
step() {
  local name=$1 log
  shift
  log=$(mktemp)
  if ! "$@" 2>&1 </dev/null | tee "$log" | show_progress "$name" >&2; then
    # Errors first: a build's last lines may be warnings of other files.
    grep -E -m 15 -A 3 '(error|Error)( [A-Z0-9]+)?:|CMake Error|cannot find|undefined reference' "$log" >&2 ||
      grep -vE '^\[[0-9]+/[0-9]+\]' "$log" | tail -n 60 >&2
    rm -f "$log"
    printf '\n%s failed. To repeat it: %s\n' "$name" "$*" >&2
    exit 1
  fi
  rm -f "$log"
}

# install_packages USE…: the Debian packages that packages.txt lists for these uses.
install_packages() {
  local wanted missing sudo=()
  wanted=$(awk -v uses=" $* " '!/^#/ && NF && index(uses, " " $2 " ") { print $1 }' packages.txt | sort -u)
  missing=$(comm -23 <(echo "$wanted") \
    <(dpkg-query -W -f='${db:Status-Status} ${Package}\n' 2>/dev/null | awk '$1 == "installed" { print $2 }' | sort -u) |
    tr '\n' ' ')
  [ -n "${missing// /}" ] || return 0
  [ "$(id -u)" = 0 ] || sudo=(sudo)
  echo "Installing: $missing"
  # shellcheck disable=SC2086
  if ! { "${sudo[@]}" apt-get update -qq &&
         "${sudo[@]}" env DEBIAN_FRONTEND=noninteractive apt-get install -y -qq --no-install-recommends $missing; } \
       </dev/null >/tmp/pelvantir-apt.$$ 2>&1; then
    tail -n 5 /tmp/pelvantir-apt.$$ >&2
    rm -f /tmp/pelvantir-apt.$$
    printf '\nThese packages are missing: %s\nTo install them: apt-get install %s\n' "$missing" "$missing" >&2
    exit 1
  fi
  rm -f /tmp/pelvantir-apt.$$
}

# build PRESET [TARGET…]: configures and builds. Ninja configures again when it has to, but knows no presets.
build() {
  local preset=$1 targets=()
  shift
  [ "build/$preset/build.ninja" -nt CMakePresets.json ] || step "Configuring" cmake --preset "$preset"
  [ $# = 0 ] || targets=(--target "$@")
  step "Building" cmake --build --preset "$preset" "${targets[@]}"
}
