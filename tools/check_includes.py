#!/usr/bin/env python3
"""Which folder may include which others. A new entry in these tables should be a decision, not an accident."""
import re
import sys
from pathlib import Path

ROOT = Path(__file__).resolve().parent.parent

# Library -> the libraries whose headers it may include, beside its own.
LIBRARIES = {
    "base": [],
    "platform": ["base"],
    "net": ["base"],
    "imaging": ["base"],
    "media_files": ["base", "imaging"],
    "drawcore": ["base", "toolkit/types.h"],
    "glpainter": ["base", "drawcore", "toolkit/types.h"],
    "toolkit": ["base", "drawcore", "glpainter"],
    "shellglue": ["base", "imaging", "drawcore", "toolkit", "platform"],
    "appshell": ["base", "drawcore", "glpainter", "toolkit", "shellglue", "platform"],
    "discord": ["base", "net"],
    "plindor": ["base", "discord/model"],
    "voice": ["base", "net", "platform"],
}
EVERY_LIBRARY = list(LIBRARIES)

# Headers of discord and voice that contain only records and handles.
RECORDS = ["base", "discord/model", "discord/commerce", "discord/routes", "discord/api/error.h", "discord/api/method.h",
           "discord/gateway/report.h", "discord/settings_proto/user_settings.h", "discord/spotify/player.h",
           "voice/call"]
LOWER_ROOMS = ["text", "local", "store", "style", "media"]
BACKEND_DOORS = ["backend/link.h", "backend/commands", "backend/events"]

# Room of the client -> what it may include, beside its own folder.
ROOMS = {
    "text": EVERY_LIBRARY + ["local/prefs"],
    "local": EVERY_LIBRARY,
    "store": EVERY_LIBRARY + ["local/prefs", "text/format/local_time.h"],
    "style": EVERY_LIBRARY + ["local/prefs", "text/i18n.h"],
    "media": EVERY_LIBRARY + ["local/prefs", "text/emoji", "text/i18n.h"],
    "backend/link.h": RECORDS + ["backend/commands", "backend/events"],
    "backend/commands": RECORDS,
    "backend/events": RECORDS + ["backend/commands", "platform/secret_store.h"],
    "services": EVERY_LIBRARY + LOWER_ROOMS + BACKEND_DOORS,
    "backend": [e for e in EVERY_LIBRARY if e != "toolkit"] + ["services", "text", "local", "store"],
    "backend/network_thread.cpp": ["net", "backend", "demo/run.h"],
    "demo": [e for e in EVERY_LIBRARY if e != "toolkit"] + ["services", "text", "local", "store", "backend"],
    "app": EVERY_LIBRARY + LOWER_ROOMS + BACKEND_DOORS + ["services"],
    "calls": EVERY_LIBRARY + LOWER_ROOMS + BACKEND_DOORS + ["services", "app"],
    "web": EVERY_LIBRARY + LOWER_ROOMS + BACKEND_DOORS + ["services", "app"],
    "ui/widgets": ["base", "drawcore", "toolkit", "discord/model", "style", "text", "media", "store", "local/prefs"],
    "ui": EVERY_LIBRARY + LOWER_ROOMS + BACKEND_DOORS + ["services", "app", "calls", "web"],
    "testing": EVERY_LIBRARY + LOWER_ROOMS + ["backend", "demo", "app", "calls", "services", "web", "main"],
    "testing/convergence": [""],  # whole clients, used as people use them
    "main": [""],
}

# The floors of ui, from the ground up: a room may include the rooms listed before it. What it wants from a later one is
# a wish (app/wishes/wish.h).
UI_FLOORS = [
    # Parts of every screen.
    "widgets", "context_menu", "settings_frame", "rich_text", "media_viewer", "connections",
    # Pickers and windows that need no other screen.
    "expression", "badges", "server_tag", "request_log", "process_viewer", "quick_switcher", "login", "warnings",
    # Dialogs about a server, and its menus.
    "server", "invite", "add_server", "app_directory", "boosts", "server_events", "guild_menu",
    # Parts of messages.
    "interactions", "embeds",
    # People.
    "spotify_player", "soundboard", "voice_menu", "profile", "friends", "moderation", "members", "group_dm", "accounts",
    # Writing and reading messages.
    "search", "compose_tools", "composer", "chat",
    # Pages in the middle of the window, and lists of messages beside it.
    "inbox", "forum", "call", "message_requests", "shop", "guild_pages",
    # The settings windows.
    "server_settings", "channel_settings", "settings",
    # The window itself.
    "sidebar", "shortcuts", "main_frame",
]

# The files of calls, from the ground up: a file may include the headers listed before it.
CALLS_FLOORS = [
    # What a call is, and what screens ask about it.
    "course", "entry", "audio_devices", "hotkey", "voice_call", "unseen_listeners", "last_call",
    # Its pictures and sounds.
    "golive/frame_textures", "golive/share_sources", "golive/stream_previews", "golive/streams", "preferences", "camera",
    # What the user does, and what the service reports.
    "connection", "golive/golive", "ringing", "dispatches",
]

for room, floors in {"ui": UI_FLOORS, "calls": CALLS_FLOORS}.items():
    ground = ROOMS.pop(room)
    for floor, name in enumerate(floors):
        ROOMS.setdefault(f"{room}/{name}", ground + [f"{room}/{lower}" for lower in floors[:floor]])

# Tests and benchmarks may use these everywhere.
TEST_DOORS = ["testing", "toolkit/testing.h", "discord/testing", "demo", "app", "main"]
# The call engine is a module, which the client must not link.
VOICE_DOORS = ["voice/call", "voice/video/h264_decoder.h"]
VOICE_TEST_DOORS = VOICE_DOORS + ["voice/testing"]

INCLUDE = re.compile(r'^\s*#include\s+"([^"]+)"', re.M)

# Requests are written only in libs/discord/routes. An API path is recognised by its first segment; the same words after
# a web address are a link.
ROUTES = "".join(file.read_text() for file in ROOT.glob("libs/discord/routes/*.cpp"))
API_PATH = re.compile(r'"/(%s)[/?"]' % "|".join(sorted(set(re.findall(r'path\(\s*"/([\w-]+)', ROUTES)))))
WEB_ADDRESS = re.compile(r"addresses::|base_url")
HAND_MADE_REQUEST = re.compile(r"json::(object|list)\(|\bHttpRequest\b")


def within(path, places):
    return any(place == "" or path == place or path.startswith((place + "/", place + ".")) for place in places)


def rule_of(path):
    """The longest name of a room that holds the file, and what that room may include."""
    names = [name for name in ROOMS if within(path, [name])]
    return max(names, key=len, default=None)


def request_faults(path, source):
    for number, line in enumerate(source.splitlines(), 1):
        code = re.sub(r"(^|\s)//.*", "", line)
        has_path = API_PATH.search(code) and not WEB_ADDRESS.search(code)
        if has_path or "routes/building.h" in code or (within(path, ["ui"]) and HAND_MADE_REQUEST.search(code)):
            yield f"{path}:{number}: paths and bodies of requests belong in libs/discord/routes"


def faults():
    for file in sorted([*ROOT.glob("libs/**/*.[ch]*"), *ROOT.glob("apps/client/**/*.[ch]*")]):
        if file.suffix not in (".h", ".cpp", ".hpp", ".c"):
            continue
        in_libs = file.is_relative_to(ROOT / "libs")
        path = str(file.relative_to(ROOT / ("libs" if in_libs else "apps/client")))
        proof = re.search(r"_(test|bench|fuzz)\.(cpp|h)$", path)
        source = file.read_text(errors="replace")
        if "<sdbus-c++/" in source and path != "platform/bus.h":
            yield f"{path}: the message bus differs between systems, which \"platform/bus.h\" evens out"
        if not in_libs and not proof and within(path, ["ui", "app", "backend", "calls"]):
            yield from request_faults(path, source)
        for included in INCLUDE.findall(source):
            if not (ROOT / "libs" / included).exists() and not (ROOT / "apps/client" / included).exists():
                if "/" in included:
                    continue  # made by the build
                yield f"{path}: \"{included}\" isn't written from the root"
            if in_libs:
                room = path.split("/")[0]
                allowed = LIBRARIES.get(room)
                own = [room]
            else:
                room = "main" if proof else rule_of(path)  # tests include everything, too
                allowed = ROOMS.get(room)
                own = [room] if room else []
            if allowed is None:
                yield f"{path}: no rule for this room"
                break
            voice_doors = VOICE_TEST_DOORS if proof or within(path, ["testing"]) else VOICE_DOORS
            if not in_libs and within(included, ["voice"]) and not within(included, voice_doors):
                yield f"{path}: the client may not include \"{included}\""
                continue
            if within(included, own + allowed) or (proof and within(included, TEST_DOORS)):
                continue
            yield f"{path}: {room} may not include \"{included}\""


found = list(faults())
print("\n".join(found) or "every include keeps to the table")
sys.exit(bool(found))
