#!/usr/bin/env python3
"""A player goes on with his kingdom on a second machine, and the first one then takes over what he did there.

The kingdom is older than the server: the backend inside the game has had it today.

Usage: two_machines_test.py PATH_OF_WAINWRIGHT PATH_OF_WAINWRIGHT_SERVER
"""
import re
import subprocess
import sys
import tempfile
from pathlib import Path

GAME, SERVER = sys.argv[1:]
STORED, LOADED = r"Server saved game with vcode (\w+)", r"Storing version ID in savegame: (\w+)"

UPLOAD = """
wait films
show SaveSlotListView
wait send
wait 0.5
tap send
wait 100
"""
# What is new stands open at the first visit.
OPEN_ACCOUNT = """
wait 1
show SettingsView
wait 0.5
tap SettingsView/header/close
wait 0.5
show SettingsView
wait signIn
wait 0.5
tap signIn
wait key
wait 0.5
"""
COPY = OPEN_ACCOUNT + """
tap copy
wait 100
"""
SIGN_IN = OPEN_ACCOUNT + """
tap key
wait 0.2
type {line}
wait 0.2
tap use
wait 100
"""


def play(folder, script, *options, until):
    """Plays until the game says so, ends it, and answers what the last text in brackets found."""
    (folder / "script").write_text(script)
    game = subprocess.Popen([GAME, "--headless", "--data", folder, "--script", folder / "script", *options],
                            stdout=subprocess.PIPE, stderr=subprocess.STDOUT, text=True)
    told, found = "", None
    for line in game.stdout:
        told += line
        if not found and (found := re.search(until, line)):
            game.terminate()
    assert game.wait() == 0 and found and "exception: " not in told, told
    return found[1]


def main(folder):
    first, second, backend = (folder / name for name in ("first", "second", "server"))
    for each in (first, second):
        each.mkdir()
    server = subprocess.Popen([SERVER, "--port", "0", "--data", backend], stdout=subprocess.PIPE, text=True)
    try:
        while not (address := re.search("'(https:.*)'", server.stdout.readline())):
            assert server.poll() is None, "the server does not start"
        play(first, UPLOAD, "--kingdom", "20", until=STORED)
        stored = play(first, COPY, "--server", address[1], until=STORED)
        key = re.search("Secret=([0-9a-f]{32})", (first / "secrets").read_text())[1]

        play(second, UPLOAD, "--kingdom", "6", until=STORED)
        taken = play(second, SIGN_IN.format(line=f"{key}@{address[1]}"), until=LOADED)
        assert taken == stored, f"{taken} instead of {stored}"
        later = play(second, UPLOAD, until=STORED)
        taken = play(first, "wait 100", until=LOADED)
        assert taken == later, f"{taken} instead of {later}"
    finally:
        server.terminate()
    assert server.wait() == 0


with tempfile.TemporaryDirectory() as name:
    main(Path(name))
