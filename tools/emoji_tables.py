#!/usr/bin/env python3
"""Writes the emoji tables of the client as C++ from the data of npm's emojibase-data:

  emoji_tables.py build/npm/node_modules/emojibase-data OUT.cpp
"""
import json
import sys
from pathlib import Path

# The picker's tabs, with the groups of the data that they show. Group 2 holds skin tones and hair.
CATEGORIES = {"People": [0, 1], "Nature": [3], "Food": [4], "Activities": [6], "Travel": [5], "Objects": [7], "Symbols": [8],
              "Flags": [9]}


def codes(table, row):
    found = table.get(row["hexcode"], [])
    return found if isinstance(found, list) else [found]


def sent(row):
    """The text that the service knows: the data adds U+FE0F to many more emoji than need it."""
    return row["emoji"] if row["type"] == 0 else "".join(chr(int(code, 16)) for code in row["hexcode"].split("-"))


def quoted(*texts):
    return "{" + ", ".join(json.dumps(text, ensure_ascii=False) for text in texts) + "}"


def main(package, out):
    def table(name):
        return json.loads((Path(package) / "en" / name).read_text())

    emojibase, joypixels, iamcal = (table(f"shortcodes/{name}.json") for name in ("emojibase", "joypixels", "iamcal"))
    rows = sorted((row for row in table("data.json") if row.get("group", 2) != 2), key=lambda row: row["order"])

    entries, categories = [], []
    for name, groups in CATEGORIES.items():
        shown = [row for row in rows if row["group"] in groups]
        categories.append(f'{{"{name}", {{ENTRIES + {len(entries)}, {len(shown)}}}}}')
        for row in shown:
            names = codes(emojibase, row)
            shortcode = (codes(joypixels, row) or names)[0]
            entries.append(quoted(row["emoji"], shortcode, " ".join(names), " ".join(row.get("tags", []))))

    aliases = {}
    for row in rows:
        for code in codes(iamcal, row) or codes(emojibase, row)[:1]:
            aliases[code] = sent(row)
    for tone in range(0x1F3FB, 0x1F400):
        aliases[iamcal[f"{tone:X}"]] = chr(tone)

    tones = []
    for row in rows:
        variants = [skin["emoji"] for skin in row.get("skins", []) if isinstance(skin["tone"], int)]
        if variants:
            tones.append("{" + json.dumps(row["emoji"], ensure_ascii=False) + ", " + quoted(*variants) + "}")

    def lines(items):
        return "".join(f"    {item},\n" for item in items)

    Path(out).parent.mkdir(parents=True, exist_ok=True)
    Path(out).write_text(f"""#include "text/emoji/tables.h"

namespace emoji {{
namespace {{

constexpr Entry ENTRIES[] = {{
{lines(entries)}}};

constexpr Category CATEGORY_ROWS[] = {{
{lines(categories)}}};

constexpr Alias ALIAS_ROWS[] = {{
{lines(quoted(code, aliases[code]) for code in sorted(aliases))}}};

constexpr SkinTones SKIN_TONE_ROWS[] = {{
{lines(tones)}}};

}}

constinit const std::span<const Category> CATEGORIES = CATEGORY_ROWS;
constinit const std::span<const Alias> ALIASES = ALIAS_ROWS;
constinit const std::span<const SkinTones> SKIN_TONES = SKIN_TONE_ROWS;

}}
""")


if __name__ == "__main__":
    main(*sys.argv[1:])
