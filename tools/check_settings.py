#!/usr/bin/env python3
"""Checks that every setting has an effect: some code outside the settings pages must read it."""
import re
import sys
from pathlib import Path

ROOT = Path(__file__).resolve().parent.parent
PREFS, PAGES, PLUGINS = "apps/client/local/prefs/", "apps/client/ui/settings/", "libs/plindor/plugins/"
UNREAD = {
    "macos_cameras": "only kept in the file",
    "detect_platform_accounts": "for the service's own clients",
}

code = {str(file.relative_to(ROOT)): file.read_text() for folder in ("apps", "libs")
        for file in (ROOT / folder).rglob("*.cpp") if not re.search(r"_(test|bench|fuzz)\.cpp$", file.name)}


def text_of(*folders, but_for=()):
    return "\n".join(text for name, text in code.items() if name.startswith(folders) and not name.startswith(but_for))


others = text_of("apps", "libs", but_for=(PREFS, PAGES))
applied = code[PREFS + "applied.cpp"]  # answers for some of them
settings = {member: rf"(\.|->|::){member}\b" for member in
            re.findall(r"field<&\w+::(\w+)>", text_of(PREFS))}
settings |= {key: rf'\bread_\w+_setting\([^;]*"{key}"|settings\["{key}"\]' for key in
             re.findall(r'(?:account_row\(app, ui, "[^"]*"|write_setting\(app), "(\w+)"', text_of(PAGES))}
settings |= {key: rf'(is_on|get_text|lists_id|device_icons)\([^;]*"{key}"' for key in
             re.findall(r'^    \{"(\w+)", "[^"]*",', text_of(PLUGINS), re.M)}

dead = [name for name, reader in settings.items()
        if name not in UNREAD and not re.search(reader, others) and not re.search(reader, applied)]
print("\n".join(f"nobody reads {name}" for name in dead) or f"each of {len(settings)} settings has a reader")
sys.exit(bool(dead))
