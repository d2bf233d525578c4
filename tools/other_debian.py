#!/usr/bin/env python3
"""Compiles against the headers of the other Debian, those of 13 on a Debian 12 and the reverse, without making
anything: tools/other_debian.py [FILE or FOLDER...], else all of libs/, which takes a minute. The first run fetches these
headers, 90 MB, and takes 600 MB of the disk. It follows the last tools/build."""
import json
import os
import re
import subprocess
import sys
from concurrent.futures import ThreadPoolExecutor
from pathlib import Path

TOP = Path(__file__).resolve().parent.parent
SUITE = "trixie" if Path("/etc/debian_version").read_text().startswith("12") else "bookworm"
STORE = Path.home() / ".cache/talverno-build" / SUITE
PRECOMPILED = STORE / "std.pch"


def fetch_headers():
    """Apt with lists of its own, for a system on which nothing is installed."""
    apt = STORE / "apt"
    (apt / "lists/partial").mkdir(parents=True, exist_ok=True)
    (apt / "status").touch()
    mirrors = subprocess.check_output(["apt-get", "indextargets", "--format=$(REPO_URI)", "Label: Debian"], text=True)
    mirror = (mirrors.split() or ["http://deb.debian.org/debian/"])[0]  # before its first update, apt names none
    (apt / "sources.list").write_text(
        f"deb [signed-by=/usr/share/keyrings/debian-archive-keyring.gpg] {mirror} {SUITE} main\n")
    places = {"State": apt, "State::status": apt / "status", "Cache": apt, "Etc::sourceparts": "-",
              "Etc::sourcelist": apt / "sources.list"}
    options = [f"-oDir::{name}={place}" for name, place in places.items()] + ["-oAPT::Sandbox::User=root"]

    def ask(*words):
        return subprocess.run(["apt-get", *options, *words], cwd=apt, check=True, capture_output=True, text=True).stdout

    ask("update")
    listed = re.sub("#.*", "", (TOP / "tools/packages.txt").read_text()).split()
    wanted = ["g++", "wabt"] + [name for name in listed if "-dev" in name]
    needed = re.findall(r"^Inst (\S+-dev|wabt) ", ask("satisfy", "-s", "--no-install-recommends", ", ".join(wanted)), re.M)
    ask("download", *needed)
    for package in apt.glob("*.deb"):
        subprocess.run(["dpkg", "-x", package, STORE], check=True)
        package.unlink()
    (STORE / "complete").touch()


def compile_there(step, what=""):
    command = step["command"].split(" -o ")[0]
    command = re.sub(r"(-I|-isystem )/usr/", rf"\1{STORE}/usr/", command)
    command = re.sub(r" -include-pch \S+", "", command) + f" --sysroot={STORE}"
    # The only library whose folder has another name there.
    command += "".join(f" -isystem {folder}" for folder in STORE.glob("usr/include/webrtc?audio?processing*"))
    what = what or f"-include-pch {PRECOMPILED} -fsyntax-only {step['file']}"
    return subprocess.run(f"{command} {what}", shell=True, cwd=step["directory"]).returncode


if not (STORE / "complete").exists():
    print(f"Fetching the headers of Debian's {SUITE}")
    fetch_headers()
places = [Path(name).resolve() for name in sys.argv[1:]] or [TOP / "libs"]
steps = {step["file"]: step for step in json.loads((TOP / "build/compile_commands.json").read_text())
         if any(Path(step["file"]).is_relative_to(place) for place in places)}
assert steps, "The build knows no such file"
if compile_there(next(iter(steps.values())), f"-fpch-instantiate-templates -x c++-header {TOP}/cmake/std.h -o {PRECOMPILED}"):
    sys.exit(1)
with ThreadPoolExecutor(os.cpu_count()) as workers:
    failed = sum(map(bool, workers.map(compile_there, steps.values())))
print(f"{len(steps)} files compiled with the headers of Debian's {SUITE}, {failed} failed")
sys.exit(failed > 0)
