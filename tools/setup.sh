# Sourced by ./play, ./check and ./bench: installs what is missing.
root=$(cd "$(dirname "${BASH_SOURCE[0]}")/.." && pwd)
cd "$root"

say() { printf '\n== %s\n' "$*"; }
fail() { printf '\n%s\n' "$*" >&2; exit 1; }

missing=()
for package in $(grep -v '^#' tools/packages.txt); do
  dpkg-query -W -f '${Status}' "$package" 2>/dev/null | grep -q 'ok installed' || missing+=("$package")
done
if [ ${#missing[@]} -gt 0 ]; then
  say "Installing ${#missing[@]} packages: ${missing[*]}"
  become=
  if [ "$(id -u)" != 0 ]; then
    command -v sudo >/dev/null || fail "Please install them as root, with: apt-get install ${missing[*]}"
    become=sudo
  fi
  export DEBIAN_FRONTEND=noninteractive
  { $become apt-get update -qq && $become apt-get install -qq -y --no-install-recommends "${missing[@]}"; } >/tmp/install.log 2>&1 \
    || { tail -n 20 /tmp/install.log; fail "The packages could not be installed; /tmp/install.log tells why."; }
fi

build() {  # build PRESET TARGET...
  local preset=$1; shift
  cmake --preset "$preset" >"/tmp/configure.$$" 2>&1 || { cat "/tmp/configure.$$"; fail "The build could not be set up."; }
  rm -f "/tmp/configure.$$"
  ninja -C "build/$preset" "$@" || fail "The build failed."
}
