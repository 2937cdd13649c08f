"""What each byte, and each two bytes, mean in Python: code page, bytes and character."""

SINGLE = [37, 437, 500, 720, 737, 775, 850, 852, 855, 857, 858, 860, 861, 862, 863, 864, 865, 866,
          869, 874, 875, 1026, 1140, 1250, 1251, 1252, 1253, 1254, 1255, 1256, 1257, 1258]
CODECS = {
    **{page: f"cp{page:03}" for page in SINGLE + [932, 949, 950]},
    **{28590 + part: f"iso8859_{part}" for part in (1, 2, 3, 4, 5, 6, 7, 8, 9, 11, 13, 15)},
    936: "gbk", 10000: "mac_roman", 10006: "mac_greek", 10007: "mac_cyrillic",
    10029: "mac_latin2", 10081: "mac_turkish", 20127: "ascii", 20273: "cp273", 20424: "cp424",
    20866: "koi8_r", 21866: "koi8_u", 20936: "gb2312", 51932: "euc_jp", 51949: "euc_kr",
    54936: "gb18030", 65001: "utf_8",
}


def meaning(data, codec):
    text = data.decode(codec, "replace")
    return ord(text) if len(text) == 1 and text != "\uFFFD" else None


lines = []
for page, codec in CODECS.items():
    for first in range(256):
        character = meaning(bytes([first]), codec)
        if character is not None:
            lines.append(f"{page} {first} {character}")
            continue
        for second in range(256):
            character = meaning(bytes([first, second]), codec)
            if character is not None:
                lines.append(f"{page} {first * 256 + second} {character}")
print("\n".join(lines))
