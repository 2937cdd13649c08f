# Shared by the scripts: sourced, not run.
cd "$(dirname "${BASH_SOURCE[0]}")/.." || exit 1

say() { printf '\n== %s\n' "$*"; }
fail() { printf '\n!! %s\n' "$*" >&2; exit 1; }

# need_packages build test: installs what is missing of these lines of packages.txt.
need_packages() {
  local line missing=() package
  command -v dpkg-query >/dev/null || fail "This is not a Debian system: install the packages of scripts/packages.txt by hand."
  for line in "$@"; do
    for package in $(sed -n "s/^$line: //p" scripts/packages.txt); do
      dpkg-query -W -f='${Status}' "$package" 2>/dev/null | grep -q 'ok installed' || missing+=("$package")
    done
  done
  [ ${#missing[@]} -eq 0 ] && return
  say "Installing ${missing[*]}"
  local root=()
  if [ "$(id -u)" -ne 0 ]; then
    command -v sudo >/dev/null || fail "These packages are missing, and there is neither root nor sudo to install them: ${missing[*]}"
    sudo true || fail "sudo does not let $(id -un) install these packages. Ask somebody who may: sudo apt-get install ${missing[*]}"
    root=(sudo)
  fi
  "${root[@]}" apt-get update -qq || fail "The package lists cannot be fetched: is there a network?"
  "${root[@]}" env DEBIAN_FRONTEND=noninteractive apt-get install -y -qq --no-install-recommends "${missing[@]}" >/dev/null ||
    fail "These packages cannot be installed: ${missing[*]}"
}

# build_in FOLDER [cmake options]: configures and builds with all cores; only $targets where set.
build_in() {
  local folder=$1
  shift
  say "Building in $folder"
  cmake -S . -B "$folder" -G Ninja -DKORVO_WERROR=ON "$@" >"$folder.log" 2>&1 || { tail -20 "$folder.log"; fail "CMake found a problem."; }
  ninja -C "$folder" ${targets:-} || fail "The build failed."
  rm -f "$folder.log"
}
