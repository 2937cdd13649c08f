#!/usr/bin/env bash
# Installs what is missing, builds, draws a barcode into a PNG, reads it back and prints its text.
set -euo pipefail
source "$(dirname "$0")/common.sh"

need_packages build
build_in build-demo -DKORVO_TESTS=OFF -DKORVO_BENCH=OFF -DKORVO_WERROR=OFF
say "Drawing and reading a barcode"
build-demo/examples/roundtrip "${1:-Hello 2027}" korvo-demo.png || fail "The demo failed."
