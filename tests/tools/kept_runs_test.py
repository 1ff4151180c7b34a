#!/usr/bin/env python3
"""A mistake in a script costs no kingdom, and a night that a script has slept through is over at the next start.

Usage: kept_runs_test.py PATH_OF_WAINWRIGHT
"""
import re
import subprocess
import sys
import tempfile
from pathlib import Path

SLEEP = """
wait NextLand
wait 3
sleep 86400
wait FastForwardResultView
wait 1
tap okButton
wait 2
"""

with tempfile.TemporaryDirectory() as name:
    folder = Path(name)

    def play(script):
        (folder / "script").write_text(script)
        command = [sys.argv[1], "--headless", "--kingdom", "5", "--data", folder / "data",
                   "--events", folder / "events", "--script", folder / "script"]
        return subprocess.run(command, stderr=subprocess.PIPE, text=True, check=False).stderr

    log = play(f"wait NextLand\npicture {folder / 'data'}")
    assert "line 2: cannot write" in log, log
    for script in (SLEEP, "wait NextLand\nwait 3"):
        log = play(script)
        assert f"The game in {folder / 'data'} goes on" in log and "exception:" not in log, log
    # A busy machine may take a minute to start, but not a night.
    away = [float(seconds) for seconds in re.findall(r'"LeapTime":([-.\d]+)', (folder / "events").read_text())]
    assert max(away) > 86000 and min(away) > -3600 and sum(away) < 90000, away
