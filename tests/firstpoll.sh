#!/usr/bin/env bash
# On an empty X display: starts the sample with ./run, and then an installed copy on a sample's folder. In each,
# a press on Poll has to bring new fuellings into the database.
set -euo pipefail
cd "$(dirname "$0")/.."
source scripts/prepare.sh
built=$(build_folder "${HALCYON_PRESET:-release}")
scratch=$(mktemp -d)
# Without a bus of its own: dbus-x11 would start one for the display, and that outlives the programs.
export DBUS_SESSION_BUS_ADDRESS=disabled: XDG_RUNTIME_DIR=$scratch TZ=America/Los_Angeles LC_ALL=en_US.UTF-8
unset WAYLAND_DISPLAY

# Each job has a process group of its own, so that it ends together with the programs that it has started.
set -m

# The server and the report runner leave that group. Like the console, they are known by their data folder.
programs() { grep -lsz "^HALCYON_SETTINGS=$scratch/" /proc/[0-9]*/environ | cut -d/ -f3 || true; }
none_left() { [ -z "$(programs)" ]; }

clean_up() {
    for job in $(jobs -p); do kill -KILL -- "-$job" || true; done
    kill -KILL $(programs) || true
    wait
    rm -rf "$scratch"
}
trap 'clean_up 2>/dev/null' EXIT

# await WHAT COMMAND…: until the command succeeds, for two minutes at most.
await() {
    local end=$((SECONDS + 120))
    until "${@:2}" >/dev/null 2>&1; do
        [ $SECONDS -lt $end ] || { echo "Waited in vain for $1" >&2; exit 1; }
        sleep 0.2
    done
}

window() { xdotool search --onlyvisible --name "^$1\$" "${@:2}"; }
fuellings() { sqlite3 -readonly -cmd '.timeout 10000' "$1/HFW.mdb" 'SELECT count(*) FROM Transactions'; }

# poll FOLDER: polls the first site in the console that has just been started, and ends that console.
poll() {
    local console=$! before after
    await "the record editor" window 'Halcyon Data Access'
    before=$(fuellings "$1")
    window 'Halcyon Data Access' windowactivate --sync key alt+p
    await "the import's summary" window 'Import Summary'
    after=$(fuellings "$1")
    echo "${1##*/}: the poll brought $((after - before)) fuellings"
    [ "$after" -gt "$before" ]

    kill -- "-$console"
    wait "$console" 2>/dev/null || true
    await "the end of the programs" none_left
}

openbox >/dev/null 2>&1 &

./run --sample "$scratch/sample" >/dev/null &
poll "$scratch/sample"

cmake --install "$built" --prefix "$scratch/prefix" >/dev/null
"$scratch/prefix/bin/halcyon" "$scratch/a;b" 2>/dev/null &
await "the reason why it doesn't start" window Halcyon
kill -- "-$!"
wait $! 2>/dev/null || true

"$built/bin/sample" --no-console "$scratch/installed" >"$scratch/sites.log" &
await "the simulated sites" grep 'is in' "$scratch/sites.log"
"$scratch/prefix/bin/halcyon" "$scratch/installed" &
poll "$scratch/installed"
