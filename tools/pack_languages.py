#!/usr/bin/env python3
"""The translations of the interface.

  pack_languages.py pack OUT.cpp    packs apps/client/resources/languages for the program; the build does this
  pack_languages.py coverage        a line for each language: LOCALE translated of all
  pack_languages.py lacking de      prints the keys that German lacks, numbered
  pack_languages.py take de < FILE  takes lines "NUMBER translation" for those numbers
  pack_languages.py tidy            drops what the code no longer holds
  pack_languages.py check           names translations that lost a gap, lack a form or stand twice

`lacking` names the file that shows a text, and what English shows where the key says more. It marks a text that depends on
a count with "#" behind its number. Its translation is the language's forms in their order, with " | " between them, or one
text that suits every count. "=" keeps a word that is the same as in English.

A language is one file. The English text is the key; below it, indented by two
spaces, stands the translation, or a line for each form where the text depends on a count:

  Leave Group
    Gruppe verlassen
  {n} members
    [n one] {n} Mitglied
    [n other] {n} Mitglieder

The forms are one, few, many, other and exact counts such as =0. A line break is written \\n.
"""
import json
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

# The language to use instead of English if a text has no translation.
LIKE = {"en-GB": "en-US", "es-419": "es-ES"}

# For English, only texts that differ from their keys are needed.
ENGLISH = {"en-GB", "en-US"}

# The forms that i18n's plural rules choose from. Russian, Ukrainian and Polish use "other" for what they call "many".
FORMS = {"ja ko zh-CN zh-TW th vi id": ["other"], "ru uk pl hr cs lt ro": ["one", "few", "other"]}
COUNT = re.compile(r"\{(n|count|total|max|min|limit|days|hours|minutes|mins|seconds|slots|cost)\}\+? (?:[\w-]+ ){0,2}?"
                   r"(?:[A-Za-z]+[^s\W]s|\w+\(s\)|people)\b")

NUMBERS = ROOT / "build/language_keys.json"  # as `lacking` printed them last
FORM = re.compile(r"\[(\S+) (one|few|many|other|=\d+)\] (.*)", re.S)
GAP = re.compile(r"\{\w*\}")


class Entry:
    """A translation as it is written in a file: one text, or the forms of a count."""

    def __init__(self, key, lines):
        self.key = key
        self.lines = lines

    def forms(self):
        return [match.groups() for line in self.lines if (match := FORM.fullmatch(line))]

    def packed(self):
        forms = self.forms()
        if not forms:
            return "\n".join(self.lines)
        return "\x01" + forms[0][0] + "".join(f"\x1f{category}\x1e{text}" for _, category, text in forms)

    def faults(self, locale):
        forms = self.forms()
        wanted = sorted(GAP.findall(self.key))
        if forms and len(forms) != len(self.lines):
            yield "a line is no form"
        categories = [category for _, category, _ in forms if not category.startswith("=")]
        if forms and sorted(categories) != sorted(forms_of(locale)):
            yield f"the forms are {', '.join(categories)}, but should be {', '.join(forms_of(locale))}"
        if forms and "{" + forms[0][0] + "}" not in wanted:
            yield f"the key has no gap {forms[0][0]}"
        for selector, category, text in forms or [(None, "other", self.packed())]:
            gaps = sorted(GAP.findall(text))
            counted = "{" + str(selector) + "}"
            # "One message" needs no number.
            if gaps != wanted and (category == "other" or sorted([*gaps, counted]) != wanted):
                yield f"the gaps differ: {text}"


def forms_of(locale):
    return next((forms for locales, forms in FORMS.items() if locale in locales.split()), ["one", "other"])


def entries(locale):
    file, found = LANGUAGES / f"{locale}.txt", []
    for line in file.read_text().split("\n") if file.exists() else []:
        text = line.replace("\\n", "\n")
        if line.startswith("  "):
            found[-1].lines.append(text[2:])
        elif line:
            found.append(Entry(text, []))
    return [entry for entry in found if entry.lines]


def one_line(text):
    return text.replace("\n", "\\n")


def save(locale, translations):
    lines = [line for entry in translations for line in [entry.key, *("  " + text for text in entry.lines)]]
    (LANGUAGES / f"{locale}.txt").write_text("".join(one_line(line) + "\n" for line in lines))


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
    faults = [f"{file.name}: no such locale" for file in LANGUAGES.iterdir() if file.stem not in LOCALES]
    for locale in LOCALES:
        seen = set()
        for entry in entries(locale):
            found = [*entry.faults(locale), *(["it stands twice"] if entry.key in seen else [])]
            faults += [f"{locale}: {entry.key}: {fault}" for fault in found]
            seen.add(entry.key)
    return faults


# Texts that the code shows.

TOKEN = re.compile(r'//[^\n]*|/\*.*?\*/|R"(\w*)\(.*?\)\1"|"(?:\\.|[^"\\\n])*"|\'(?:\\.|[^\'\\\n])+\'|[A-Za-z_]\w*|\S', re.S)
TRANSLATING = {"translate", "translate_format", "pieces_of", "Caption"}
NOT_SHOWN = {"Id", "of", "with", "info", "warn", "error", "debug", "assert", "include", "state", "static_assert", "describe",
             "timed", "request_discard"}
NO_TEXTS = {"key", "id"}  # fields of records
SHOWING_ROOMS = ["app", "backend", "calls", "main/tray_menu.cpp", "media", "services", "text/format", "ui", "web",
                 "libs/discord/api/spam_guard.cpp", "libs/plindor/plugins"]
PHRASE = re.compile(r"(\{\w+\}.*[A-Za-z]|[A-Z0-9“\"'(+>@#…].*[a-z]|.*[A-Za-z,.:&] [A-Za-z0-9{]|[A-Z]{2,}).*", re.S)
NO_PHRASE = re.compile(r"([#@]\w+=?$|X-[A-Z]|https?:|/|[a-z.-]+/[\w.-]+$|[0-9a-f]{16,}$|(CTRL|ALT|SHIFT)\b|<svg|[A-Z0-9_]+_[A-Z0-9_]+$|\S*[a-z][A-Z]\S*$|[\w-]+:[\w{]).*", re.S)
ESCAPES = {"n": "\n", "t": "\t", "0": "\0"}


def unescape(text):
    text = re.sub(r"\\[uU]([0-9A-Fa-f]{4,8})", lambda m: chr(int(m[1], 16)), text)
    return re.sub(r"\\(.)", lambda m: ESCAPES.get(m[1], m[1]), text)


def keys_in(code, guess, known):
    """The quoted texts that users will see: those that are translated right there or have a translation in some
    language, and those that look like a phrase."""
    calls, word, field, text = [], "", "", None
    for match in TOKEN.finditer(code + ";"):
        token = match[0]
        if token.startswith(("//", "/*")):
            continue
        if token.startswith('"'):
            text = (text or "") + unescape(token[1:-1])
            continue
        if text:
            near = calls[-1] if calls else ""
            looks_shown = (guess and not NOT_SHOWN & {*calls[-3:]} and PHRASE.fullmatch(text)
                           and not NO_PHRASE.fullmatch(text))
            if field not in NO_TEXTS and (near in TRANSLATING or text in known or looks_shown):
                yield text
        text = None
        if token in "({[":
            calls.append(word)
        elif token in ")}]" and calls:
            calls.pop()
        field = word if token == "=" else ""
        if token != "::":
            word = token if re.match(r"\w", token) else ""


def keys_by_place():
    """Every key of the code, with the first file that shows it."""
    known = {entry.key for entry in entries("de")}
    never = set((LANGUAGES.parent / "untranslated.txt").read_text().split("\n")[1:])
    keys = {}
    for file in sorted([*CLIENT.rglob("*.[ch]*"), *(ROOT / "libs").rglob("*.[ch]*")], key=lambda file: ("ui" not in file.parts, file)):
        room = str(file.parent.relative_to(CLIENT if file.is_relative_to(CLIENT) else ROOT))
        if file.suffix not in (".h", ".cpp") or re.search(r"_(test|bench|fuzz)\.|testing|^demo/data|tracking_rules", f"{room}/{file.name}"):
            continue
        guess = any(f"{room}/{file.name}/".startswith(f"{showing}/") for showing in SHOWING_ROOMS)
        for key in keys_in(file.read_text(), guess, known):
            keys.setdefault(key, f"{room}/{file.name}")
    for key in emoji_tables.CATEGORIES:
        keys.setdefault(key, "text/emoji")
    return {key: place for key, place in keys.items() if one_line(key) not in never}


def translated(locale, keys):
    own = {entry.key for entry in entries(locale) + entries(LIKE.get(locale))}
    return {*keys} if locale in ENGLISH else own & {*keys}


def print_lacking(locale):
    keys = keys_by_place()
    NUMBERS.parent.mkdir(exist_ok=True)
    NUMBERS.write_text(json.dumps([*keys]))
    done, last_place = translated(locale, keys), None
    english = {entry.key: entry.lines[0] for entry in entries("en-US")}
    print(f"[forms: {' | '.join(forms_of(locale))}]")
    for number, (key, place) in enumerate(keys.items()):
        if key in done:
            continue
        if place != last_place:
            print(f"[{place}]")
        shown = f"   [shows as: {one_line(english[key])}]" if key in english else ""
        print(f"{number}{'#' if COUNT.search(key) else ''} {one_line(key)}{shown}")
        last_place = place


def entry_of(locale, key, typed):
    texts = [key] if typed == "=" else typed.replace("\\n", "\n").split(" | ")
    if len(texts) == 1 or " | " in key:
        before, after = re.match(r" *", key)[0], re.search(r" *$", key)[0]
        return Entry(key, [before + " | ".join(texts).strip(" ") + after])
    count = COUNT.search(key) or re.search(r"\{(n|count)\}", key) or re.search(r"\{(\w*)\}|$", key)
    forms = forms_of(locale) if len(texts) == len(forms_of(locale)) else ["other"] * len(texts)
    return Entry(key, [f"[{count[1]} {form}] {text}" for form, text in zip(forms, texts)])


def take(locale, lines):
    keys = json.loads(NUMBERS.read_text())
    translations, refused = entries(locale), 0
    for number, typed in (match.groups() for line in lines if (match := re.fullmatch(r"(\d+)#? (.+)", line.strip()))):
        entry = entry_of(locale, keys[int(number)], typed)
        if faults := [*entry.faults(locale)]:
            print(f"{number} {one_line(entry.key)}: {faults[0]}")
            refused += 1
        else:  # it stands behind the one that the code shows before it
            translations = [other for other in translations if other.key != entry.key]
            places = {other.key: place for place, other in enumerate(translations, 1)}
            translations.insert(next((places[key] for key in keys[int(number)::-1] if key in places), 0), entry)
    save(locale, translations)
    print(f"{locale}: {refused} refused, {len(keys) - len(translated(locale, keys))} lacking")


def tidy():
    keys = keys_by_place()
    for locale in LOCALES:
        if kept := [entry for entry in entries(locale) if entry.key in keys]:
            save(locale, kept)


def print_coverage():
    keys = keys_by_place()
    for locale in LOCALES:
        print(locale, len(translated(locale, keys)), "of", len(keys))


if __name__ == "__main__":
    match sys.argv[1:]:
        case ["pack", out]:
            pack(out)
        case ["coverage"]:
            print_coverage()
        case ["lacking", locale] if locale in LOCALES:
            print_lacking(locale)
        case ["take", locale] if locale in LOCALES:
            take(locale, sys.stdin)
        case ["tidy"]:
            tidy()
        case ["check"]:
            faults = check()
            print("\n".join(faults) or "every translation keeps its gaps")
            sys.exit(bool(faults))
        case _:
            sys.exit(__doc__)
