"""Reads enums.txt and the component tables (game/entities/tables, their README describes the form), and finds every
fault in them before any code is made."""
import re
import sys
from pathlib import Path

# Values that members may hold, and how C++ calls them.
TYPES = {
    "bool": "bool", "int": "int", "uint": "uint32_t", "long": "int64_t", "float": "float", "double": "double",
    "string": "std::string", "any": "AnyValue", "void": "void", "list": "std::vector", "set": "OrderedSet",
    "map": "OrderedMap", "optional": "std::optional", "pair": "std::pair", "tuple": "std::tuple",
    "function": "std::function", "HexCoord": "HexCoord", "ResourceList": "ResourceList", "Grid2": "Grid2",
    "MyGridMap": "std::shared_ptr<const MyGridMap>", "HexPath": "std::shared_ptr<const std::vector<HexCoord>>",
    "Vector2": "engine::Vector2", "Vector3": "engine::Vector3",
    "DateTimeOffset": "engine::DateTimeOffset", "TimeSpan": "engine::TimeSpan", "Routine": "engine::Routine"}
# What `ref` and `own` may point to: entities, parts of the scene, and objects of later layers.
ENTITIES = {"GameEntity", "GameMetaStateEntity"}
SCENE = {"SceneObject", "HexCell3D", "CellLevelView", "CellStateView", "ClaimButtonView", "MapEditCellInfoView",
         "ResourceLinkButtonView"}
OBJECTS = {"IdleTimeCalculator", "UiScreenActiveConditionSystem", "FloodfillState", "CellStateChangeGroupObserver",
           "PathFinder", "EconomyResult", "SaveGame", "UnpackedSave", "MapResourceFileData"}

# What may stand behind a name, with the number of words that follow.
ON_CONTEXT = {"saved": 0, "view": 0, "text": 0}
ON_BLOCK = {"class": 1, "from": 1, "version": 1, "old": 2, "unsaved": 0, "unsaved-entity": 0, "text": 1, "view": 0, "struct": 1}
ON_MEMBER = {"key": 1, "index": 1, "default": 1, "unsaved": 0, "once-single": 0}
COMPONENTS = "component", "flag", "unique", "unique flag"
MOST_COMPONENTS = 128


class Tables:
    """All contexts by name, each with its marks and its blocks by name. `faults` names file and line of each fault."""

    def __init__(self, paths):
        self.faults = []
        self.enums = {}
        self.marks = {}
        self.blocks = {}
        for path in map(Path, paths):
            if path.suffix == ".components":
                self.read_context(path)
            else:
                self.read_enums(path)
        for context in self.blocks:
            self.check_context(context)

    def check(self, holds, where, text):
        if not holds:
            self.faults.append(f"{where}: {text}")
        return holds

    def lines(self, path):
        """Place, whether indented, and the fields between double spaces, without comments and empty lines."""
        for number, line in enumerate(path.read_text().splitlines(), 1):
            line, _, comment = line.partition("  #")
            if line.rstrip():
                yield f"{path}:{number}", line.startswith("    "), re.split("  +", line.strip()), comment.strip()

    def read_marks(self, where, fields, allowed):
        found = {}
        for field in fields:
            name, *words = field.split()
            self.check(allowed.get(name) == len(words), where, f"'{field}' cannot stand here")
            self.check(name not in found, where, f"'{name}' stands here twice")
            found[name] = words
        return found

    def read_enums(self, path):
        for where, indented, (field, *_), _ in self.lines(path):
            first, _, second = field.partition(" ")
            if indented:
                values.append(first)
            elif self.check(first in ("enum", "flags") and second not in self.enums, where, f"'{field}' cannot stand here"):
                values = self.enums[second] = []

    def read_context(self, path):
        context, block = path.stem, None
        blocks = self.blocks[context] = {}
        self.marks[context] = {}
        for where, indented, (field, *more), comment in self.lines(path):
            head, _, name = field.rpartition(" ")
            if head == "context":
                self.check(name == context, where, f"the file is called {path.name}")
                self.marks[context] = self.read_marks(where, more, ON_CONTEXT)
            elif indented and field.startswith("method "):
                if self.check(block is not None and field.endswith(")") and not more, where, "'method int GetTier()' is the form"):
                    block["methods"].append((field.removeprefix("method "), comment))
            elif indented:
                if not self.check(block is not None and head, where, "a member needs a component, a type and a name"):
                    continue
                self.check(name not in block["members"], where, f"{block['name']} has a second {name}")
                self.check(name != block["name"], where, "a member cannot be called like its component")
                marks = self.read_marks(where, more, ON_MEMBER)
                block["members"][name] = dict(name=name, type=head, where=where, comment=comment, marks=marks)
            elif self.check(head in COMPONENTS + ("record", "retired"), where, f"'{head}' is no kind of block"):
                self.check(name not in blocks, where, f"a second {name}")
                marks = self.read_marks(where, more, ON_BLOCK)
                block = dict(name=name, kind=head, where=where, comment=comment, members={}, methods=[], marks=marks)
                blocks[name] = block

    def components(self, context):
        """In index order."""
        return [block for block in self.blocks[context].values() if block["kind"] in COMPONENTS]

    def home(self, block):
        """Where the struct of a component comes from: itself, or the one of another context."""
        source = block["marks"].get("from")
        return self.blocks.get(source[0], {}).get(block["name"], block) if source else block

    def known(self, name):
        return name in TYPES or name in self.enums or any(name in blocks for blocks in self.blocks.values())

    def check_context(self, context):
        components = self.components(context)
        self.check(len(components) <= MOST_COMPONENTS, context, f"more than {MOST_COMPONENTS} components")
        for before, block in zip(components, components[1:]):
            first, second = (b["marks"].get("class", [""])[0].lower() for b in (before, block))
            self.check(first < second, block["where"], "not in the order of the class names")
        for block in self.blocks[context].values():
            self.check_block(block)

    def check_block(self, block):
        where, marks, name = block["where"], block["marks"], block["name"]
        if "from" in marks:
            home = self.home(block)
            self.check(home is not block and home["marks"].get("class") == marks.get("class"), where,
                       f"{marks['from'][0]} has no such component")
            self.check(not block["members"], where, "its members stand where it is from")
        else:
            others = [b for blocks in self.blocks.values() for b in blocks.values()
                      if b["name"] == name and b is not block and "from" not in b["marks"]]
            self.check(not others, where, f"{name} has a second meaning")
            self.check(bool(block["members"]) != ("flag" in block["kind"]), where, "flags, and only they, have no members")
        self.check(("class" in marks) != (block["kind"] == "record"), where, "components, and only they, have a class")
        if "class" in marks:
            last = marks["class"][0].split(".")[-1].removesuffix("Component")
            self.check(last == name, where, "name and class differ")
        if "old" in marks:
            self.check(any(marks["old"][1] in blocks for blocks in self.blocks.values()), where, "no such old record")
        keys = [member["marks"].get("key", [f'"{member["name"]}"'])[0] for member in block["members"].values()]
        self.check(len(keys) == len(set(keys)), where, "two members with one key")
        for member in block["members"].values():
            self.check_member(member)

    def check_member(self, member):
        where, marks = member["where"], member["marks"]
        for pointer, name in re.findall(r"(ref Group<|ref |own )?([\w:]+)", member["type"]):
            known = name in ENTITIES | SCENE | OBJECTS if pointer else self.known(name)
            self.check(known, where, f"unknown type {name}")
        if member["type"] in self.enums and "default" in marks:
            self.check(marks["default"][0] in self.enums[member["type"]], where, "unknown default")
        self.check(marks.get("index", ["one"])[0] in ("one", "many"), where, "an index finds one or many")


def read(paths):
    """The tables; prints every fault and ends the program when there is one."""
    tables = Tables(paths)
    if tables.faults:
        sys.exit("\n".join(tables.faults))
    return tables


if __name__ == "__main__":
    read(sys.argv[1:])
