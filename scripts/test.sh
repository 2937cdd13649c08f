#!/usr/bin/env bash
# Installs what is missing, builds, and runs all tests.
set -euo pipefail
source "$(dirname "$0")/common.sh"

need_packages build test
build_in build -DKORVO_TESTS=ON
say "Running the tests"
ctest --test-dir build --output-on-failure -j"$(nproc)" || fail "Some tests failed."
say "All tests passed"
