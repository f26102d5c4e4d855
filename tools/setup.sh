# Sourced by ./play, ./check and ./bench: installs what is missing.
# The text at the top of each command is its usage. A sourced file sees the command's own words.
case " $* " in
  *' --help '* | *' -h '*) sed -n '2,/^[^#]/s/^# \{0,1\}//p' "$0"; exit ;;
esac

root=$(cd "$(dirname "${BASH_SOURCE[0]}")/.." && pwd)
cd "$root"

say() { printf '\n== %s\n' "$*"; }
fail() { printf '\n%s\n' "$*" >&2; exit 1; }

# What reads these signs in a path are the build's own tools.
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
    become=sudo
    command -v sudo >/dev/null && sudo apt-get --version >/dev/null \
      || fail "Please have somebody install them as root, with:
apt-get update && apt-get install --no-install-recommends ${missing[*]}"
  fi
  export DEBIAN_FRONTEND=noninteractive
  log=$(mktemp)
  { $become apt-get update -qq && $become apt-get install -qq -y --no-install-recommends "${missing[@]}"; } >"$log" 2>&1 \
    || { tail -n 20 "$log"; fail "The packages could not be installed; $log tells why."; }
  rm -f "$log"
fi

# leave_the_future PRESET: after a clock that was ahead, or in a folder from another machine, some files are not written
# yet. Ninja would begin with them again and again.
leave_the_future() {
  local since='10 seconds'  # ahead of now: what is written meanwhile is none of them
  find . \( -path ./build -o -path './home*' -o -path ./.git \) -prune -o -newermt "$since" -exec touch -c {} +
  [ -z "$(find "build/$1" "build/content/$1.stamp" -newermt "$since" -print -quit 2>/dev/null)" ] \
    || rm -rf "build/${1:?}" "build/content/$1.stamp"
}

build() {  # build PRESET TARGET...
  local preset=$1 log cache=build/$1/CMakeCache.txt; shift
  local before; before=$(sed -n 's/^CMAKE_HOME_DIRECTORY:INTERNAL=//p' "$cache" 2>/dev/null || true)
  [ -z "$before" ] || [ "$before" -ef . ] || rm "$cache"  # this folder had another name
  leave_the_future "$preset"
  log=$(mktemp)
  cmake --preset "$preset" >"$log" 2>&1 || { cat "$log"; rm "$log"; fail "The build could not be set up."; }
  rm "$log"
  ninja -C "build/$preset" "$@" || fail "The build failed."
}
