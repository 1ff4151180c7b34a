#!/usr/bin/env python3
"""Writes the C++ header of all enumerations from their table. Usage: generate_enums.py enums.txt Enums.h

An enumeration `Owner::Name` belongs to the component Owner: it is called Owner_Name here, and the component's struct
names it Name.
"""
import sys

HEADER = """// Made from enums.txt. Do not edit.
#pragma once
#include <cstdint>

#include "game/lib/EnumNames.h"

namespace game {

"""
OPERATORS = """constexpr {0} operator|({0} a, {0} b) {{ return static_cast<{0}>(static_cast<uint32_t>(a) | static_cast<uint32_t>(b)); }}
constexpr {0} operator&({0} a, {0} b) {{ return static_cast<{0}>(static_cast<uint32_t>(a) & static_cast<uint32_t>(b)); }}
constexpr {0} operator~({0} a) {{ return static_cast<{0}>(~static_cast<uint32_t>(a)); }}
constexpr {0}& operator|=({0}& a, {0} b) {{ return a = a | b; }}
constexpr {0}& operator&=({0}& a, {0} b) {{ return a = a & b; }}
constexpr bool HasAll({0} flags, {0} asked) {{ return (flags & asked) == asked; }}
constexpr bool HasAny({0} flags, {0} asked) {{ return (flags & asked) != {0}{{}}; }}
"""


def read(path):
    enums = []
    for line in open(path):
        line, _, comment = line.rstrip().partition("  # ")
        if not line:
            continue
        first, second = line.split()
        if line.startswith("    "):
            enums[-1][2].append((first, second, comment))
        else:
            enums.append((first, second.replace("::", "_"), []))
    return enums


def write(enums):
    yield HEADER
    for kind, name, entries in enums:
        underlying = "uint32_t" if kind == "flags" else "int32_t"
        yield f"enum class {name} : {underlying} {{\n"
        for entry, value, comment in entries:
            yield f"    {entry} = {value}," + (f"  // {comment}\n" if comment else "\n")
        yield "};\n"
        if kind == "flags":
            yield OPERATORS.format(name)
        yield f"template <>\nstruct EnumNames<{name}> {{\n    static constexpr bool isFlags = {str(kind == 'flags').lower()};\n"
        yield f"    static constexpr EnumEntry<{name}> entries[] = {{\n"
        for entry, _, _ in entries:
            yield f'        {{{name}::{entry}, "{entry}"}},\n'
        yield "    };\n};\n\n"
    yield "}  // namespace game\n"


source, target = sys.argv[1:]
with open(target, "w") as out:
    out.writelines(write(read(source)))
