#!/usr/bin/env python3
"""A player signs in on a second machine, plays on the two in turns, and finds all that he did on both.

The kingdom is older than the server: the backend inside the game has had it today.

Usage: two_machines_test.py PATH_OF_WAINWRIGHT PATH_OF_WAINWRIGHT_SERVER
"""
import base64
import gzip
import json
import re
import subprocess
import sys
import tempfile
from pathlib import Path

GAME, SERVER = sys.argv[1:]
STORED = r"Server saved game with vcode (\w+)"
LOADED = r"Storing version ID in savegame: (\w+)(?s:.*?)Save written"

UPLOAD = """
wait films
show SaveSlotListView
wait send
wait 0.5
tap send
wait 1000
"""
# Who was away for a minute is welcomed back, and a busy machine may take as long to start. Else that view is empty.
COME_BACK = """
wait NextLand
wait 2
show FastForwardResultView
wait 0.5
tap okButton
wait 0.5
"""
# What is new stands open at the first visit.
TAP_SIGN_IN = COME_BACK + """
show SettingsView
wait 0.5
tap SettingsView/header/close
wait 0.5
show SettingsView
wait signIn
wait 0.5
tap signIn
"""
OPEN_ACCOUNT = TAP_SIGN_IN + """
wait key
wait 0.5
"""
COPY = OPEN_ACCOUNT + """
tap copy
wait 1000
"""
SIGN_IN = OPEN_ACCOUNT + """
tap key
wait 0.2
type {line}
wait 0.2
tap use
wait 1000
"""
CLAIM = COME_BACK + """
tap NextLand
wait ReallyClaimLandView
wait 1
tap ok
wait 2
"""


def stored(folder):
    save = re.search(rb" save2=(.*)", (folder / "preferences").read_bytes())[1]
    return gzip.decompress(base64.b64decode(save)).split(b"!###!")[0].decode()


def land(folder):
    """How many tiles the stored kingdom has."""
    save = json.loads(stored(folder))
    flag = next(part for entity in save["Data"] for part in entity if part.get("$type", "").endswith(".PlayerOwned"))
    return sum(part == flag or part.get("$ref") == flag["$id"] for entity in save["Data"] for part in entity)


def begin(folder, script, *options):
    (folder / "script").write_text(script)
    return subprocess.Popen([GAME, "--headless", "--data", folder, "--script", folder / "script", *options],
                            stdout=subprocess.PIPE, stderr=subprocess.STDOUT, text=True)


def listen(game, until):
    """Answers all that the game says, up to that text, and what it found."""
    told, found = "", None
    while not found and (line := game.stdout.readline()):
        told += line
        found = re.search(until, told)
    return told, found


def play(folder, script, *options, until):
    """Plays until the game says so, ends it, and answers what the last text in brackets found."""
    game = begin(folder, script, *options)
    told, found = listen(game, until)
    game.terminate()
    told += game.communicate()[0]
    assert game.returncode == 0 and found and "exception: " not in told, told
    return found[1]


def leave(folder, script, *options):
    """Plays a script to its end. All of it is sent then; there is no answer when a busy machine did not wait for it."""
    game = begin(folder, script, *options)
    told = game.communicate()[0]
    assert game.returncode == 0 and "[SaveGame]" in told and "exception: " not in told, told
    found = re.search(STORED, told)
    return found and found[1]


def main(folder):
    first, second, backend = (folder / name for name in ("first", "second", "server"))
    for each in (first, second):
        each.mkdir()
    server = subprocess.Popen([SERVER, "--port", "0", "--data", backend], stdout=subprocess.PIPE, text=True)
    try:
        while not (address := re.search("'(https:.*)'", server.stdout.readline())):
            assert server.poll() is None, "the server does not start"
        play(first, UPLOAD, "--kingdom", "20", until=STORED)
        sent = leave(first, "wait NextLand\nwait 6", "--server", address[1])
        assert not sent or f'"VersionId":"{sent}"' in stored(first), "the machine forgets what it sends at the end"
        copied = play(first, COPY, until=STORED)
        key = re.search("Secret=([0-9a-f]{32})", (first / "secrets").read_text())[1]

        play(second, UPLOAD, "--kingdom", "6", until=STORED)
        own = land(second)
        taken = play(second, SIGN_IN.format(line=f"{key}@{address[1]}"), until=LOADED)
        assert taken == copied, f"{taken} instead of {copied}"
        tiles = land(first)
        for turn, machine in enumerate((second, first, second, first), 1):
            if turn > 1:
                taken = play(machine, "wait 1000", until=LOADED)
                assert taken == sent, f"turn {turn}: {taken} instead of {sent}"
            sent = leave(machine, CLAIM) or play(machine, "wait 1000", until=STORED)
            assert f'"VersionId":"{sent}"' in stored(machine), f"turn {turn}: the machine forgets what it has sent"
            assert land(machine) == tiles + turn, f"turn {turn}: {land(machine)} tiles instead of {tiles + turn}"

        left_open = begin(first, "wait 1000")
        told = listen(left_open, "Login Result: Local")[0]
        play(second, "wait 1000", until=LOADED)
        later = leave(second, CLAIM) or play(second, "wait 1000", until=STORED)
        left_open.terminate()
        told += left_open.communicate()[0]
        assert left_open.returncode == 0 and not re.search(STORED, told), told
        taken = play(first, "wait 1000", until=LOADED)
        assert taken == later, f"{taken} instead of {later}"

        play(second, TAP_SIGN_IN + "wait 1000", until="(Auth Token Removed)")
        assert land(second) == own, f"{land(second)} tiles instead of its own {own}"
    finally:
        server.terminate()
    assert server.wait() == 0


with tempfile.TemporaryDirectory() as name:
    main(Path(name))
