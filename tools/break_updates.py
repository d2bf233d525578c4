#!/usr/bin/env python3
"""Interrupts updates at random moments and starts the client that is left: break_updates.py [KILLS] [POWER CUTS]
Every fifth time, an update installs a client that crashes at its start, which the one before it must replace.
The installation is on a file system of its own, so that a power cut can be simulated. That needs root."""
import fcntl
import os
import random
import signal
import struct
import subprocess
import sys
import tempfile
import time
from contextlib import contextmanager, suppress
from pathlib import Path

os.chdir(Path(__file__).parent.parent / "build")
from check_installation import SETUP, await_log, make_way, running, screen  # noqa: E402

SHUT_DOWN, WITHOUT_FLUSHING = 0x8004587D, struct.pack("I", 2)  # ext4's


class Disk:
    def __init__(self, top):
        self.image, self.home = top / "disk", top / "home"
        self.home.mkdir()
        subprocess.run(["truncate", "-s", "2G", self.image], check=True)
        subprocess.run(["mkfs.ext4", "-q", self.image], check=True)

    def mount(self):
        subprocess.run(["mount", "-o", "loop", self.image, self.home], check=True)

    def unmount(self):
        while subprocess.run(["umount", self.home], capture_output=True).returncode:
            time.sleep(0.1)  # what was killed is still ending

    def cut_power(self):
        folder = os.open(self.home, os.O_RDONLY)
        fcntl.ioctl(folder, SHUT_DOWN, WITHOUT_FLUSHING)
        os.close(folder)


@contextmanager
def update(folder, env, seconds):
    with subprocess.Popen([SETUP, "/S", "--dir", folder], env=env, start_new_session=True,
                          stderr=subprocess.DEVNULL) as installer:
        time.sleep(seconds)
        yield
        with suppress(ProcessLookupError):
            os.killpg(installer.pid, signal.SIGKILL)


def start(folder, home, env):
    (home / ".config/talverno/talverno.log").unlink(missing_ok=True)
    with running(folder / "talverno", "--demo", env=env, stderr=subprocess.DEVNULL) as client:
        await_log(home, client, "window up")


def main(kills, cuts):
    with tempfile.TemporaryDirectory() as top, screen() as display:
        disk = Disk(Path(top))
        (disk.home.parent / "run").mkdir()
        home, folder = disk.home, disk.home / "programs"
        env = {"HOME": home, "PATH": os.environ["PATH"], "DISPLAY": display, "XDG_RUNTIME_DIR": Path(top) / "run",
               "DBUS_SESSION_BUS_ADDRESS": "disabled:"}
        disk.mount()
        try:
            began = time.monotonic()
            subprocess.run([SETUP, "/S", "--dir", folder], env=env, check=True)
            takes = time.monotonic() - began
            for turn in range(kills + cuts):
                before = (folder / "talverno").resolve()
                if turn < kills:
                    with update(folder, env, random.uniform(0, 1.1 * takes)):
                        pass
                else:
                    with update(folder, env, random.uniform(0, takes + random.choice([0, 30]))):
                        disk.cut_power()
                    disk.unmount()
                    disk.mount()
                start(folder, home, env)
                left = "the old" if (folder / "talverno").resolve() == before else "the new"
                if turn % 5 == 4:
                    make_way(folder, env, Path(top))
                print(f"{'kill' if turn < kills else 'power cut'} {turn + 1}: {left} version starts", flush=True)
        finally:
            disk.unmount()


main(*(int(count) for count in (sys.argv[1:] + ["100", "20"][len(sys.argv) - 1:])))
