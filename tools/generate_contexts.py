#!/usr/bin/env python3
"""Writes the C++ of one context from the component tables.
Usage: generate_contexts.py enums.txt TABLES... OUTPUT

The name of OUTPUT says what to write:
    GameComponents.h  the structs
    GameContext.h     component indices, matchers, and the classes of the context and its entities
    GameContext.cpp   their bodies
"""
import re
import sys
from pathlib import Path

import component_tables
from component_tables import ENTITIES, OBJECTS, SCENE, TYPES

# What each context needs of its entities' class, compiled with the context.
COMPILED_ONCE = "Context", "Group", "Collector", "ReactiveSystem"
PLAIN = {"bool", "int", "uint", "long", "float", "double", "HexCoord", "Vector2", "Vector3", "DateTimeOffset"}


def lower(name):
    return name[0].lower() + name[1:]


def struct_of(block):
    """The C++ name of a block's struct. Inner ones are declared inside it, so theirs is the last word."""
    return block["marks"].get("struct", [block["name"].split("::")[-1]])[0]


class Writer:
    def __init__(self, tables, context):
        self.tables, self.context = tables, context
        self.blocks = tables.blocks[context]
        self.components = [dict(tables.home(block), kind=block["kind"], index=i, marks={**tables.home(block)["marks"], **block["marks"]})
                           for i, block in enumerate(tables.components(context))]
        self.entity = f"{context}Entity"
        self.is_saved = "saved" in tables.marks[context]

    # Types

    def cpp_type(self, text, members=()):
        """The C++ name of a table's type. A member called like its type hides it, so the type is qualified then."""
        def name(match):
            pointer, word = match.groups()
            if pointer == "ref Group<":
                return f"Group<{word}"
            if pointer == "ref " and word in ENTITIES:
                return f"EntityRef<{word}>"
            if pointer == "ref " and word in SCENE:
                return f"engine::Handle<{'engine::' if word == 'SceneObject' else ''}{word}>"
            if word in TYPES:
                return TYPES[word]
            word = word.replace("::", "_") if word in self.tables.enums else word
            word = f"game::{word}" if word in members else word
            return {"ref ": f"{word}*", "own ": f"std::shared_ptr<{word}>"}.get(pointer, word)

        made = re.sub(r"(ref Group<|ref |own )?([\w:]+)", name, text)
        return re.sub(r"(Group<\w+>)", r"\1*", made)

    def default(self, member):
        words = member["marks"].get("default")
        if not words:
            # Everything else starts empty by itself; with `{}`, each file that reads this would compile how.
            return "{}" if self.is_plain(member) or member["type"].startswith("ref ") else ""
        value = words[0]
        if value == "empty":
            return " = ResourceList{}.Copy()"
        if value.startswith("{"):
            return " = {" + re.sub(r'("\w+"):(\w+)', r"{\1, \2}", value) + "}"
        if member["type"] in self.tables.enums:
            return f" = {self.cpp_type(member['type'], {member['name']})}::{value}"
        return f" = {value}"

    def is_plain(self, member):
        return member["type"] in PLAIN or member["type"] in self.tables.enums

    # Structs

    def used_words(self, blocks):
        return {word for block in blocks for member in block["members"].values()
                for word in re.findall(r"[\w:]+", member["type"])}

    def own_blocks(self):
        """The structs of this context, each after those that it holds."""
        waiting = {name: block for name, block in self.blocks.items()
                   if "from" not in block["marks"] and "flag" not in block["kind"] and "::" not in name}
        while waiting:
            for name, block in list(waiting.items()):
                inner = [other for other in self.blocks.values() if other["name"].startswith(name + "::")]
                if not self.used_words([block, *inner]) & (waiting.keys() - {name}):
                    yield waiting.pop(name)

    def components_header(self):
        blocks = list(self.own_blocks())
        words = self.used_words(self.blocks.values())
        others = sorted({context for context, theirs in self.tables.blocks.items() if context != self.context
                         for word in words if word in theirs and "from" not in theirs[word]["marks"]}
                        | {block["marks"]["from"][0] for block in self.blocks.values() if "from" in block["marks"]})
        yield f"// Made from {self.context}.components. Do not edit.\n#pragma once\n"
        yield '#include "game/entities/Values.h"\n'
        yield from (f'#include "game/entities/{other}Components.h"\n' for other in others)
        yield "\nnamespace game {\n\n"
        yield from (f"class {name};\n" for name in sorted(words & (ENTITIES | SCENE - {"SceneObject"} | OBJECTS)))
        for block in blocks:
            yield from self.struct(block)
        yield "\n}  // namespace game\n"

    def struct(self, block, indent=""):
        name = block["name"]
        yield f"\n{indent}/// {block['comment'][0].upper()}{block['comment'][1:]}.\n" if block["comment"] else "\n"
        yield f"{indent}struct {struct_of(block)} {{\n"
        for enum in self.tables.enums:
            if enum.startswith(name + "::"):
                yield f"{indent}    using {enum.split('::')[1]} = {enum.replace('::', '_')};\n"
        for inner in self.blocks.values():
            if inner["name"].startswith(name + "::"):
                yield from self.struct(inner, indent + "    ")
        for member in block["members"].values():
            comment = f"  // {member['comment']}" if member["comment"] else ""
            yield f"{indent}    {self.cpp_type(member['type'], block['members'])} {member['name']}{self.default(member)};{comment}\n"
        if block["methods"]:
            yield "\n"
        for method, comment in block["methods"]:
            if comment:
                yield f"{indent}    /// {comment[0].upper()}{comment[1:]}.\n"
            yield f"{indent}    {method} const;\n"
        if name in self.keys():
            yield f"\n{indent}    friend bool operator==(const {struct_of(block)}&, const {struct_of(block)}&) = default;\n"
            yield f"{indent}    size_t Hash() const;\n"
        lists = self.lists(block)
        if lists:
            yield f"\n{indent}    void Unshare();\n"
        if self.is_stored(block):
            yield f"{indent}    void Describe(Schema& d);\n" if lists else f"\n{indent}    void Describe(Schema& d);\n"
        yield f"{indent}}};\n"

    def lists(self, block):
        return [member["name"] for member in block["members"].values() if self.holds_lists(member)]

    def holds_lists(self, member):
        """Whether there are resource lists in it: their entries are shared by copies."""
        words = re.findall(r"[\w:]+", member["type"])
        records = [blocks[word] for word in words for blocks in self.tables.blocks.values() if word in blocks]
        return "ResourceList" in words or any(
            self.holds_lists(inner) for record in records for inner in record["members"].values())

    def is_stored(self, block):
        return self.is_saved and not block["marks"].keys() & {"unsaved", "unsaved-entity"}

    def keys(self):
        """Records that maps use as keys, with the records inside them."""
        found = set()
        types = [member["type"] for blocks in self.tables.blocks.values() for block in blocks.values()
                 for member in block["members"].values()]
        for text in types:
            found |= set(re.findall(r"map<([\w:]+),", text))
        for name in [name for name in found if name in self.blocks]:
            found |= self.used_words([self.blocks[name]])
        return found

    # Entities and the context

    def parameters(self, block):
        return ", ".join(f"{self.cpp_type(member['type'])} new{member['name'][0].upper()}{member['name'][1:]}"
                         for member in block["members"].values())

    def arguments(self, block):
        def argument(member):
            name = f"new{member['name'][0].upper()}{member['name'][1:]}"
            return name if self.is_plain(member) else f"std::move({name})"
        return ", ".join(map(argument, block["members"].values()))

    def context_header(self):
        context, entity = self.context, self.entity
        yield f"// Made from {context}.components. Do not edit.\n#pragma once\n"
        yield f'#include "game/entities/{context}Components.h"\n#include "game/entities/ReactiveSystem.h"\n'
        yield f'#include "game/entities/framework/Context.h"\n\nnamespace game {{\n\nclass {entity};\n'
        kinds = sorted({kind for _, _, kind, _, _ in self.indexed()})
        yield from (f"template <class E, class Key>\nclass {kind};\n" for kind in kinds)
        yield "\n"

        yield f"struct {context}ComponentsLookup {{\n"
        yield from (f"    static constexpr int {c['name']} = {c['index']};\n" for c in self.components)
        yield f"    static constexpr int TotalComponents = {len(self.components)};\n}};\n\n"

        yield f"struct {context}Matcher : MatcherClass<{entity}> {{\n"
        yield from (f"    static constexpr Matcher<{entity}> {c['name']}{{{c['index']}}};\n" for c in self.components)
        yield "};\n\n"

        yield f"class {entity} final : public Entity {{\npublic:\n    static const ContextInfo& Info();\n"
        if "text" in self.tables.marks[context]:
            yield "    std::string ToString() const override;\n"
        for component in self.components:
            yield from self.flag(component) if "flag" in component["kind"] else self.accessors(component)
        yield "};\n\n"

        yield f"class {context}Context final : public Context<{entity}> {{\npublic:\n    {context}Context();\n"
        for component in self.components:
            if component["kind"] == "unique flag":
                yield from self.unique_flag(component)
            elif component["kind"] == "unique":
                yield from self.unique(component)
        indexed = list(self.indexed())
        if indexed:
            yield "\n"
        for component, member, kind, _, key in indexed:
            name, argument = component["name"], f"const {key}& {lower(member['name'])}"
            if kind == "EntityIndex":
                yield f"    const EntitySet<{entity}>& GetEntitiesWith{name}({argument}) const;\n"
            else:
                yield f"    {entity}* GetEntityWith{name}({argument}) const;\n"
        if indexed:
            yield "\nprivate:\n"
        for component, _, kind, _, key in indexed:
            yield f"    {kind}<{entity}, {key}>* {lower(component['name'])}Index_;\n"
        yield "};\n\n"
        yield from (f"extern template class {name}<{entity}>;\n" for name in COMPILED_ONCE)
        yield "\n}  // namespace game\n"

    def indexed(self):
        for component in self.components:
            for member in component["members"].values():
                if "index" in member["marks"]:
                    kind = {"one": "PrimaryEntityIndex", "many": "EntityIndex"}[member["marks"]["index"][0]]
                    yield component, member, kind, component["index"], self.cpp_type(member["type"])

    def flag(self, component):
        name, i = component["name"], component["index"]
        yield f"\n    bool is{name}() const {{ return HasComponent({i}); }}\n"
        yield f"    void is{name}(bool value) {{ SetFlag({i}, value); }}\n"

    def accessors(self, component):
        name, i = component["name"], component["index"]
        struct, parameters = f"game::{struct_of(component)}", self.parameters(component)
        yield f"\n    {struct}& {lower(name)}() const {{ return *static_cast<{struct}*>(GetComponent({i})); }}\n"
        yield f"    bool has{name}() const {{ return HasComponent({i}); }}\n"
        yield f"    {struct}& Create{name}() {{ return *static_cast<{struct}*>(CreateComponent({i})); }}\n"
        yield f"    void Add{name}({parameters});\n"
        yield f"    void Add{name}({struct}& component) {{ AddComponent({i}, &component); }}\n"
        yield f"    void Replace{name}({parameters});\n"
        yield f"    void Replace{name}({struct}& component) {{ ReplaceComponent({i}, &component); }}\n"
        yield f"    void Remove{name}() {{ RemoveComponent({i}); }}\n"

    def unique_flag(self, component):
        name, i = component["name"], component["index"]
        yield f"\n    {self.entity}* {lower(name)}Entity() {{ return GetSingleEntity({i}); }}\n"
        yield f"    bool is{name}() {{ return {lower(name)}Entity(); }}\n"
        yield f"    void is{name}(bool value) {{ SetUniqueFlag({i}, value); }}\n"

    def unique(self, component):
        name, i = component["name"], component["index"]
        struct, parameters = f"game::{struct_of(component)}", self.parameters(component)
        yield f"\n    {self.entity}* {lower(name)}Entity() {{ return GetSingleEntity({i}); }}\n"
        yield f"    {struct}& {lower(name)}() {{ return Holder({i}).{lower(name)}(); }}\n"
        yield f"    bool has{name}() {{ return {lower(name)}Entity(); }}\n"
        yield f"    {self.entity}* Set{name}({parameters});\n"
        yield f"    void Replace{name}({parameters});\n"
        yield f"    void Replace{name}({struct}& component) {{ Holder({i}).Replace{name}(component); }}\n"
        yield f"    void Remove{name}() {{ DestroyEntity({lower(name)}Entity()); }}\n"

    # Bodies

    def source(self):
        context, entity = self.context, self.entity
        yield f"// Made from {context}.components. Do not edit.\n"
        yield f'#include "game/entities/{context}Context.h"\n\n'
        yield '#include "game/entities/ComponentTexts.h"\n'
        if self.is_saved:
            yield '#include "game/entities/OldSaves.h"\n'
        yield '#include "game/entities/framework/Bodies.h"\n#include "game/entities/framework/EntityIndex.h"\n'
        if self.is_saved:
            yield '#include "game/lib/Schema.h"\n'
        yield '#include "game/lib/Text.h"\n\n'
        yield "namespace game {\n\n"
        yield from (f"template class {name}<{entity}>;\n" for name in COMPILED_ONCE)
        yield "\n"
        yield f"const ContextInfo& {entity}::Info() {{\n    static const ComponentInfo components[] = {{\n"
        for c in self.components:
            make = "FlagInfo" if "flag" in c["kind"] else f"InfoOf<game::{struct_of(c)}>"
            unique = ".Unique()" if "unique" in c["kind"] else ""
            yield f'        {make}("{c["name"]}", "{c["marks"]["class"][0]}"){unique}{self.text(c)}{self.saved(c)},\n'
        yield f'    }};\n    static const ContextInfo info{{"{context}", components}};\n    return info;\n}}\n'

        for c in self.components:
            if "flag" in c["kind"]:
                continue
            name, i, parameters, arguments = c["name"], c["index"], self.parameters(c), self.arguments(c)
            for verb in "Add", "Replace":
                yield f"\nvoid {entity}::{verb}{name}({parameters}) {{\n"
                yield f"    game::{struct_of(c)}& component = Create{name}();\n    component = {{{arguments}}};\n"
                yield f"    {verb}Component({i}, &component);\n}}\n"
            if c["kind"] != "unique":
                continue
            yield f"\n{entity}* {context}Context::Set{name}({parameters}) {{\n    {entity}* entity = CreateHolder({i});\n"
            yield f"    entity->Add{name}({arguments});\n    return entity;\n}}\n"
            yield f"\nvoid {context}Context::Replace{name}({parameters}) {{\n"
            yield f"    {entity}* entity = {lower(name)}Entity();\n    if (!entity) entity = CreateEntity();\n"
            yield f"    entity->Replace{name}({arguments});\n}}\n"

        for block in self.blocks.values():
            if "from" in block["marks"]:
                continue
            if block["name"] in self.keys():
                names = ", ".join(block["members"])
                yield f"\nsize_t {self.scoped(block)}::Hash() const {{ return KeyHash::Joined({names}); }}\n"
            if self.lists(block):
                lists = " ".join(f"game::Unshare({name});" for name in self.lists(block))
                yield f"\nvoid {self.scoped(block)}::Unshare() {{ {lists} }}\n"

        for block in self.blocks.values() if self.is_saved else ():
            if block["members"] and self.is_stored(block):
                yield from self.schema(block)

        yield f"\n{context}Context::{context}Context() {{\n"
        for component, member, kind, i, key in self.indexed():
            name = component["name"]
            yield f'    {lower(name)}Index_ = AddIndex<{kind}<{entity}, {key}>>(*this, "{name}", {i}, &KeyMember<&game::{struct_of(component)}::{member["name"]}>::Get);\n'
        yield "}\n"
        for component, member, kind, _, key in self.indexed():
            name = component["name"]
            result, find = (f"const EntitySet<{entity}>&", "GetEntities") if kind == "EntityIndex" else (f"{entity}*", "GetEntity")
            yield f"\n{result} {context}Context::{find}With{name}(const {key}& key) const {{\n"
            yield f"    return {lower(name)}Index_->{find}(key);\n}}\n"
        yield "\n}  // namespace game\n"

    # Texts and saves

    def text(self, component):
        """How a component reads in logs."""
        if "text" not in component["marks"]:
            return ""
        text, struct = component["marks"]["text"][0], f"As<game::{struct_of(component)}>(c)"
        if text == "own":
            return f".ReadsAs([](const void* c) {{ return TextOf({struct}); }})"
        members = list(component["members"].values())
        used = members[:len(set(re.findall(r"{(\d)", text)))]
        if not used:
            return f'.ReadsAs([](const void*) {{ return std::string("{text}"); }})'
        values = ", ".join(self.text_value(member, f"{struct}.{member['name']}") for member in used)
        return f'.ReadsAs([](const void* c) {{ return Format("{text}", {values}); }})'

    def text_value(self, member, value):
        if member["type"] == "bool":
            return f'{value} ? "True" : "False"'
        return f"game::ToString({value})" if member["type"] in self.tables.enums else value

    def saved(self, component):
        """How a component stands in saves."""
        marks = component["marks"]
        if "unsaved-entity" in marks:
            return ".KeepsEntityOutOfSaves()"
        if not self.is_stored(component):
            return ""
        if "flag" not in component["kind"]:
            return f".SavedAs(&SchemaOf<game::{struct_of(component)}>)"
        schema = f'Schema::OfFlag("{marks["class"][0]}", "{marks.get("version", [""])[0]}")'
        return f".SavedAs([]() -> const Schema& {{ static const Schema schema = {schema}; return schema; }})"

    def scoped(self, block):
        return "::".join([*block["name"].split("::")[:-1], struct_of(block)])

    def schema(self, block):
        marks = block["marks"]
        yield f"\nvoid {self.scoped(block)}::Describe(Schema& d) {{\n"
        if "class" in marks:
            yield f'    d.Class("{marks["class"][0]}");\n'
        if "version" in marks:
            yield f'    d.Version("{marks["version"][0]}");\n'
        if "old" in marks:
            version, old = marks["old"]
            yield f'    d.Old<{old}, {struct_of(block)}>("{version}", &FromOld);\n'
        for member in block["members"].values():
            if "unsaved" in member["marks"]:
                continue
            key = member["marks"].get("key", [f'"{member["name"]}"'])[0]
            yield f"    d{'.ListOrOne' if 'once-single' in member['marks'] else ''}({key}, {member['name']});\n"
        yield "}\n"


def main(*arguments):
    *sources, target = arguments
    tables = component_tables.read(sources)
    context, part = re.fullmatch(r"(\w+?)(Components\.h|Context\.h|Context\.cpp)", Path(target).name).groups()
    writer = Writer(tables, context)
    parts = {"Components.h": writer.components_header, "Context.h": writer.context_header, "Context.cpp": writer.source}
    text = "".join(parts[part]())
    # Files that stay the same are left alone, so that nothing is compiled again.
    if not Path(target).exists() or Path(target).read_text() != text:
        Path(target).write_text(text)


main(*sys.argv[1:])
