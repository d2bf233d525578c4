"""Prints, for every C++ file of the client, the smallest precompiled header that has what the file includes:
"apps/client/ui/call/participants.cpp screens". So a changed record compiles only those files that use records.
cmake runs it. An outdated choice costs a little time and nothing else."""
import re
from functools import cache
from pathlib import Path

ROOT = Path(__file__).resolve().parent.parent
INCLUDE = re.compile(r'^#include "([^"]+)"', re.M)
RECORDS = ROOT / "libs/discord/model/message.h"
TOOLKIT = ROOT / "libs/toolkit/context.h"
APP = ROOT / "apps/client/app/app.h"


@cache
def included_by(file):
    paths = (ROOT / folder / name for name in INCLUDE.findall(file.read_text()) for folder in ("apps/client", "libs"))
    return [path for path in paths if path.exists()]


def all_under(file):
    seen, waiting = set(), [file]
    while waiting:
        for path in included_by(waiting.pop()):
            if path not in seen:
                seen.add(path)
                waiting.append(path)
    return seen


for file in sorted((ROOT / "apps/client").rglob("*.cpp")):
    under = all_under(file)
    uses_records, uses_toolkit = RECORDS in under, TOOLKIT in under or APP in under
    choice = {(True, True): "screens", (True, False): "records", (False, True): "toolkit", (False, False): "std"}
    print(file.relative_to(ROOT), choice[uses_records, uses_toolkit])
