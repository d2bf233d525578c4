#!/usr/bin/env python3
"""The client doesn't link the libraries for calls, which are loaded with the first call. Runs in the build folder."""
import re
import subprocess
import sys

OF_CALLS = ["opus", "openh264", "webrtc", "pipewire", "pulse", "crypto", "ssl", "avcodec", "avutil", "va", "xcb-shm",
            "xcb-composite", "xcb-damage", "xcb-randr", "xcb-xfixes"]

dynamic = subprocess.run(["readelf", "--dynamic", "talverno"], capture_output=True, text=True, check=True).stdout
needed = re.findall(r"\(NEEDED\).*\[(.+)\]", dynamic)
linked = [name for name in needed if re.match(rf"lib({'|'.join(OF_CALLS)})[-_.]", name)]
print(f"the client links {', '.join(linked) or 'nothing'} of what calls need")
sys.exit(bool(linked) or not needed)
