#!/usr/bin/env python3
"""Names the Debian package of each library that the programs of a folder load from the system. The installer names
those that are missing."""
import re
import subprocess
import sys
from pathlib import Path

folder = Path(sys.argv[1])
programs = [folder / "talverno", *folder.glob("*.so")]
links = subprocess.run(["ldd", *programs], capture_output=True, text=True, check=True).stdout
files = {name: Path(file).resolve() for name, file in re.findall(r"(\S+) => (/\S+)", links)}
# Whole paths, since dpkg takes 15 seconds to search for patterns. It lists some files under their old place in /lib.
places = [place for file in files.values() for place in (str(file), str(file).removeprefix("/usr"))]
found = subprocess.run(["dpkg", "--search", *places], capture_output=True, text=True)
owners = {Path(file).name: owner for owner, file in re.findall(r"^([^:,\s]+)[^ ]*: (.+)", found.stdout, re.M)}
for name, file in sorted(files.items()):
    if file.name in owners:
        print(name, owners[file.name])
