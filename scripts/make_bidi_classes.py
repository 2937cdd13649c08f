#!/usr/bin/env python3
"""Writes src/extras/text/bidi_classes.inc: the bidirectional classes of Unicode 5.1 for U+0000 to U+FFFF.

Needs Debian's package unicode-data, which holds today's Unicode: characters that are younger than
5.1 are left out, and the few whose class has changed since get the old one.
"""
import pathlib
import re

UNICODE = pathlib.Path("/usr/share/unicode")
CLASSES = "L R AL EN ES ET AN CS NSM BN B S WS ON PDF LRE LRO RLE RLO".split()
CHANGED = {0x070F: "BN", 0x180E: "WS", 0x1734: "NSM", 0xFFFE: "BN", 0xFFFF: "BN"}
CHANGED.update({code: "L" for code in (0x17B4, 0x17B5, 0x1885, 0x1886, 0x1A1B)})

old = set()
for line in (UNICODE / "DerivedAge.txt").read_text().splitlines():
    found = re.match(r"([0-9A-F]+)(?:\.\.([0-9A-F]+))?\s*;\s*(\d+)\.(\d+)", line)
    if found and (int(found[3]), int(found[4])) <= (5, 1):
        old.update(range(int(found[1], 16), int(found[2] or found[1], 16) + 1))

classes = ["L"] * 0x10000
for line in (UNICODE / "UnicodeData.txt").read_text().splitlines():
    fields = line.split(";")
    code = int(fields[0], 16)
    if code < 0x10000 and code in old:
        classes[code] = fields[4]
for code, name in CHANGED.items():
    classes[code] = name

runs = []
for code, name in enumerate(classes):
    if code and name == classes[code - 1]:
        runs[-1][1] += 1
    else:
        runs.append([code, 1, name])
runs = [run for run in runs if run[2] != "L"]

lines = ["// Made by scripts/make_bidi_classes.py: first code point, how many, class."]
line = ""
for code, count, name in runs:
    item = f"{{0x{code:04X}, {count}, BidiClass::{name}}},"
    if len(line) + len(item) > 98:
        lines.append(line)
        line = ""
    line += (" " if line else "") + item
lines.append(line)
pathlib.Path(__file__).parent.parent.joinpath("src/extras/text/bidi_classes.inc").write_text(
    "\n".join(lines) + "\n")
for name in CLASSES[1:]:
    print(name, sum(run[2] == name for run in runs))
