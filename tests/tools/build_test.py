#!/usr/bin/env python3
"""A checkout that was copied, moved or reached through a link builds its own sources, whatever its folder is called."""
import shutil
import subprocess
import tempfile
from pathlib import Path

TOOL = Path(__file__).resolve().parents[2] / "tools" / "build"
PROJECT = """
cmake_minimum_required(VERSION 3.25)
project(Small NONE)
add_custom_target(small COMMAND ${CMAKE_COMMAND} -E copy ${CMAKE_SOURCE_DIR}/source built VERBATIM)
"""


def check(folder, source):
    (folder / "source").write_text(source)
    subprocess.run([folder / "tools" / "build", "build/small", "", "small"], check=True)
    built = (folder / "build" / "small" / "built").read_text()
    assert built == source, f"{folder.name} built {built!r}, not {source!r}"


with tempfile.TemporaryDirectory() as top:
    first, copied, moved, link = (Path(top, name) for name in ("first", "first (1)", "A & B", "link"))
    (first / "tools").mkdir(parents=True)
    shutil.copy(TOOL, first / "tools")
    (first / "tools" / "packages.txt").touch()
    (first / "CMakeLists.txt").write_text(PROJECT)
    check(first, "one")
    shutil.copytree(first, copied)
    check(copied, "two")
    copied.rename(moved)
    check(moved, "three")
    link.symlink_to(moved)
    check(link, "four")
