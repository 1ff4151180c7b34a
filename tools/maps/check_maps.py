#!/usr/bin/env python3
"""Reads the map files as the game does and checks that they can be played and keep their promises.

    check_maps.py    the files in assets/content; the balance data must have been made
"""
import json
import sys
from collections import Counter
from pathlib import Path

from buildings import producers

CONTENT = Path(__file__).resolve().parents[2] / "assets" / "content"
DIRECTIONS = [(1, 0), (0, 1), (-1, 1), (-1, 0), (0, -1), (1, -1)]
TERRAINS = ["Grassland", "Forest", "Mountain", "Water", "Swamp", "Ocean", "Desert", "Void"]
LAND, CROSSABLE = {"Grassland", "Forest", "Swamp"}, {"Water", "Mountain"}
CAMPS = ["BanditSmall", "BanditMedium", "BanditLarge"]

TUTORIAL = {"Grassland": [(0, 0), (-1, 0), (-1, 1), (-2, 2), (0, 2), (-1, 3)], "Forest": [(-1, 2)]}
RARE_TERRAIN = {"Herbs": "Swamp", "Mercury": "Swamp", "Hardwood": "Forest", "Resin": "Water", "Sulphur": "Mountain"}
BUILDING_TERRAIN = producers() | {"VillageCenter": "Grassland"}
RETIRED_SHRINES = {(2, 6), (5, 11), (5, 12)}        # map number, shrine id: the game leaves these out


def read(name):
    return json.loads((CONTENT / name).read_text(encoding="utf-8"))


def pairs(entries):
    """A map written as a list of keys and values; a point becomes (x, y)."""
    return {(e["Key"]["x"], e["Key"]["y"]) if isinstance(e["Key"], dict) else e["Key"]: e["Value"] for e in entries}


def steps(a, b):
    dx, dy = a[0] - b[0], a[1] - b[1]
    return max(abs(dx), abs(dy), abs(dx + dy))


def plus(a, b):
    return a[0] + b[0], a[1] + b[1]


def around(cell):
    return [plus(cell, d) for d in DIRECTIONS]


class World:
    """What the game makes of one map file."""

    def __init__(self, number, tiles):
        self.number, self.file = number, read(f"Map{number}.json")
        self.castle = (-2, 4) if number == 5 else (0, 0)
        self.terrain, self.building, self.rare, self.wandering = {}, {}, {}, set()
        self.collectible, self.village, self.shrines = {}, {}, {}
        self.unknown_ids = set()
        width, height, ids = self.file["Width"], self.file["Height"], self.file["Map"]
        layer, table = pairs(self.file["Layer2"]), {k: pairs(v) for k, v in tiles.items() if k.endswith(("Id", "Type"))
                                                    and k != "TerrainType"}
        self.radius = max(width, height) // 2 + 1
        reach = range(1 - self.radius, self.radius)
        for cell in ((x, y) for y in reach for x in reach if abs(x + y) < self.radius):
            row = height // 2 + cell[1]
            column = width // 2 - self.radius // 2 + cell[0] + row // 2 + (row % 2 if self.radius % 2 == 0 else 0)
            if not 0 <= column < width or not 0 <= column + row * width < len(ids):
                continue
            tile = ids[column + row * width]
            if tile >= len(tiles["TerrainType"]):
                self.unknown_ids.add(tile)
                continue
            self.terrain[cell] = TERRAINS[tiles["TerrainType"][tile]]
            for found, key in ((self.building, "BuildingType"), (self.rare, "ResourceType"),
                               (self.collectible, "CollectibleId"), (self.village, "VillageCenterId")):
                if tile in table[key]:
                    found[cell] = table[key][tile]
            if cell in self.rare and tile not in tiles["IsLockedResource"]:
                self.wandering.add(cell)
            if (column, row) in layer and layer[column, row] in table["ShrineId"]:
                self.shrines.setdefault(table["ShrineId"][layer[column, row]], []).append(cell)
        self.camps = {c: b for c, b in self.building.items() if b in CAMPS}
        self.owned_by_villages = set(self.building) - set(self.camps) - set(self.collectible)
        self.walked = [self.walk(length) for length in range(4)]
        self.home = self.walk(0, self.camps)

    def moves(self, cell, length, walls=()):
        """The land cells next to a cell, straight bridges and tunnels of at most `length` tiles included."""
        for d in DIRECTIONS:
            end, over, far = plus(cell, d), self.terrain.get(plus(cell, d)), 1
            while far <= length and over in CROSSABLE and self.terrain.get(end) == over and end not in walls:
                end, far = plus(end, d), far + 1
            if self.terrain.get(end) in LAND and end not in walls:
                yield end, far

    def walk(self, length, walls=()):
        """Land the player can own without any village, with bridges and tunnels of at most `length` tiles."""
        walls = self.owned_by_villages | set(walls)
        seen, todo = {self.castle}, [self.castle]
        while todo:
            new = {end for end, _ in self.moves(todo.pop(), length, walls)} - seen
            seen |= new
            todo += new
        return seen

    def buildable(self):
        return sum(t in LAND or t in CROSSABLE and any(self.terrain.get(n) in LAND for n in around(c))
                   for c, t in self.terrain.items())

    def village_buildings(self, centre):
        return {c: b for c, b in self.building.items() if c in self.owned_by_villages and 0 < steps(c, centre) < 3}

    def governed(self, centre):
        """The village's buildings that its governor reaches: beside the centre, or beyond one that can be crossed."""
        own = self.village_buildings(centre)
        inner = [c for c in own if steps(c, centre) == 1]
        return {c for c in own if c in inner or any(n in inner and self.terrain[n] in LAND for n in around(c))}

    def near(self, distance, terrain):
        """Tiles of a terrain that can be claimed from the home region within some steps of the castle."""
        return sum(self.terrain[c] == terrain and steps(c, self.castle) <= distance and c not in self.building
                   and any(n in self.home for n in around(c)) for c in self.terrain)

    def posts_reach(self):
        """Land within reach of trading posts that stand at most 8 steps apart, beginning at the castle."""
        posts, reached, todo = {self.castle}, set(), [self.castle]
        while todo:
            rings = [{todo.pop()}] + [set() for _ in range(8)]
            seen = set()
            for far, ring in enumerate(rings):
                for cell in ring - seen:
                    seen.add(cell)
                    for end, more in self.moves(cell, 3):
                        if far + more < len(rings):
                            rings[far + more].add(end)
            reached |= seen
            new = {c for c in seen - posts if self.terrain[c] == "Grassland" and c not in self.building}
            posts |= new
            todo += new
        return reached


# ---------------------------------------------------------------- the checks: name -> what is wrong

def check_file(w):
    if w.unknown_ids:
        yield f"unknown tile ids {sorted(w.unknown_ids)}"
    if len(w.terrain) != 3 * w.radius * (w.radius - 1) + 1:
        yield "some cells of the hexagon have no tile"
    if w.radius - 1 > 60:
        yield f"radius {w.radius - 1}"
    if "Void" in w.terrain.values():
        yield "holes in the map"
    if any(t not in ("Ocean", "Desert") for c, t in w.terrain.items() if steps(c, (0, 0)) == w.radius - 1):
        yield "the rim can be built on"


def check_start(w):
    if w.terrain[w.castle] != "Grassland" or w.castle in w.building:
        yield "castle tile"
    if not any(w.terrain[n] == "Grassland" and n in w.home for n in around(w.castle)):
        yield "no grassland beside the castle"
    if w.terrain[-1, 2] != "Forest" or (-1, 2) in w.building or (-1, 2) not in w.home:
        yield "no forest to claim at (-1, 2)"
    if w.number == 1:
        wrong = [c for t, cells in TUTORIAL.items() for c in cells if w.terrain[c] != t or c in w.building]
        if wrong:
            yield f"tutorial tiles {wrong}"
        first = {w.castle, (-1, 0), (-1, 1)}
        fourth = {n for c in first for n in around(c) if w.terrain[n] == "Grassland"} - first
        if fourth != {(-2, 2)}:
            yield f"after the tutorial the open grassland is {fourth}"
    if w.near(5, "Grassland") < 15 or w.near(5, "Forest") < 6:
        yield f"{w.near(5, 'Grassland')} grassland, {w.near(5, 'Forest')} forest within 5 steps"
    if w.near(8, "Water") + w.near(8, "Mountain") < 4:
        yield "nothing to cross within 8 steps"


def check_reach(w):
    land = {c for c, t in w.terrain.items() if t in LAND} - w.owned_by_villages
    lost = land - w.walked[3]
    if lost:
        yield f"{len(lost)} tiles out of reach, such as {min(lost)}"
    sizes = [len(s) for s in w.walked]
    if not sizes[0] < sizes[1] < sizes[2] < sizes[3]:
        yield f"longer bridges and tunnels open nothing: {sizes}"
    dry = w.walk(0, set(w.camps) | {c for c, t in w.terrain.items() if t == "Swamp"})
    if len(dry) < 70:
        yield f"only {len(dry)} grassland and forest tiles without a bridge or a fight"


def check_villages(w):
    if sorted(w.village.values()) != list(range(1, len(w.village) + 1)) or not 0 < len(w.village) < 10:
        yield f"village ids {sorted(w.village.values())}"
    belong = Counter()
    for centre, number in w.village.items():
        around_it = w.village_buildings(centre)
        belong.update(list(around_it))
        if not 3 <= len(around_it) <= 6:
            yield f"village {number} has {len(around_it)} buildings"
        if beyond := set(around_it) - w.governed(centre):
            yield f"the governor of village {number} helps nobody at {sorted(beyond)}"
        if any(steps(centre, other) < 5 for other in w.village if other != centre) or steps(centre, w.castle) < 5:
            yield f"village {number} is too close to another or to the castle"
        if sum(n in w.walked[3] for n in around(centre)) < 2:
            yield f"village {number} is walled in"
        if centre not in w.posts_reached:
            yield f"village {number} is beyond the trading posts"
    wrong = [c for c in w.owned_by_villages if BUILDING_TERRAIN.get(w.building[c]) != w.terrain[c]
             or (c not in w.village and belong[c] != 1)]
    if wrong:
        yield f"buildings on the wrong terrain or without a village: {wrong}"


def check_rare(w):
    near = {w.rare[c] for c in w.rare if steps(c, w.castle) <= 10 and any(n in w.walked[1] for n in around(c))}
    if near != set(RARE_TERRAIN):
        yield f"none near the castle: {sorted(set(RARE_TERRAIN) - near)}"
    for cell, resource in w.rare.items():
        places = [cell] + [n for n in around(cell) if cell in w.wandering and w.terrain[n] == w.terrain[cell]
                           and n not in w.building]
        if RARE_TERRAIN.get(resource) != w.terrain[cell] or cell in w.building:
            yield f"{resource} on the wrong tile {cell}"
        if not all(any(n in w.walked[3] for n in around(p)) for p in places):
            yield f"{resource} at {cell} may be out of reach"


def check_finds(w):
    if sorted(w.collectible.values()) != [1, 2, 3] or any(c not in w.walked[3] for c in w.collectible):
        yield f"collectibles {w.collectible}"
    for shrine, cells in w.shrines.items():
        definition = w.definitions.get(shrine)
        if not definition or (w.number, shrine) in RETIRED_SHRINES:
            yield f"shrine {shrine} is not defined"
        elif (definition["Building"] != "UnlockShrine" or definition["Radius"] < 1 or len(definition["ProdBoosts"]) > 1
              or len(definition["CartBoosts"]) > 1 or not definition["ProdBoosts"] + definition["CartBoosts"]):
            yield f"definition of shrine {shrine}"
        for cell in cells:
            if cell not in w.walked[3] or cell in w.building or steps(cell, w.castle) < 4 or cell == (2, 7):
                yield f"shrine {shrine} cannot stand at {cell}"
    if set(w.definitions) != set(w.shrines) or len(w.shrines) < 2:
        yield f"shrines {sorted(w.shrines)}, defined {sorted(w.definitions)}"


def check_camps(w):
    sizes = [size for _, size in sorted((steps(c, w.castle), CAMPS.index(b)) for c, b in w.camps.items())]
    if sizes != sorted(sizes) or set(sizes) != {0, 1, 2}:
        yield f"camps from near to far: {sizes}"
    if any(c not in w.walked[3] or steps(c, w.castle) < 4 for c in w.camps):
        yield "a camp is out of reach or at the castle's door"


def check_counts(w):
    kinds = {c: dict(Counter(w.village_buildings(c).values())) for c in w.village}
    counted = {"BuildableTiles": w.buildable(), "VillageId": w.village, "VillageBuildingTypeCount": kinds,
               "VillageTileCount": {c: 1 + sum(k.values()) for c, k in kinds.items()}}
    for source, record in (("the file", w.file), ("the balance data", w.campaign)):
        for key, value in counted.items():
            if key in record and (pairs(record[key]) if isinstance(record[key], list) else record[key]) != value:
                yield f"{key} in {source} differs from the map"


CHECKS = {"file and rim": check_file, "castle and first tiles": check_start, "all land in reach": check_reach,
          "villages": check_villages, "rare resources": check_rare, "collectibles, shrines": check_finds,
          "bandit camps": check_camps, "counts": check_counts}


def check_tables(tiles, worlds):
    count = len(tiles["TerrainType"])
    keys = [e["Key"] for k in ("ResourceType", "CollectibleId", "VillageCenterId", "BuildingType") for e in tiles[k]]
    if any(not 0 <= k < count for k in keys + tiles["IsLockedResource"]) or max(tiles["TerrainType"]) > 7:
        yield "tile table: ids out of range"
    initial = pairs(read("InitialMapData.json")["Map"])
    if any(steps(c, (0, 0)) > 19 or p["Terrain"] not in TERRAINS for c, p in initial.items()):
        yield "initial map: a point that does not exist"
    if all(initial[c]["Terrain"] != "Grassland" for c in ((1, 0), (-1, 1), (-1, 0), (1, -1))):
        yield "initial map: no first tile to claim"
    sizes = [w.buildable() for w in worlds]
    if sizes != sorted(sizes) or not 250 <= sizes[0] <= 350 or not 1000 <= sizes[-1] <= 1500:
        yield f"buildable tiles {sizes}"


def main():
    tiles, balance = read("TileIdInfo.json"), read("BalanceData25.json")
    shrines, campaign = pairs(balance["MapDataAugmentation"]["Map"]), balance["MapCampaign"]["Maps"]
    worlds, faults = [], 0
    for number in range(1, 7):
        world = World(number, tiles)
        world.definitions, world.campaign = pairs(shrines.get(number, [])), campaign[number - 1]
        world.posts_reached = world.posts_reach()
        worlds.append(world)
        sizes = " ".join(f"{len(land):4}" for land in (world.home, *world.walked))
        print(f"Map{number}: radius {world.radius - 1}, {world.buildable():4} buildable; land at home {sizes}"
              f" (no fight; bridges of 0, 1, 2, 3 tiles)")
        for name, check in CHECKS.items():
            for fault in check(world):
                faults += 1
                print(f"  {name}: {fault}")
    for fault in check_tables(tiles, worlds):
        faults += 1
        print(fault)
    print(f"{faults} faults" if faults else f"{len(CHECKS)} checks on 6 maps, all passed")
    return bool(faults)


if __name__ == "__main__":
    sys.exit(main())
