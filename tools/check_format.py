#!/usr/bin/env python3
"""Checks that every C++ file is formatted by clang-format. To format one: clang-format-19 -i FILE"""
import subprocess
import sys
from concurrent.futures import ThreadPoolExecutor
from pathlib import Path

ROOT = Path(__file__).resolve().parent.parent
files = [str(file.relative_to(ROOT)) for folder in ("libs", "apps", "cmake") for file in (ROOT / folder).rglob("*")
         if file.suffix in (".h", ".cpp")]


def complaints(batch):
    return subprocess.run(["clang-format-19", "--dry-run", "--ferror-limit=1", *batch], cwd=ROOT, text=True,
                          stderr=subprocess.PIPE, check=True).stderr


with ThreadPoolExecutor(4) as pool:
    found = "".join(pool.map(complaints, [files[start:start + 50] for start in range(0, len(files), 50)]))
print(found or "every file is formatted")
sys.exit(bool(found))
