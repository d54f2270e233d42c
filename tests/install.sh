#!/usr/bin/env bash
# install.sh BUILD: an installed copy has every library and file that its programs need, and its command
# makes a data folder and starts the console there. What the install manifest lists is all of it, and of an
# older version's layouts, which the Reporter would list, none is left.
set -euo pipefail
scratch=$(mktemp -d)
trap 'kill $(jobs -p) 2>/dev/null || true; wait; rm -rf "$scratch"' EXIT
mkdir -p "$scratch/a prefix/lib/halcyon"
touch "$scratch/a prefix/lib/halcyon/"{cFormer.vsr,former.vsi}
cmake --install "$1" --prefix "$scratch/a prefix" >/dev/null
cd "$scratch/a prefix"

if ldd $(find lib -type f \( -executable -o -name '*.so' \)) | grep -F -e 'not found' -e "$1"; then exit 1; fi
(cd "$1/bin" && find . -type f ! -executable -print0) | (cd lib/halcyon && xargs -0 ls >/dev/null)

HOME=$scratch XDG_RUNTIME_DIR=$scratch QT_QPA_PLATFORM=offscreen \
    "$(sed -n 's/^Exec="\(.*\)"$/\1/p' share/applications/halcyon.desktop)" &
until [ -e "$scratch/Halcyon/HFWErr.mdb" ]; do
    kill -0 $!
    sleep 0.1
done

xargs -d '\n' rm <"$1/install_manifest.txt"
[ -z "$(find . -type f)" ]
