# Sourced by ./play, ./gallery, ./check and ./bench: installs what is missing.
# For --help, prints the comment at the top of the command that sources this file.
case " $* " in
  *' --help '* | *' -h '*) sed -n '2,/^[^#]/s/^# \{0,1\}//p' "$0"; exit ;;
esac

unset CDPATH  # with it, `cd` may choose other folders, and prints them
root=$(realpath "$(dirname "${BASH_SOURCE[0]}")/..")  # through a link, other paths would cause a full rebuild
cd "$root"

say() { printf '\n== %s\n' "$*"; }
fail() { printf '\n%s\n' "$*" >&2; exit 1; }

# The build tools misread these characters in a path.
for sign in "'" '"' '&' '#' ';' '|' '<' '>' '[' ']' '\'; do
  [[ $root != *"$sign"* ]] || fail "The game cannot be built in a folder with the sign $sign in its name. Please rename $root"
done

mapfile -t needed < <(grep -v '^#' tools/packages.txt)
installed=$(dpkg-query -W -f '${Status} ${Package}\n' "${needed[@]}" 2>/dev/null | sed -n 's/.* ok installed //p' || true)
mapfile -t missing < <(printf '%s\n' "${needed[@]}" | grep -vxF "${installed:-none}" || true)
if [ ${#missing[@]} -gt 0 ]; then
  say "Installing packages, which may take minutes: ${missing[*]}"
  become=
  if [ "$(id -u)" != 0 ]; then
    become="sudo DEBIAN_FRONTEND=noninteractive"  # sudo drops exported values
    command -v sudo >/dev/null && $become apt-get --version >/dev/null \
      || fail "Please have somebody install them as root, with:
apt-get update && apt-get install --no-install-recommends ${missing[*]}"
  fi
  export DEBIAN_FRONTEND=noninteractive
  log=$(mktemp) waits=
  install() {
    local -x LC_ALL=C  # keeps messages in English, for the search below
    $become apt-get update -qq && $become apt-get install -qq -y --no-install-recommends "${missing[@]}"
  }
  until install >"$log" 2>&1; do
    grep -q 'Could not get lock' "$log" && [ $SECONDS -lt 600 ] \
      || { tail -n 20 "$log"; fail "The packages could not be installed; $log tells why."; }
    [ -n "$waits" ] || say "Another program installs packages, as the system does after a start; this one waits for it"
    waits=1
    sleep 3
  done
  rm -f "$log"
fi

# make_file FILE: creates FILE and its folder, or tells how to get the right to.
make_file() {
  { mkdir -p "$(dirname "$1")" && touch "$1"; } 2>/dev/null || fail "You may not write to $PWD/$1.
Start a copy of this folder that is yours, or have it given to you, as root: chown -R $(id -un) '$PWD'"
}

# has_room FILE BYTES: true if FILE can grow by BYTES. Keeps its size.
has_room() {
  local size grows=
  size=$(stat -Lc %s "$1" 2>/dev/null || echo 0)
  head -c "$2" /dev/zero 2>/dev/null >>"$1" && grows=1
  truncate -s "$size" "$1" 2>/dev/null && [ -n "$grows" ]
}

# require_room BYTES: fails on a full disk. CMake does not notice one, and Ninja would start CMake again and again.
require_room() {
  local file=build/room
  make_file "$file"
  has_room "$file" "$1" || { rm -f "$file"; fail "The disk is full: $PWD/build needs more room."; }
  rm -f "$file"
}

# fail_build WORDS: fails with WORDS, or names a full disk as the reason: there, the linker only says
# "Bus error", and deletes the program that did not fit.
fail_build() {
  require_room 200000000
  fail "$@"
}

# leave_the_future PRESET: corrects files dated in the future, by a wrong clock or on another machine.
# Ninja would rebuild them again and again.
leave_the_future() {
  local since='10 seconds'  # ahead of now, to skip files written meanwhile
  find . \( -path ./build -o -path './home*' -o -path ./.git \) -prune -o -newermt "$since" -exec touch -c {} +
  [ -z "$(find "build/$1" "build/content/$1.stamp" -newermt "$since" -print -quit 2>/dev/null)" ] \
    || rm -rf "build/${1:?}" "build/content/$1.stamp"
}

build() {  # build PRESET TARGET...
  local preset=$1 log cache=build/$1/CMakeCache.txt; shift
  local before; before=$(sed -n 's/^CMAKE_HOME_DIRECTORY:INTERNAL=//p' "$cache" 2>/dev/null || true)
  [ -z "$before" ] || [ "$before" -ef . ] || rm "$cache"  # the project was moved or renamed
  leave_the_future "$preset"
  require_room 8000000
  log=$(mktemp)
  cmake --preset "$preset" >"$log" 2>&1 || { cat "$log"; rm "$log"; fail_build "The build could not be set up."; }
  rm "$log"
  ninja -C "build/$preset" "$@" || fail_build "The build failed."
}
