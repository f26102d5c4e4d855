# Sourced by ./play: manages the folder home/, with the town and the client's files, and the town's server.

# id_at URL: prints the town's id from its gateway file; nothing for earlier versions. Fails for other pages.
id_at() {
  local page
  page=$(curl -fs -m 10 --noproxy '*' "$1") && grep -q '^server_ips = ' <<<"$page" \
    && sed -n 's/^town = \([0-9a-f]*\)$/\1/p' <<<"$page"
}

lock() {  # lock FD FILE: opens FILE as FD, for flock
  make_file "$2"
  eval "exec $1>\$2"
}

# take FOLDER: locks FOLDER, or fails if another ./play uses it. Ends a server left behind by a killed ./play.
take() {
  local fd pid left=()
  lock 9 "$1/lock"
  flock -n 9 && return
  for fd in /proc/[0-9]*/fd/9; do
    [ "$fd" -ef "$1/lock" ] || continue
    pid=${fd#/proc/} pid=${pid%%/*}
    case $(cat "/proc/$pid/comm" 2>/dev/null) in
      game_server | game) left+=("$pid") ;;  # clients of earlier versions held the lock, too
      *) [ "$pid" = $$ ] || return 1 ;;
    esac
  done
  [ ${#left[@]} -gt 0 ] || return 1  # the lock is another user's, or held in another container
  say "The town still runs from a start that was killed: this one takes it over"
  kill "${left[@]}" 2>/dev/null || true
  flock -w 10 9 || { kill -9 "${left[@]}" 2>/dev/null || true; flock -w 10 9; }
}

# Moves the towns of earlier versions out of build/, where a clean build would delete them.
move_towns_out_of_the_build() {
  local old new parts
  for old in build/home build/home[0-9]*; do
    new=${old#build/} parts=("$old"/server.* "$old"/playe[r])
    [ ${#parts[@]} -gt 0 ] && [ ! -e "$new" ] || continue
    take "$old" || fail "A game of the version before still runs here. Please end it first, so that its town can move to $PWD/$new."
    say "The town moves to $PWD/$new, where no clean build reaches it"
    rm -rf "$new.moving"
    mkdir "$new.moving"
    cp -a "${parts[@]}" "$new.moving" || fail "The town could not be copied; it still lies in $PWD/$old."
    sed -n 's|.* listens on .*:\([0-9]*\)\. .*:\([0-9]*\)/gateway.txt|\1 \2 0|p' "$new.moving"/server.lo[g] >"$new.moving/ports"
    mv "$new.moving" "$new"
    rm -rf "${parts[@]}"
  done
}

serve() {  # serve PORT HTTP_PORT VOICE_PORT
  local before damage room=1000000
  touch "$log"
  before=$(stat -Lc %s "$log")
  if [ "$before" -ge 1000000 ]; then mv "$log" "$log.before"; before=0; fi
  # Space for the first log line, awaited below, and for the data stored before it.
  [ -e "$database" ] || room=10000000
  has_room "$log" $room || fail "Nothing more can be written to $PWD/$log. Is the disk full?"
  build/play/game_server --address "${HOST:-127.0.0.1}" --port "$1" --http "$2" --voice "$3" --database "$database" \
    --uploads "$database.uploads" ${journey:+--guide off} >>"$log" 2>&1 &
  server=$! since=$SECONDS
  until read -r ports gateway < <(tail -c "+$((before + 1))" "$log" | sed -n \
    's|.* listens on .*:\([0-9]*\), for voices on \([0-9]*\)\. .*\(http.*:\([0-9]*\)/gateway.txt\)|\1:\4:\2 \3|p'); do
    kill -0 "$server" 2>/dev/null || { wait "$server" 2>/dev/null; return 1; }
    sleep 0.05 & wait $! 2>/dev/null  # keeps bash from reporting a crash itself
  done
  damage=$(tail -c "+$((before + 1))" "$log" | sed -n "s|^error: \($database is damaged: .*\)|\1|p")
  [ -z "$damage" ] || say "$damage"
  own_gateway=${ports#*:} own_gateway=http://127.0.0.1:${own_gateway%:*}/gateway.txt
}

# Starts the server on the same ports as last time, so that connected friends can reconnect.
# shellcheck disable=SC2086  # ports are three words
open_town() {
  local usual anew said place=$ports first=$((20000 + RANDOM % 12000))  # below the ephemeral ports
  if [ -n "$place" ]; then  # restarting: the client only knows these ports
    serve ${place//:/ } || ports=$place
    return
  fi
  usual=$(cat "$home/ports" 2>/dev/null || true) anew="$first $((first + 1)) $((first + 2))"
  if serve ${usual:-$anew}; then
    echo "${ports//:/ }" >"$home/ports"
  elif serve $anew || serve 0 0 0; then
    if [ -n "$usual" ]; then
      say "Another program has one of the town's ports ($usual): until it ends, friends need another line than before"
    else
      echo "${ports//:/ }" >"$home/ports"
    fi
  else
    said=$(tail -n 1 "$log")
    fail "$said"
  fi
}

# Tells what friends still need to connect, unless HOST is this machine's address.
explain_host() {
  local address found own
  found=$(timeout 5 getent -A ahostsv4 "$HOST" | awk '{ print $1 }' | sort -u) || true
  [ -n "$found" ] || { say "$HOST leads nowhere, so no friend gets in. Is the name right?"; return; }
  own=$(hostname -I | tr ' ' '\n' | grep -F . | paste -sd' ') || true
  for address in $found; do
    [[ $address != 127.* && " $own " != *" $address "* ]] || return 0
  done
  say "$HOST is no address of this machine, which has: ${own:-none}. If it is your router's, the router must forward
these ports to this machine, each to the same number (README, \"With a friend\"): $(sed 's/\(.*\):\(.*\):/TCP \1, TCP \2, UDP /' <<<"$ports")"
}

# Waits until GAME ends. Restarts the server after a crash; clients reconnect by themselves.
watch_over() {  # watch_over GAME
  local falls=0
  while [ -n "$server" ] && kill -0 "$1" 2>/dev/null; do  # `wait -n` misses a process that has ended
    if ! kill -0 "$server" 2>/dev/null; then
      falls=$((SECONDS - since < 60 ? falls + 1 : 1))
      [ $falls -le 3 ] || fail "The town's server ends again and again; $PWD/$log tells why."
      say "The town's server has ended by itself, and starts again; $PWD/$log tells why"
      open_town
    fi
    sleep 0.3 9>&- & wait $! 2>/dev/null  # a signal interrupts `wait`, but not `sleep`
  done
  wait "$1"
}

# Chooses the client's folder: one per town, as each town numbers its players for itself.
find_player() {
  local each latest=
  player=$home/towns/${town:-unknown}
  [ ! -e "$player" ] || return 0
  mkdir -p "$home/towns"
  # Moves the client folder of earlier versions, which served all towns.
  # It goes to the player's own town, or to the joined town if the player has none.
  if [ -n "$town" ] && [ -e "$home/player" ] && { [ -z "${JOIN:-}" ] || [ ! -e "$database" ]; }; then
    mv "$home/player" "$player"
    return
  fi
  mkdir "$player"
  for each in "$home"/towns/*/settings.json "$home"/player/settings.json; do  # scripts may have made it a folder
    if [ -f "$each" ] && [ "$each" -nt "$latest" ]; then latest=$each; fi
  done
  [ -n "$latest" ] || return 0
  # Copies volumes, sound latency, full screen and whether shakes are refused from the latest town.
  # Takes only numbers that a player could have set: a friend's scripts may have put in more.
  sed -nE 's/^( *"(FullScreen|BgVolume|Music(Volume|Effect|Offset)|RefuseShake)": *[-+.0-9e]+),?$/\1/p' "$latest" \
    | LC_ALL=C awk -F: '{ value = $2 + 0; least = 0; most = 1 }
                       /Offset/ { least = -0.2; most = 0.4 }
                       value > least - 0.001 && value < most + 0.001 { print $1 ": " value }' \
    | paste -sd, | sed 's/.*/{&}/' >"$player/settings.json"
}

# renew_files SOURCE: deletes the scripts and versions that the client has downloaded, unless they come from SOURCE:
# a town may claim the id of another one. Also deletes folders like "gateway.txt/", which its scripts may have left to
# keep the client from writing such a file. The note lies where no script can write.
renew_files() {
  local note=$player.source
  [ "$(cat "$note" 2>/dev/null)" != "$1" ] || return 0
  rm -rf "$note" "${player:?}"/{files,NewResourceList.ab*,*_game.apk*,*.{txt,json,new,temp}/}
  echo "$1" >"$note"
}
