#!/usr/bin/env python3
"""Tests an installation in an empty home folder: it is installed, started, offered bad releases, updated and removed.
The release site is an https server on this machine. Runs in the build folder."""
import hashlib
import http.server
import json
import os
import shutil
import ssl
import subprocess
import tempfile
import threading
import time
from contextlib import contextmanager, suppress
from pathlib import Path

subprocess.run(["ninja", "--quiet", "installer"], check=True)
SETUP = max(Path().glob("TalVernoSetup-*.run"), key=os.path.getmtime).resolve()
NEXT = "TalVernoSetup-99.0.run"
DOWNLOADS = "/us/it/releases/download/v99.0/"


class Site(http.server.BaseHTTPRequestHandler):
    files = {}
    missing_bytes = 0  # of the installer, which is announced whole

    def do_GET(self):
        if self.path.startswith(DOWNLOADS):  # as the real one, it keeps its files elsewhere
            self.send_response(302)
            self.send_header("Location", self.path.replace(DOWNLOADS, "/storage/"))
            body = b"moved"
        else:
            self.send_response(200)
            body = self.files[self.path]
        self.send_header("Content-Length", len(body))
        self.end_headers()
        self.wfile.write(body[:len(body) - self.missing_bytes] if self.path == "/storage/" + NEXT else body)

    def log_message(self, *_):
        pass


def start_site(folder):
    subprocess.run(["openssl", "req", "-x509", "-newkey", "ed25519", "-nodes", "-subj", "/CN=site", "-addext",
                    "subjectAltName=IP:127.0.0.1", "-keyout", "key.pem", "-out", "site.pem"],
                   cwd=folder, check=True, capture_output=True)
    tls = ssl.SSLContext(ssl.PROTOCOL_TLS_SERVER)
    tls.load_cert_chain(folder / "site.pem", folder / "key.pem")
    server = http.server.ThreadingHTTPServer(("127.0.0.1", 0), Site)
    server.socket = tls.wrap_socket(server.socket, server_side=True)
    threading.Thread(target=server.serve_forever, daemon=True).start()
    return f"https://127.0.0.1:{server.server_port}"


def publish(site, installer, checksum_of=None, missing_bytes=0):
    assets = [{"name": name, "browser_download_url": site + DOWNLOADS + name} for name in (NEXT, NEXT + ".sha256")]
    digest = hashlib.sha256(checksum_of or installer).hexdigest().upper()
    Site.missing_bytes = missing_bytes
    Site.files = {"/repos/us/it/releases/latest": json.dumps({"tag_name": "v99.0", "assets": assets}).encode(),
                  f"/storage/{NEXT}": installer, f"/storage/{NEXT}.sha256": f"{digest}  {NEXT}\n".encode()}


@contextmanager
def running(*command, **options):
    with subprocess.Popen(command, **options) as process:
        try:
            yield process
        finally:
            process.kill()


def await_log(home, client, text, meanwhile=lambda: time.sleep(0.05)):
    end, log = time.monotonic() + 60, ""
    while text not in log:
        assert client.poll() is None and time.monotonic() < end, f"no '{text}' in:\n{log}"
        meanwhile()
        with suppress(FileNotFoundError):  # a start sets the last one aside
            log = (home / ".config/talverno/talverno.log").read_text(errors="replace")


def open_login_page(home, program, env):
    """The installed client finds its web view helper."""
    Site.files = {"/login": b"<!doctype html>"}
    pages = http.server.ThreadingHTTPServer(("127.0.0.1", 0), Site)
    threading.Thread(target=pages.serve_forever, daemon=True).start()

    def click_below_form():  # "Log In with Discord" is the lowest control on the right
        for y in range(700, 500, -12):
            subprocess.run(f"xdotool search --name TalVerno mousemove --window %1 770 {y} click 1".split(), env=env)

    with running(program, env=env | {"TALVERNO_WEB_STAND_IN": f"http://127.0.0.1:{pages.server_port}"}) as client:
        await_log(home, client, "login page: page loaded: /login", meanwhile=click_below_form)


def installer_of(commands, top):
    """An installer with the program that these commands make."""
    with tempfile.TemporaryDirectory(dir=top) as folder:
        subprocess.run(["sh", "-ec", commands], cwd=folder, check=True)
        packed = subprocess.check_output("tar -cz talverno packages.txt".split(), cwd=folder)
    script, end, _ = SETUP.read_bytes().partition(b"\nexit 0\n")
    return script + end + packed


def make_way(folder, env, top):
    """A version that crashes at its start twice is replaced by the one before it."""
    working = (folder / "talverno").resolve()
    subprocess.run([SETUP, "/S", "--dir", folder], env=env, check=True)
    crash = top / "crash.so"
    subprocess.run(f"clang-19 -shared -fPIC -x c - -o {crash}".split(), check=True, text=True,
                   input="#include <stdlib.h>\nvoid* SDL_CreateWindow() { abort(); }")
    for _ in range(2):
        assert (folder / "talverno").resolve() != working
        assert subprocess.run([folder / "talverno", "--demo"], env=env | {"LD_PRELOAD": crash}, timeout=60,
                              capture_output=True).returncode
    with running(folder / "talverno", "--demo", env=env) as client:
        await_log(top / "home", client, "window up")
        assert Path(f"/proc/{client.pid}/exe").resolve() == working == (folder / "talverno").resolve()


def press_often(home, folder, env):
    """Starting a new version several times at once doesn't count as crashes: each start only replaces the last one."""
    subprocess.run([SETUP, "/S", "--dir", folder], env=env, check=True)
    version = (folder / "talverno").resolve()
    presses = []
    try:
        for _ in range(5):
            presses.append(subprocess.Popen([folder / "talverno", "--demo"], env=env))
            time.sleep(0.05)
        while sum(press.poll() is None for press in presses) > 1:
            time.sleep(0.05)
        last = next(press for press in presses if press.poll() is None)
        await_log(home, last, "window up")
        assert Path(f"/proc/{last.pid}/exe").resolve() == version
    finally:
        for press in presses:
            press.kill()
            press.wait()


def start_from_menu(home, program, env, top):
    """The menu finds the program. If that can't open a window, a message box says why."""
    stand_in, aside, told = top / "zenity", top / "aside", top / "told"
    stand_in.write_text(f'#!/bin/sh\necho "$@" >{told}\n')
    stand_in.chmod(0o755)
    program.rename(aside)
    for code, reason in [(127, "libraries are missing"), (3, "the graphics driver doesn't work")]:
        program.write_text(f"#!/bin/sh\nexit {code}\n")
        program.chmod(0o755)
        subprocess.run(["gio", "launch", home / ".local/share/applications/talverno.desktop"],
                       env=env | {"PATH": f"{top}:{env['PATH']}"}, check=True)
        end = time.monotonic() + 60
        while not (told.exists() and reason in told.read_text()):
            assert time.monotonic() < end, f"the menu doesn't tell that {reason}"
            time.sleep(0.05)
    aside.rename(program)


def traces(home):
    return [str(path) for path in home.rglob("*") if "talverno" in path.name.lower()]


def live(top, display):
    home, site = top / "home", start_site(top)
    (top / "run").mkdir()
    home.mkdir()
    env = {"HOME": home, "PATH": os.environ["PATH"], "DISPLAY": display, "XDG_RUNTIME_DIR": top / "run",
           "SSL_CERT_FILE": top / "site.pem", "DBUS_SESSION_BUS_ADDRESS": "disabled:"}
    folder = home / "my $programs" / "chat"
    users_own = folder / "talverno.old"
    users_own.mkdir(parents=True)
    (users_own / "notes").mkdir()
    without_menu = env | {"XDG_DATA_HOME": "/dev/null/none"}
    said = subprocess.check_output([SETUP, "--dir", folder], env=without_menu, text=True, stderr=subprocess.DEVNULL)
    assert said.endswith(f"is installed. Start it as {folder}/talverno\n"), said
    subprocess.run([SETUP, "/S", "--dir", folder], env=env, check=True)
    for made in ("applications/talverno.desktop", "icons/hicolor/48x48/apps/talverno.png", "talverno.installation"):
        assert (home / ".local/share" / made).is_file(), made
    current = folder / "talverno.versions/current"
    assert (current / "licences/fonts-inter.txt").is_file()
    assert "libc.so.6 libc6\n" in (current / "packages.txt").read_text()
    start_from_menu(home, current.resolve() / "talverno", env, top)
    open_login_page(home, folder / "talverno", env)

    # Only the version that was installed first has this file, so it distinguishes the two.
    site_file = current / "release-site.json"
    site_file.write_text(json.dumps({"api": site, "web": site, "repository": "us/it", "first_check_after": 0}))
    genuine, forged = SETUP.read_bytes(), f"#!/bin/sh\ntouch {top}/forged\n".encode()
    abandoned = home / ".cache/talverno/update-before"
    abandoned.mkdir(parents=True)
    (abandoned / "TalVernoSetup.run").touch()
    broken = installer_of("echo 'echo no screen >&2; exit 1' >talverno; chmod +x talverno; touch packages.txt", top)
    lacking = installer_of("""clang-19 -shared -x c /dev/null -o libnone.so.9
        echo 'int main() {}' | clang-19 -x c - -Wl,--no-as-needed -L. -l:libnone.so.9 -o talverno
        echo libnone.so.9 libnone9 >packages.txt""", top)
    for release, refusal in [(dict(installer=forged, checksum_of=genuine), "its checksum doesn't match"),
                             (dict(installer=genuine, missing_bytes=1000), "Couldn't download TalVerno 99.0"),
                             (dict(installer=genuine[:-100000]), "wasn't installed: the installer is damaged"),
                             (dict(installer=broken), "wasn't installed: it can't start here: no screen"),
                             (dict(installer=lacking), "wasn't installed: it needs the packages libnone9 of Debian")]:
        publish(site, **release)
        with running(folder / "talverno", "--demo", env=env) as client:
            await_log(home, client, refusal)
        assert site in site_file.read_text() and not (top / "forged").exists(), refusal
        assert not [*home.rglob("*.run")] and len([*current.parent.iterdir()]) == 3, refusal

    publish(site, genuine)
    for file, text, reason in [(home / ".config/talverno/auto-update", "0", "updates are switched off"),
                               (current.parent / "failed", "99.0", "that version couldn't start")]:
        file.write_text(text)
        with running(folder / "talverno", "--demo", env=env) as client:
            await_log(home, client, "window up")
            time.sleep(1)
            assert "updater: downloading" not in (home / ".config/talverno/talverno.log").read_text(), reason
        file.unlink()
    with running(folder / "talverno", "--demo", env=env) as old:
        await_log(home, old, "TalVerno 99.0 is installed and starts next time")
        assert site not in site_file.read_text()
        subprocess.run([SETUP, "/S", "--dir", folder], env=env, check=True)
        assert Path(f"/proc/{old.pid}/exe").resolve().with_name("libtalverno-voice.so").is_file(), "its own modules"
        with running(folder / "talverno", "--demo", env=env) as new:
            assert old.wait(30) == 0, "the new version takes over"
            await_log(home, new, "window up")
            press_often(home, folder, env)
            make_way(folder, env, top)
            subprocess.run([folder / "talverno-uninstall", "/s"], env=env, check=True)
            new.wait(10)
    assert [*folder.rglob("*")] == [users_own, users_own / "notes"]
    shutil.rmtree(folder)
    assert (home / ".config/talverno").is_dir() and not traces(home / ".local/share")

    subprocess.run([SETUP, "/S"], env=env, check=True)
    (home / ".config/talverno-test").mkdir()  # a test window's copy of the settings
    folder = home / ".local/share/talverno"
    uninstall = [folder / "talverno-uninstall", "/S", "--delete-data"]
    folder.chmod(0o555)
    as_a_user = ["setpriv", "--bounding-set=-dac_override"] if os.getuid() == 0 else []
    assert subprocess.run(as_a_user + uninstall, env=env).returncode == 1
    assert (home / ".config/talverno").is_dir(), "an installation that stays keeps its settings"
    folder.chmod(0o755)
    subprocess.run(uninstall, env=env, check=True)
    assert not traces(top), traces(top)


@contextmanager
def screen():
    with running(Path(__file__).with_name("x_server"), "-noreset", text=True, stdout=subprocess.PIPE) as server:
        yield ":" + server.stdout.readline().strip()
        server.terminate()  # so that it removes its socket
        server.wait()


if __name__ == "__main__":
    with tempfile.TemporaryDirectory() as top, screen() as display:
        live(Path(top), display)
    print("installed, updated and removed")
