# Sourced by ./run, ./test, ./bench and .ci/run: installs the packages that are missing on a Debian machine.

packages="g++ cmake ninja-build ccache mold pkg-config sqlite3 libsqlite3-dev libgsf-1-dev libvterm-dev
    qt6-base-dev qt6-serialport-dev qt6-svg-dev qt6-qpa-plugins fonts-dejavu-core fonts-liberation"
# What draws the icons; Debian 12 has it in Qt's library for SVG.
grep -q bookworm /etc/os-release || packages+=" qt6-svg-plugins"
display_packages="xvfb xauth"
# A window manager and a hand at the keyboard.
desk_packages="openbox xdotool"
# The sanitizers and the fuzzer, the test library, the users' zones and locales, a print server, and other
# people's readers of our files.
test_packages="clang-19 libclang-rt-19-dev llvm-19 libgtest-dev tzdata locales-all cups-daemon poppler-utils
    python3 python3-dbfread python3-xlrd libwps-tools pxlib1"

install_packages() {
    local missing=() package as_root=
    for package in "$@"; do
        dpkg-query -W -f='${Status}' "$package" 2>/dev/null | grep -q ' installed$' || missing+=("$package")
    done
    [ ${#missing[@]} -eq 0 ] && return
    [ "$(id -u)" -eq 0 ] || as_root=sudo
    echo "Installing ${missing[*]}"
    # The PC may be looking for its own updates: the list of packages can't wait for that, the packages can.
    $as_root sh -c 'apt-get update -qq
        DEBIAN_FRONTEND=noninteractive apt-get -o DPkg::Lock::Timeout=600 install \
            -y -qq --no-install-recommends "$@"' install "${missing[@]}" >/dev/null
}

# Where a preset of CMakePresets.json builds.
build_folder() { [ "$1" = release ] && echo build || echo "build/$1"; }

# build PRESET: configures once, then builds what has changed.
build() {
    local folder
    folder=$(build_folder "$1")
    [ -f "$folder/build.ninja" ] || cmake --preset "$1" >/dev/null
    cmake --build --preset "$1" "${@:2}"
}

install_packages $packages
