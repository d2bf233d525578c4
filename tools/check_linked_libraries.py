#!/usr/bin/env python3
"""The client doesn't link the libraries for calls, which are loaded with the first call. Their engine decodes no
video in the client, since strangers send it. Runs in the build folder."""
import re
import subprocess
import sys

OF_CALLS = ["opus", "openh264", "webrtc", "pipewire", "pulse", "crypto", "ssl", "avcodec", "avutil", "va", "xcb-shm",
            "xcb-composite", "xcb-damage", "xcb-randr", "xcb-xfixes"]


def readelf(option, file):
    return subprocess.run(["readelf", option, "--wide", file], capture_output=True, text=True, check=True).stdout


needed = re.findall(r"\(NEEDED\).*\[(.+)\]", readelf("--dynamic", "talverno"))
linked = [name for name in needed if re.match(rf"lib({'|'.join(OF_CALLS)})[-_.]", name)]
print(f"the client links {', '.join(linked) or 'nothing'} of what calls need")
decodes = "WelsCreateDecoder" in readelf("--dyn-syms", "libtalverno-voice.so")
print(f"the call engine {'decodes video' if decodes else 'leaves decoding video to others'}")
sys.exit(bool(linked) or not needed or decodes)
