#!/usr/bin/env python3
"""The translations of the interface.

  pack_languages.py pack OUT.cpp    packs apps/client/resources/languages for the program; the build does this
  pack_languages.py check           names translations that lost a gap or stand twice
  pack_languages.py missing de      adds what German lacks to its files, with empty lines to fill in
  pack_languages.py unused          lists translated keys that the code no longer holds

A language is a folder, with a file for each room of the client. The English text is the key; below it, indented by two
spaces, stands the translation, or a line for each form where the text depends on a count:

  Leave Group
    Gruppe verlassen
  {n} members
    [n one] {n} Mitglied
    [n other] {n} Mitglieder

The forms are one, few, many, other and exact counts such as =0. A line break is written \\n.
"""
import re
import sys
import zlib
from pathlib import Path

import emoji_tables

ROOT = Path(__file__).resolve().parent.parent
CLIENT = ROOT / "apps/client"
LANGUAGES = CLIENT / "resources/languages"
LOCALES = ("bg cs da de el en-GB en-US es-419 es-ES fi fr hi hr hu id it ja ko lt nl no pl pt-BR ro ru sv-SE th tr uk vi "
           "zh-CN zh-TW").split()

# Nearer than English where a language has no text of its own.
LIKE = {"en-GB": "en-US", "es-419": "es-ES"}

FORM = re.compile(r"\[(\S+) (one|few|many|other|=\d+)\] (.*)")
GAP = re.compile(r"\{\w*\}")


class Entry:
    """A translation as it stands in a file: one text, or the forms of a count."""

    def __init__(self, file, line, key):
        self.place = f"{file.relative_to(LANGUAGES)}:{line}"
        self.key = key
        self.lines = []

    def forms(self):
        return [match.groups() for line in self.lines if (match := FORM.fullmatch(line))]

    def packed(self):
        forms = self.forms()
        if not forms:
            return "\n".join(self.lines)
        return "\x01" + forms[0][0] + "".join(f"\x1f{category}\x1e{text}" for _, category, text in forms)

    def faults(self):
        forms = self.forms()
        wanted = sorted(GAP.findall(self.key))
        if forms and len(forms) != len(self.lines):
            yield "a line is no form"
        if forms and "other" not in [category for _, category, _ in forms]:
            yield 'the form "other" is missing'
        if forms and "{" + forms[0][0] + "}" not in wanted:
            yield f"the key has no gap {forms[0][0]}"
        for selector, category, text in forms or [(None, "other", self.packed())]:
            gaps = sorted(GAP.findall(text))
            counted = "{" + str(selector) + "}"
            # "One message" needs no number.
            if gaps != wanted and (category == "other" or sorted([*gaps, counted]) != wanted):
                yield f"the gaps differ: {text}"


def entries(locale):
    for file in sorted((LANGUAGES / locale).glob("*.txt")):
        entry = None
        for number, line in enumerate(file.read_text().splitlines(), 1):
            text = line.replace("\\n", "\n")
            if line.startswith("  "):
                entry.lines.append(text[2:])
            elif line:
                if entry and entry.lines:
                    yield entry
                entry = Entry(file, number, text)
        if entry and entry.lines:
            yield entry


def key_hash(key):
    value = 0xCBF29CE484222325
    for byte in key.encode():
        value = (value ^ byte) * 0x100000001B3 % 2**64
    return value


def literal(data):
    """Bytes as a C++ string, in lines that an editor can open."""
    escaped = ["".join(f"\\{byte:03o}" for byte in data[i:i + 32]) for i in range(0, len(data), 32)]
    return "\n".join(f'     "{line}"' for line in escaped)


def pack(out):
    own = {locale: {entry.key: entry.packed() for entry in entries(locale)} for locale in LOCALES}
    languages = {locale: own.get(LIKE.get(locale), {}) | texts for locale, texts in own.items()}
    keys = {key_hash(key): key for texts in languages.values() for key in texts}
    assert len(keys) == len({key for texts in languages.values() for key in texts}), "two keys share a hash"
    hashes = sorted(keys)

    rows = []
    for locale, texts in languages.items():
        text = "".join(texts.get(keys[number], "") + "\0" for number in hashes)
        squeeze = zlib.compressobj(9, zlib.DEFLATED, -15)
        data = squeeze.compress(text.encode()) + squeeze.flush()
        rows.append(f'    {{"{locale}", {{\n{literal(data)},\n     {len(data)}}}}},\n')
    Path(out).parent.mkdir(parents=True, exist_ok=True)
    Path(out).write_text(
        '#include "text/packed_languages.h"\n\nnamespace i18n {\nnamespace {\n\n'
        "constexpr uint64_t HASHES[] = {\n" + "".join(f"    {number:#x},\n" for number in hashes) + "};\n\n"
        "constexpr PackedLanguage LANGUAGES[] = {\n" + "".join(rows) + "};\n\n}\n\n"
        "constinit const std::span<const uint64_t> KEY_HASHES = HASHES;\n"
        "constinit const std::span<const PackedLanguage> PACKED_LANGUAGES = LANGUAGES;\n\n}\n")


def check():
    faults = []
    for locale in LOCALES:
        seen = {}
        for entry in entries(locale):
            faults += [f"{entry.place}: {fault}" for fault in entry.faults()]
            if entry.key in seen:
                faults.append(f"{entry.place}: stands in {seen[entry.key]}, too")
            seen[entry.key] = entry.place
    faults += [f"{folder.name}: no such locale" for folder in LANGUAGES.iterdir() if folder.name not in LOCALES]
    return faults


# Texts that the code shows.

TOKEN = re.compile(r'//[^\n]*|/\*.*?\*/|R"(\w*)\(.*?\)\1"|"(?:\\.|[^"\\\n])*"|\'(?:\\.|[^\'\\\n])+\'|[A-Za-z_]\w*|\S', re.S)
TRANSLATING = {"translate", "translate_format", "pieces_of", "Caption"}
NOT_SHOWN = {"Id", "of", "with", "info", "warn", "error", "debug", "assert", "include", "state", "static_assert", "describe"}
SHOWING_ROOMS = ["app", "backend", "calls", "demo", "media", "services", "text/format", "ui", "web"]
SPEAKING_FOR_OTHERS = {"demo"}  # the people of its world: only what goes through translate() is ours
PHRASE = re.compile(r"(\{\w+\}.*[A-Za-z]|[A-Z0-9“\"'(+>@#…].*[a-z]|[a-z]+[,.]? [a-z{]|[A-Z]{2,}).*", re.S)
NO_PHRASE = re.compile(r"([#@]\w+=?$|X-[A-Z]|https?:|/|[\w.-]+/[\w.-]+$|[A-Z0-9_]+_[A-Z0-9_]+$|\S*[a-z][A-Z]\S*$|[\w-]+:[\w{]).*", re.S)
ESCAPES = {"n": "\n", "t": "\t", "0": "\0"}


def unescape(text):
    text = re.sub(r"\\[uU]([0-9A-Fa-f]{4,8})", lambda m: chr(int(m[1], 16)), text)
    return re.sub(r"\\(.)", lambda m: ESCAPES.get(m[1], m[1]), text)


def keys_in(code, guess=True):
    """The texts between quotes that somebody will read: those translated on the spot, and what looks like a phrase."""
    calls, word, text = [], "", None
    for match in TOKEN.finditer(code + ";"):
        token = match[0]
        if token.startswith(("//", "/*")):
            continue
        if token.startswith('"'):
            text = (text or "") + unescape(token[1:-1])
            continue
        if text:
            near = calls[-1] if calls else ""
            if near in TRANSLATING or (guess and not TRANSLATING & {*calls} and not NOT_SHOWN & {*calls[-3:]}
                                       and PHRASE.fullmatch(text) and not NO_PHRASE.fullmatch(text)):
                yield text
        text = None
        if token in "({[":
            calls.append(word)
        elif token in ")}]" and calls:
            calls.pop()
        if token != "::":
            word = token if re.match(r"\w", token) else ""


def keys_by_room():
    keys, seen = {}, set()
    for room in SHOWING_ROOMS:
        for file in sorted((CLIENT / room).rglob("*.cpp")):
            if re.search(r"_(test|bench|fuzz)\.cpp$", file.name):
                continue
            parts = file.relative_to(CLIENT).parts[:-1]
            name = "_".join(parts[:2] if parts[0] == "ui" else parts[:1])
            found = keys_in(file.read_text(), guess=room not in SPEAKING_FOR_OTHERS)
            new = [key for key in dict.fromkeys(found) if key not in seen]
            seen.update(new)
            keys.setdefault(name, []).extend(new)
    keys.setdefault("text", []).extend(key for key in emoji_tables.CATEGORIES if key not in seen)
    return keys


def add_missing(locale):
    known = {entry.key for entry in entries(locale)}
    for room, keys in keys_by_room().items():
        lacking = [key for key in keys if key not in known]
        if not lacking:
            continue
        file = LANGUAGES / locale / f"{room}.txt"
        file.parent.mkdir(parents=True, exist_ok=True)
        with file.open("a") as out:
            out.writelines(key.replace("\n", "\\n") + "\n" for key in lacking)
        print(f"{file.relative_to(ROOT)}: {len(lacking)}")


def unused():
    used = {key for keys in keys_by_room().values() for key in keys}
    return sorted({entry.key for locale in LOCALES for entry in entries(locale)} - used)


if __name__ == "__main__":
    match sys.argv[1:]:
        case ["pack", out]:
            pack(out)
        case ["missing", locale]:
            add_missing(locale)
        case ["unused"]:
            print("\n".join(unused()))
        case ["check"]:
            faults = check()
            print("\n".join(faults) or "every translation keeps its gaps")
            sys.exit(bool(faults))
        case _:
            sys.exit(__doc__)
