#!/usr/bin/env python3
"""Unpacks a WOFF font: its compressed tables become a plain TrueType or OpenType file."""
import struct
import sys
import zlib
from pathlib import Path


def unpack(woff):
    signature, flavor, _, count = struct.unpack_from(">4sIIH", woff)
    if signature != b"wOFF":
        raise SystemExit("not a WOFF font")
    power = 1 << (count.bit_length() - 1)
    header = struct.pack(">IHHHH", flavor, count, power * 16, power.bit_length() - 1, (count - power) * 16)
    directory, body, offset = b"", b"", 12 + 16 * count
    for i in range(count):
        tag, start, packed, length, checksum = struct.unpack_from(">4sIIII", woff, 44 + 20 * i)
        table = woff[start:start + packed]
        if packed < length:
            table = zlib.decompress(table)
        directory += struct.pack(">4sIII", tag, checksum, offset + len(body), length)
        body += table + bytes(-length % 4)
    return header + directory + body


if __name__ == "__main__":
    source, target = map(Path, sys.argv[1:])
    target.parent.mkdir(parents=True, exist_ok=True)
    target.write_bytes(unpack(source.read_bytes()))
