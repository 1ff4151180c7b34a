#!/usr/bin/env python3
"""Writes the campaign maps, the tile table and the initial map to assets/content.

    make_maps.py [FOLDER]    with a folder, also a picture of each map

A map is a list of strokes painted one over the other, like a landscape on paper: land, then ranges,
rivers, woods and fens, then what people have put there. Places are given as (east, north) in steps from
the middle of the map; noise only roughens the edges. The same program always writes the same files.
"""
import json
import math
import random
import struct
import sys
import zlib
from pathlib import Path

from buildings import producers

CONTENT = Path(__file__).resolve().parents[2] / "assets" / "content"
DIRECTIONS = [(1, 0), (0, 1), (-1, 1), (-1, 0), (0, -1), (1, -1)]

TERRAINS = ["Grassland", "Forest", "Mountain", "Water", "Swamp", "Ocean", "Desert", "Void"]
LAND = {"Grassland", "Forest", "Swamp"}
CROSSABLE = {"Water", "Mountain"}

# kind of stroke: what it paints, what it may cover, how rough its edge is
STROKES = {
    "land": ("Grassland", {"Ocean"}, 1.5),
    "sea": ("Ocean", set(TERRAINS), 0.9),
    "range": ("Mountain", LAND, 0.7),
    "lake": ("Water", LAND | {"Mountain"}, 0.6),
    "river": ("Water", set(TERRAINS) - {"Ocean"}, 0.0),
    "pass": ("Grassland", set(TERRAINS), 0.0),
    "wood": ("Forest", {"Grassland"}, 1.2),
    "fen": ("Swamp", {"Grassland", "Forest"}, 1.0),
    "waste": ("Desert", LAND | {"Mountain"}, 1.0),
    "oasis": ("Grassland", {"Desert"}, 0.4),
}

RARE = {"Herbs": "Swamp", "Mercury": "Swamp", "Hardwood": "Forest", "Resin": "Water", "Sulphur": "Mountain"}
RARE_THAT_STAYS = {"Resin", "Sulphur"}      # a neighbouring tile might be out of reach
CAMPS = ["BanditSmall", "BanditMedium", "BanditLarge"]
COMMON = {"Foodgatherer", "Woodcutter", "Shaman"}      # a village has what its player does not have from the start
VILLAGE_TERRAIN = {kind: terrain for terrain in ("Grassland", "Forest", "Swamp", "Water", "Mountain")
                   for kind, its_terrain in producers().items() if its_terrain == terrain and kind not in COMMON}


# ---------------------------------------------------------------- the six designs

SHRINES = range(1, 6)   # ids; shrines.csv says what each gives

# strokes: (kind, half the width, points along the line); isles: (place, length of the bridge it takes), the first
# two with a treasure like the hoard; rare: how many of each, in the order of RARE; start: cells, not places
DESIGNS = [
    {   # A small green vale. Woods hem in the castle, hills close the north, a river the east.
        "name": "Hearthvale", "radius": 16, "seed": 4,
        "strokes": [
            ("land", 5.4, (-4, -0.8), (4, -0.5)), ("land", 2.9, (-3, 6.8), (2.5, 7.2)), ("land", 2.6, (8, 1)),
            ("range", 0.5, (-9.5, 2.2), (-5.5, 4.1), (-1.5, 4.6), (3.5, 5.4), (8, 3.4)),
            ("river", 1, (3.5, 5), (4.5, 1), (4, -2), (5.5, -7)),
            ("fen", 1.6, (2.5, -4)), ("wood", 2.2, (-7, 0.5)), ("wood", 1.5, (7.5, -1)),
        ],
        "isles": [((-8, -8), 2), ((9, -7), 3)], "hoard": (0, 8.5), "rare": [2, 1, 3, 2, 1],
        "start": {"Grassland": [(0, 0), (-1, 0), (-1, 1), (-2, 2), (0, 2), (-1, 3), (-2, 3), (-3, 3), (-3, 2)],
                  "Forest": [(-1, 2), (0, 1), (1, 0), (0, -1), (1, -1), (-2, 1), (-2, 0), (-1, -1)]},
        "villages": [((-6, -2), "Farm Farm Hunter"), ((7.5, 0.5), "Farm Hunter FishermanHut Sawmill")],
        "camps": [(2.5, 2.5), (-5, 2), (6, -3), (-2, 7), (2, 7.5)],
        "shrines": {1: [(-3, -5), (0, -5.5)], 2: [(-4, 7), (3, 8)]},
    },
    {   # Two rivers meet below the castle in a lake: the tongue between them, the woods west, the downs east.
        "name": "Twinwater", "radius": 19, "seed": 12,
        "strokes": [
            ("land", 6.6, (-4.5, 1), (4.5, 1)), ("land", 4.6, (-3, 6), (3.5, 6.5)), ("land", 3.6, (-4.5, -7), (5, -6.5)),
            ("range", 0.5, (-8, 6.6), (-3, 8.4), (1, 7.6), (5, 8.8), (8, 7)), ("range", 0.4, (7.5, 4.5), (9, 1), (9.5, -3)),
            ("wood", 2.6, (-8, -1), (-5, -6)), ("wood", 1.8, (2, 5.5)), ("fen", 1.6, (-3, -3.5)), ("fen", 1.8, (3, -8)),
            ("river", 1, (-6, 8), (-6, 4), (-4.5, 0), (-1, -4)), ("river", 1, (7, 8), (6, 4), (5, 0), (2, -4)),
            ("lake", 2.0, (-0.5, -5.2), (1.5, -5)), ("river", 1, (1, -5), (0, -8), (1, -12)), ("pass", 0.9, (0.5, -5)),
        ],
        "isles": [((-12, -7), 2), ((12, -7), 3)], "hoard": (0.5, -5), "rare": [3, 2, 4, 3, 2],
        "villages": [((1, 5.5), "Farm Farm Hunter Sawmill"), ((-8, 1.5), "Hunter Hunter Farm Quarry"),
                     ((7.5, -1.5), "Farm Bakery ClayPit FishermanHut")],
        "camps": [(-2.5, 3.5), (3, 2.5), (-7, -2.5), (7, 2), (4.5, -7), (-5, -8), (0, 10)],
        "shrines": {1: [(-2, 6), (3, 7)], 2: [(-9.5, 0), (-7, -5)], 3: [(8, 4), (6, -5)]},
    },
    {   # A round valley inside a crown of peaks, one guarded gate, and four unlike countries around it.
        "name": "Crownholt", "radius": 21, "seed": 23,
        "strokes": [
            ("land", 10.8, (-1, 0), (2, 0)), ("land", 3.5, (11, 6), (12, -3)), ("land", 3, (-11, -5)),
            ("sea", 2, (-14, 7), (-11, 5)),
            ("wood", 4.0, (5, 10), (11, 5)), ("fen", 3.0, (-11, -3), (-8, -8)), ("wood", 1.5, (3, -3)),
            ("fen", 1.2, (-3, -2.5)),
            ("lake", 1.8, (10, -6)), ("river", 1, (10, -6), (6, -9), (6, -14)), ("river", 1, (-7.5, 1.5), (-10, 0.5), (-15, 1)),
            ("range", 0.4, (0.5, -6.6), (3.5, -5.9), (5.8, -3.4), (6.8, 0), (5.8, 3.6), (3, 6.1), (-1, 6.7), (-4.5, 5.2),
             (-6.7, 1.6), (-6.4, -2.4), (-4.4, -5.2), (0.5, -6.6)),
            ("range", 0.4, (0, 6.5), (1, 9), (-1, 13)), ("range", 0.4, (7, 0), (10.5, -0.5), (13.5, 1.5)),
            ("pass", 0.7, (-1.5, -5.5), (-1, -8)),
        ],
        "isles": [((-9, 13), 2), ((13, -11), 3)], "hoard": (3, 11), "rare": [4, 3, 4, 4, 3],
        "villages": [((2, -9.5), "Farm Farm Bakery ClayPit"), ((10, 4), "Hunter Hunter ButcherShop ForesterLodge"),
                     ((-6.5, 8), "Quarry Farm Sawmill Hunter"), ((-11, -3), "HerbalistHut ClayPit Kiln Farm FishermanHut")],
        "camps": [(-1.5, -6.1), (0, 4.5), (4, -9), (9, 1.5), (-9, 3), (-6, -8), (12, -4), (4, 9), (-4, 11)],
        "shrines": {1: [(1, -11), (5, -8)], 2: [(8, 8), (12, 5)], 3: [(-9, 6), (-5, 10)], 4: [(-12, -6), (-8, -6)]},
    },
    {   # A sea of sand fills the east. A green rim leads around it, one river valley through it.
        "name": "Dry Heart", "radius": 24, "seed": 31,
        "strokes": [
            ("land", 10.4, (-5, 0), (7, 0)), ("land", 3.6, (-12, 7), (-8, 9)), ("land", 3.5, (12, -9), (7, -11)),
            ("sea", 2, (-18, -3), (-13, -4)),
            ("range", 0.6, (-13, 5), (-9, 8), (-5, 6.6), (0, 8.4), (4, 7), (9, 8.6)),
            ("range", 0.5, (-10, -5), (-5, -7.6), (0, -6.5), (3, -9)),
            ("wood", 3.0, (-11, 1)), ("wood", 2.0, (2, 11)), ("fen", 2.4, (-9, -7.5)), ("wood", 2.0, (2, -10)),
            ("fen", 1.4, (-3, 4)),
            ("waste", 5.4, (9, 0), (11, -2)), ("oasis", 1.8, (4, 7), (7, 2), (9.5, -3), (12, -8)),
            ("river", 1, (4.5, 8), (7, 2), (9.5, -3), (13, -9), (14, -14)), ("river", 1, (-6, 7), (-6, 3), (-8, -2), (-15, -3)),
            ("oasis", 1.4, (12.5, -0.5)),
        ],
        "isles": [((-14, -10), 2), ((-3, 14.5), 3)], "hoard": (12.5, -0.5), "rare": [4, 4, 5, 5, 4],
        "villages": [((-1, -5), "Farm Farm Winery Hunter"), ((-11, 3.5), "Hunter ForesterLodge Carpentry Sawmill Farm"),
                     ((0, 10.5), "Farm Bakery Quarry FishermanHut"), ((8, -10), "Farm Winery ClayPit Kiln"),
                     ((8.5, 1), "Farm FishermanHut Bakery Winery")],
        "camps": [(-4, 2.5), (3, -4), (3, 5), (-7, -3), (-7, 5), (5, -8), (-11, -5), (12, -8), (-6, 10), (7, 10), (15, 4)],
        "shrines": {1: [(0, -9), (-4, -9.5)], 2: [(-13, 1), (-8, 2)], 3: [(5, 10.5), (-4, 10.5)], 4: [(-9, -9), (-12, -6)],
                    5: [(14, 6), (15, -5)]},
    },
    {   # A great river splits above the castle and runs through a hundred fens into a southern sea.
        "name": "Mirefold", "radius": 25, "seed": 45,
        "strokes": [
            ("land", 10, (-6, 1.5), (6.5, 1.5)), ("land", 5, (-8.5, -8.5), (9, -8.5)), ("land", 4.2, (-6.5, 11), (7.5, 11.5)),
            ("sea", 1.5, (4, -17.5), (3, -12)), ("range", 0.7, (-14, 7), (-9, 10.6), (-5, 9), (-1.5, 10)),
            ("range", 0.7, (2, 10), (6, 8.8), (10, 10.4), (14, 7)), ("range", 0.4, (13, 3), (15, -3)),
            ("wood", 2.9, (-11.5, 3.5)), ("wood", 2.5, (11, 4)), ("wood", 1.6, (-1.5, 6.5)),
            ("fen", 3.0, (-6.5, -6), (-10, -11)),
            ("fen", 2.5, (5, -6.5), (8.5, -11)), ("fen", 1.4, (2.5, 0.5)), ("wood", 1.7, (11, -5)),
            ("river", 1, (0, 16.5), (0.5, 11), (0, 8), (-4.5, 5), (-6, 0), (-5, -6.5), (-6.5, -15)),
            ("river", 1, (0, 8), (4.5, 6), (6, 1), (5, -4), (6.5, -15)),
            ("river", 1, (5.5, -1), (1, -4), (-1, -8.5), (-1, -15)),
            ("river", 1, (-6, 0), (-10, -3.5), (-16, -6)), ("river", 1, (6, 1), (10, -1.5), (12.5, -7.5), (14, -12.5)),
            ("lake", 1.5, (-9, 6.5)), ("pass", 0.7, (-5, 7.8), (-5, 10.5)), ("pass", 0.7, (6, 7.5), (6.3, 10.5)),
        ],
        "isles": [((-15, -10), 2), ((16, 7), 3)], "hoard": (2, -13), "rare": [6, 5, 6, 6, 4],
        "villages": [((-1, -2.5), "Farm ClayPit Kiln Hunter"), ((-9, 2.5), "Hunter ForesterLodge Carpentry Farm"),
                     ((9, 4), "Hunter ButcherShop Farm Sawmill"), ((-8, -8.5), "HerbalistHut PaperMill OutcastHovel Farm FishermanHut"),
                     ((2.5, -8.5), "PaperMill Bookbinder FishermanHut ClayPit"), ((6, 13), "Quarry Farm Winery Bakery Hunter")],
        "camps": [(2.5, 4), (-2.5, 0), (-7, 4), (7.5, 2.5), (-8.5, -1.5), (7.5, -4), (-3.5, -6.5), (-5, 9), (6, 8.8), (10, -9),
                  (-11.5, -6.5), (-13, 5), (13, -1.5)],
        "shrines": {1: [(-12, 1), (-8, 0)], 2: [(11, 6.5), (8, 6.5)], 3: [(-6.5, 13), (-3, 11.5)], 4: [(-10, -11), (-4, -11)],
                    5: [(10, -11), (5, -10)]},
    },
    {   # The last coast: an inland sea below a mountain wall, a plateau beyond it, and islands off the shore.
        "name": "Farshore", "radius": 30, "seed": 58,
        "strokes": [
            ("land", 12, (-7, -1), (5, 1)), ("land", 5, (-10.5, 11.5), (3.5, 13)), ("land", 4.4, (12, 8.5), (16, 3.5)),
            ("land", 4.4, (-15, -7), (-7, -13)), ("land", 3.5, (5, -13), (10.5, -10.5)), ("sea", 1.9, (18, -5), (12, -2.5)),
            ("sea", 1.7, (-23, 4), (-17, 4)), ("waste", 2.2, (-12.5, 12)),
            ("range", 0.7, (-18, 5.5), (-13, 8.4), (-9, 7), (-4, 9), (1, 7.4), (6, 9.4), (10.5, 13.5)),
            ("range", 0.5, (6, 9), (9, 4.5), (7, 0), (8.5, -4), (7.5, -8), (3, -10.5)),
            ("range", 0.5, (-11, 1), (-12, -4), (-9, -8), (-9, -11)),
            ("range", 0.8, (-4, 9), (-6.5, 12), (-5, 17)),
            ("wood", 3.5, (-16, -2.5)), ("wood", 2.6, (0, -9.5)), ("wood", 2.6, (13, 7)), ("wood", 2.4, (1, 13)),
            ("fen", 2.6, (-13, -10)),
            ("fen", 1.9, (3, 4.5)), ("fen", 1.7, (12, 2)), ("wood", 1.6, (-4, 2.5)), ("fen", 1.8, (7, -12)),
            ("lake", 2.7, (-5.5, -5), (-2.5, -6)), ("pass", 1.1, (-4, -5.5)), ("river", 1, (-3.5, 8), (-5.5, 3.5), (-5.5, -4)),
            ("river", 1, (-2.5, -6), (2, -8), (2.5, -14), (2, -18)), ("river", 1, (8.5, 3.5), (12, 3.5), (20, 2)),
            ("river", 1, (-11, -2.5), (-15, -3.5), (-21, -3.5)), ("pass", 0.7, (1, 6), (1.5, 10)), ("pass", 0.7, (6, 0), (9, 0)),
            ("pass", 0.7, (-8, -7), (-11, -7.5)),
            ("land", 2.6, (18, -10), (20, -6)),
        ],
        "isles": [((-21, 9), 2), ((14, -16), 3), ((23, 6), 2), ((-18, -14), 3), ((3, 20), 3)], "hoard": (-4, -5.5),
        "rare": [7, 6, 8, 8, 6],
        "villages": [((3.5, -4.5), "Farm Farm Bakery Winery"), ((-8.5, 2.5), "Hunter ButcherShop ForesterLodge Carpentry Quarry"),
                     ((0, 11.5), "Farm Winery Sawmill Hunter Quarry"), ((12, 4.5), "PaperMill Bookbinder Hunter FishermanHut"),
                     ((-12, -8.5), "HerbalistHut OutcastHovel ClayPit Kiln Farm"), ((8, -12), "FishermanHut SquidFisher ClayPit Bakery"),
                     ((-10.5, 14), "Farm AdeptShack Quarry Bookbinder"),
                     ((19.5, -8), "MangroveFarm SquidFisher FishermanHut Farm AdeptShack Winery")],
        "camps": [(2.5, 2.5), (-3, -2.5), (-6, 5), (5, -7), (7, 0), (1, 7.4), (-9.5, -7.3), (-2, -10.5), (10.5, 6), (-15, 1),
                  (11, -9.5),
                  (6, 12), (-14, -6), (-15, 9), (15, 8), (19.5, -6), (-8, -14)],
        "shrines": {1: [(-1, -12), (5, -10.5)], 2: [(-15.5, -5), (-17.5, -1)], 3: [(2.5, 14), (-2.5, 14)], 4: [(-18, -14)],
                    5: [(23, 6), (3, 20)]},
    },
]


# ---------------------------------------------------------------- hexagons

def plus(a, b, times=1):
    return a[0] + b[0] * times, a[1] + b[1] * times


def steps(a, b):
    dx, dy = a[0] - b[0], a[1] - b[1]
    return max(abs(dx), abs(dy), abs(dx + dy))


def disc(centre, radius):
    """All cells up to `radius` steps away, row by row."""
    return [(centre[0] + x, centre[1] + y) for y in range(-radius, radius + 1)
            for x in range(max(-radius, -radius - y), min(radius, radius - y) + 1)]


def place(cell):
    """The cell's middle as (east, north)."""
    return cell[0] + cell[1] / 2, cell[1] * math.sqrt(3) / 2


def cell_at(east, north):
    row = round(north / (math.sqrt(3) / 2))
    return min(disc((round(east - row / 2), row), 1), key=lambda c: math.dist(place(c), (east, north)))


# ---------------------------------------------------------------- noise and lines

def noise(seed, east, north, scale=3.0):
    """Smooth random hills between -1 and 1, `scale` steps apart."""
    def corner(i, j):
        h = (i * 374761393 + j * 668265263 + seed * 974634777) & 0xFFFFFFFF
        h = ((h ^ (h >> 13)) * 1274126177) & 0xFFFFFFFF
        return (h ^ (h >> 16)) / 0x7FFFFFFF - 1
    i, j = math.floor(east / scale), math.floor(north / scale)
    u, v = east / scale - i, north / scale - j
    u, v = u * u * (3 - 2 * u), v * v * (3 - 2 * v)
    low = corner(i, j) * (1 - u) + corner(i + 1, j) * u
    high = corner(i, j + 1) * (1 - u) + corner(i + 1, j + 1) * u
    return low * (1 - v) + high * v


def distance_to_line(point, line):
    best = math.dist(point, line[0])
    for (ax, ay), (bx, by) in zip(line, line[1:]):
        length = (bx - ax) ** 2 + (by - ay) ** 2
        t = max(0, min(1, ((point[0] - ax) * (bx - ax) + (point[1] - ay) * (by - ay)) / length))
        best = min(best, math.dist(point, (ax + t * (bx - ax), ay + t * (by - ay))))
    return best


def river_course(line, rng):
    """An unbroken chain of cells along the line, with a bend between every two points."""
    bends = [line[0]]
    for a, b in zip(line, line[1:]):
        side = rng.uniform(-0.22, 0.22)
        bends += [((a[0] + b[0]) / 2 - side * (b[1] - a[1]), (a[1] + b[1]) / 2 + side * (b[0] - a[0])), b]
    return {cell_at(a[0] + (b[0] - a[0]) * i / 40, a[1] + (b[1] - a[1]) * i / 40)
            for a, b in zip(bends, bends[1:]) for i in range(41)}


# ---------------------------------------------------------------- the map

class Map:
    """One map: `terrain` has every cell; `building`, `rare` and `shrine` only what stands on one."""

    def __init__(self, number, design):
        self.number, self.design, self.radius = number, design, design["radius"]
        self.castle = (-2, 4) if number == 5 else (0, 0)
        self.rng = random.Random(design["seed"])
        self.terrain = {cell: "Ocean" for cell in disc((0, 0), self.radius)}
        self.building, self.rare, self.shrine, self.village = {}, {}, {}, {}
        self.paint()
        self.prepare_start()
        self.join_islands()
        self.isles = [self.raise_isle(*isle) for isle in design["isles"]]
        self.soften_coast()
        self.settle()

    def around(self, cell):
        return [n for n in (plus(cell, d) for d in DIRECTIONS) if n in self.terrain]

    def touches_land(self, cell):
        return any(self.terrain[n] in LAND for n in self.around(cell))

    # -- land

    def paint(self):
        passes = set()
        for number, (kind, width, *line) in enumerate(self.design["strokes"], self.design["seed"] * 100):
            result, covers, rough = STROKES[kind]
            course = river_course(line, self.rng) if kind == "river" else None
            for cell, old in self.terrain.items():
                where = place(cell)
                edge = width + rough * (0.7 * noise(number, *where, 4.0) + 0.6 * noise(number + 50, *where, 1.8))
                if kind == "range":                     # a mountain wall has no accidental gaps
                    edge = max(edge, 0.6)
                if kind == "land":                      # nothing reaches the rim of the map
                    edge -= max(0, steps(cell, (0, 0)) - self.radius + 7)
                if old in covers and (cell in course if course else distance_to_line(where, line) < edge):
                    self.terrain[cell] = result
                    passes.update([cell] if kind == "pass" else [])
        for cell, old in self.terrain.items():          # groves, clearings, lone crags and ponds
            tuft, rock = (noise(self.design["seed"] + i, *place(cell), s) for i, s in ((7, 1.9), (8, 1.2)))
            if old in LAND and abs(rock) > 0.8 and cell not in passes:
                self.terrain[cell] = "Mountain" if rock > 0 else "Water"
            elif old == "Grassland" and abs(tuft) > 0.27:
                self.terrain[cell] = "Forest" if tuft > 0 else "Swamp" if tuft < -0.75 else old
            elif old == "Forest" and tuft < -0.55:
                self.terrain[cell] = "Grassland"

    def prepare_start(self):
        """Meadows around the castle and the forest that the first goals of every run ask for."""
        start = self.design.get("start", {"Grassland": disc(self.castle, 1), "Forest": [(-1, 2)]})
        self.terrain.update({cell: terrain for terrain, cells in start.items() for cell in cells})
        self.kept = {c for cells in start.values() for c in cells} | set(disc(self.castle, 2))

    def soften_coast(self):
        """Beaches get shallows, cliffs fall straight into the deep; narrow bays are shallow throughout."""
        sea = [c for c, t in self.terrain.items() if t == "Ocean" and steps(c, (0, 0)) < self.radius]
        beaches = [c for c in sea if self.touches_land(c) and noise(self.design["seed"], *place(c), 3.5) > -0.35]
        self.terrain.update(dict.fromkeys(beaches, "Water"))
        bays = [c for c in sea if sum(self.terrain[n] != "Ocean" for n in self.around(c)) > 4]
        self.terrain.update(dict.fromkeys(bays, "Water"))

    def reach(self, length):
        """All land that can be walked to from the castle with bridges and tunnels of `length` tiles."""
        seen, todo = {self.castle}, [self.castle]
        while todo:
            cell = todo.pop()
            for d in DIRECTIONS:
                end, over = plus(cell, d), self.terrain.get(plus(cell, d))
                for _ in range(length if over in CROSSABLE else 0):
                    if self.terrain.get(end) == over:
                        end = plus(end, d)
                if self.terrain.get(end) in LAND and end not in seen:
                    seen.add(end)
                    todo.append(end)
        return seen

    def join_islands(self):
        """Islands at most three tiles off get a strait shallow enough for a bridge; lone rocks sink."""
        while True:
            known = self.reach(3)
            lost = [c for c, t in self.terrain.items() if t in LAND and c not in known]
            if not lost:
                return
            island, todo = {lost[0]}, [lost[0]]
            while todo:
                for n in self.around(todo.pop()):
                    if self.terrain[n] in LAND and n not in island:
                        island.add(n)
                        todo.append(n)
            straits = [[plus(c, d, i) for i in range(1, gap + 1)] for gap in (1, 2, 3) for c in sorted(island)
                       for d in DIRECTIONS if plus(c, d, gap + 1) in known]
            straits = [s for s in straits if all(self.terrain[c] in ("Ocean", "Water", "Desert") for c in s)]
            if len(island) < 4 or not straits:
                shore = [self.terrain[n] for c in sorted(island) for n in self.around(c) if n not in island]
                self.terrain.update(dict.fromkeys(island, max(shore, key=shore.count)))
            else:
                self.terrain.update(dict.fromkeys(straits[0], "Water"))

    def raise_isle(self, where, gap):
        """Adds an islet that only a bridge of `gap` tiles or more can join to the land."""
        for centre in sorted(disc((0, 0), self.radius - 3), key=lambda c: math.dist(place(c), where)):
            isle = [c for c in disc(centre, 2) if steps(c, centre) + 1.3 * noise(9, *place(c), 1.3) < 1.6]
            if all(self.terrain.get(n, "Ocean") == "Ocean" for c in isle for n in disc(c, gap)):
                for cell, d in ((c, d) for c in isle for d in DIRECTIONS):
                    if self.terrain.get(plus(cell, d, gap + 1)) in LAND:
                        self.terrain.update({c: self.rng.choice(["Forest", "Grassland"]) for c in isle})
                        self.terrain.update({plus(cell, d, i): "Water" for i in range(1, gap + 1)})
                        return centre

    # -- people

    def is_free(self, cell):
        return not (cell in self.building or cell in self.rare or cell in self.shrine or cell in self.kept)

    def nearest(self, where, fits):
        cells = [c for c, t in self.terrain.items() if t in LAND and self.is_free(c) and fits(c)]
        return min(cells, key=lambda c: math.dist(place(c), where))

    def settle(self):
        for number, (where, kinds) in enumerate(self.design["villages"], 1):
            self.found_village(number, where, kinds.split())
        outside = set(self.terrain) - {n for v in self.village for n in disc(v, 3)}
        for number, where in enumerate([self.design["hoard"], *map(place, self.isles[:2])], 1):
            self.building[self.nearest(where, outside.__contains__)] = ("Collectible", number)
        self.pitch_camps(outside)
        for number, candidates in self.design["shrines"].items():
            self.shrine.update({self.nearest(where, outside.__contains__): number for where in candidates})
        for resource, amount in zip(RARE, self.design["rare"]):
            self.scatter(resource, amount)

    def found_village(self, number, where, kinds):
        centre = self.nearest(where, lambda c: steps(c, self.castle) > 5
                              and all(steps(c, v) > 5 for v in self.village)
                              and sum(self.terrain.get(n) in LAND for n in disc(c, 1)) > 5)
        self.village[centre] = number
        self.terrain[centre] = "Grassland"
        self.building[centre] = ("VillageCenter", number)
        inner = set()           # beside the centre, on land: over these its governor reaches the others
        for kind in sorted(kinds, key=lambda kind: VILLAGE_TERRAIN[kind] not in LAND):
            # On ground that suits it, else on dry land, with room between the buildings.
            ground = VILLAGE_TERRAIN[kind]
            cells = [c for c in disc(centre, 2) if self.terrain.get(c) in LAND | {ground} and self.is_free(c)]
            cell = min(cells, key=lambda c: 3 * (self.terrain[c] != ground) + self.rng.random()
                       + 9 * (inner.isdisjoint(self.around(c)) if inner else steps(c, centre) > 1)
                       + sum(n in self.building for n in self.around(c)))
            self.terrain[cell] = ground
            self.building[cell] = (kind, 0)
            if steps(cell, centre) == 1 and ground in LAND:
                inner.add(cell)

    def pitch_camps(self, outside):
        """The farther from the castle, the larger the camp."""
        cells = {self.nearest(where, lambda c: c in outside and steps(c, self.castle) > 4)
                 for where in self.design["camps"]}
        for i, cell in enumerate(sorted(cells, key=lambda c: (steps(c, self.castle), c))):
            self.building[cell] = (CAMPS[i * 3 // len(cells)], 0)

    def scatter(self, resource, amount):
        """The first find lies within a short walk of the castle, the others as far apart as possible."""
        terrain, known = RARE[resource], self.reach(1)
        cells = [c for c, t in self.terrain.items() if t == terrain and self.is_free(c) and self.touches_land(c)
                 and all(steps(c, b) > 1 for b in self.building) and steps(c, self.castle) > 3]
        first = [c for c in cells if any(n in known for n in self.around(c))] or cells
        chosen = [min(first, key=lambda c: (abs(steps(c, self.castle) - 6), c))]
        while len(chosen) < amount:
            few = [c for c in self.rng.sample(cells, min(9, len(cells))) if c not in chosen] or cells
            chosen.append(max(few, key=lambda c: min(steps(c, o) for o in chosen)
                              + min([0] + [steps(c, o) - 4 for o in self.rare])))
        self.rare.update(dict.fromkeys(chosen, resource))


# ---------------------------------------------------------------- files

def tile_ids():
    """One tile id for every combination of terrain, building, number of the building and rare resource."""
    on_land = [(camp, 0) for camp in CAMPS] + [("Collectible", number) for number in (1, 2, 3)]
    tiles = [(terrain, None, 0, None) for terrain in TERRAINS]
    tiles += [(terrain, None, 0, resource) for resource, terrain in RARE.items()]
    tiles += [(terrain, *building, None) for building in on_land for terrain in sorted(LAND)]
    tiles += [("Grassland", "VillageCenter", number, None) for number in range(1, 10)]
    tiles += [(terrain, kind, 0, None) for kind, terrain in VILLAGE_TERRAIN.items()]
    return {tile: i for i, tile in enumerate(tiles)}


def tile_table_record(ids):
    def pairs(value):
        return [{"Key": i, "Value": value(*tile)} for tile, i in ids.items() if value(*tile)]
    return {
        "TerrainType": [TERRAINS.index(terrain) for terrain, *_ in ids],
        "ResourceType": pairs(lambda terrain, building, number, rare: rare),
        "IsLockedResource": [i for tile, i in ids.items() if tile[3] in RARE_THAT_STAYS],
        "ShrineId": [{"Key": i, "Value": i} for i in SHRINES],
        "PortalId": [],
        "CollectibleId": pairs(lambda terrain, building, number, rare: building == "Collectible" and number),
        "VillageCenterId": pairs(lambda terrain, building, number, rare: building == "VillageCenter" and number),
        "BuildingType": pairs(lambda terrain, building, number, rare: building),
        "$version": "1",
    }


def point(cell):
    return {"x": cell[0], "y": cell[1]}


def file_cell(cell, size):
    """Column and row of a cell in a map file of `size` columns and rows."""
    half, row = size // 2 + 1, size // 2 + cell[1]
    return size // 2 - half // 2 + cell[0] + row // 2 + (row % 2 if half % 2 == 0 else 0), row


def map_record(world, ids):
    size = 2 * world.radius + 1
    rows = [[TERRAINS.index("Ocean")] * size for _ in range(size)]
    for cell, terrain in world.terrain.items():
        column, row = file_cell(cell, size)
        rows[row][column] = ids[(terrain, *world.building.get(cell, (None, 0)), world.rare.get(cell))]
    counts = {}
    for centre in world.village:
        kinds = [world.building[c][0] for c in disc(centre, 2) if c in world.building and c != centre]
        counts[centre] = {kind: kinds.count(kind) for kind in sorted(set(kinds), key=kinds.index)}
    return {
        "BalanceDataVersion": 25, "Width": size, "Height": size, "Map": rows,
        "Layer2": [{"Key": point(file_cell(c, size)), "Value": s} for c, s in world.shrine.items()],
        "BuildableTiles": sum(t in LAND or t in CROSSABLE and world.touches_land(c)
                              for c, t in world.terrain.items()),
        "VillageTileCount": [{"Key": point(c), "Value": 1 + sum(counts[c].values())} for c in world.village],
        "VillageBuildingTypeCount": [{"Key": point(c), "Value": counts[c]} for c in world.village],
        "VillageId": [{"Key": point(c), "Value": number} for c, number in world.village.items()],
        "$version": "1",
    }


def write_json(name, record):
    """One member a line, a grid one row a line."""
    def text(value):
        if isinstance(value, list) and value and isinstance(value[0], list):
            return "[\n" + ",\n".join(",".join(map(str, row)) for row in value) + "]"
        return json.dumps(value, separators=(",", ":"))
    lines = [f"{json.dumps(key)}:{text(value)}" for key, value in record.items()]
    (CONTENT / name).write_text("{" + ",\n".join(lines) + "}\n", encoding="utf-8")


def initial_map_record():
    """A holm with a ring of sea around it, as wide as one can see from its shore."""
    def terrain(cell):
        hill, far = noise(5, *place(cell), 2.2), steps(cell, (0, 0))
        wild = "Forest" if hill > 0.1 else "Mountain" if hill < -0.7 else "Grassland"
        return "Ocean" if far > 4.6 + hill else wild if far > 2 else "Grassland"
    points = {cell: {"Id": 0, "Terrain": terrain(cell)} for cell in disc((0, 0), 9)}
    points[-1, 2]["Terrain"] = "Forest"
    boost = {"Multiplier": 1.5, "BuildingType": [], "ResourceType": "Food", "$version": "1"}
    points[2, 1] = {"Id": 1, "Terrain": "Grassland", "Building": "UnlockShrine", "ProdBoosts": [boost]}
    return {"Map": [{"Key": point(c), "Value": p} for c, p in points.items()], "Version": 1, "$version": "1"}


# ---------------------------------------------------------------- pictures

COLOURS = {"Grassland": 0x9CC267, "Forest": 0x5E9450, "Mountain": 0x9A9088, "Water": 0x74B8D4,
           "Swamp": 0x86946A, "Ocean": 0x3A6E9C, "Desert": 0xE3CB8C, "Void": 0x202830}
INKS = {"k": 0x2B2622, "w": 0xFFFFFF, "g": 0x3C6E3A, "s": 0x6E665F, "l": 0xE9E6E0, "b": 0xA9DAEA, "r": 0xC8372D,
        "y": 0xFFD23E, "p": 0x8A4FBF, "o": 0xE08A2E, "n": 0x7A4B26, "d": 0xCDB06C, "m": 0x5F6C48}
SPRITES = {     # rows from top to bottom, a dot is clear
    "Forest": "..g..../.ggg.g./.ggggggg/ggggggggg/..n.ggggg/......n..", "Mountain": "...l..../..lls.../..lsss.l/.lsssslls/.ssssssss",
    "Swamp": "m.m..../mmm.m.m/.m..mmm/.....m.", "Water": ".b.../b.b.b/...b.", "Desert": ".dd..../d..d.d./....d.d",
    "Castle": "w.w.w.w/wwwwwww/rrrrrrr/rrrkrrr/rrkkkrr/rrkkkrr",
    "VillageCenter": "...r.../..rrr../.rrrrr./rrrrrrr/.wwkww./.wwkww.", "building": "..o../.ooo./ooooo/.wnw./.wnw.",
    "Collectible": ".yyyyy./yyyyyyy/nnnynnn/nnnnnnn/nnnnnnn", "shrine": "...p.../..ppp../.pppp../..wpw../..ppp../.wwwww.",
    "BanditSmall": "..k../.kkk./kkrkk", "BanditMedium": "...k.../..kkk../.kkrkk./kkrrrkk",
    "BanditLarge": "....k..../...kkk.k./..kkkkkkk/.kkrrkrkk/kkrrrkrrk", "rare": ".kkk./kccck/kccck/kccck/.kkk.",
}
GEMS = {"Herbs": 0x52D64A, "Mercury": 0xD8E4F0, "Hardwood": 0xB5672E, "Resin": 0xFF9A2E, "Sulphur": 0xFFF04A}
HEX_WIDTH, ROW_STEP, SLOPE = 28, 24, 8          # a hexagon is ROW_STEP + SLOPE high


class Picture:
    def __init__(self, width, height, colour):
        self.width, self.height = width, height
        self.rows = [bytearray(colour.to_bytes(3, "big") * width) for _ in range(height)]

    def bar(self, left, right, y, colour):
        self.rows[y][left * 3:right * 3] = colour.to_bytes(3, "big") * (right - left)

    def hexagon(self, x, y, colour):
        """Fills the hexagon whose bounding box begins at (x, y); its rim is a little darker."""
        rim = sum((colour >> shift & 255) * 7 // 8 << shift for shift in (0, 8, 16))
        for row in range(ROW_STEP + SLOPE):
            half = min(row + 0.5, SLOPE, ROW_STEP + SLOPE - row - 0.5) / SLOPE * HEX_WIDTH / 2
            left, right = x + round(HEX_WIDTH / 2 - half), x + round(HEX_WIDTH / 2 + half)
            self.bar(left, right, y + row, rim)
            self.bar(left + 1, max(left + 1, right - 1), y + row, colour)

    def sprite(self, name, x, y, size, gem=None):
        """Draws the sprite around (x, y); `gem` replaces the ink of a rare resource."""
        rows = SPRITES[name].split("/")
        for j, row in enumerate(rows):
            for i, ink in enumerate(row):
                if ink != ".":
                    left, top = x + i * size - len(row) * size // 2, y + j * size - len(rows) * size // 2
                    for line in range(size):
                        self.bar(left, left + size, top + line, gem if gem and ink == "c" else INKS[ink])

    def save(self, path):
        def chunk(kind, data):
            return struct.pack(">I", len(data)) + kind + data + struct.pack(">I", zlib.crc32(kind + data))
        header = struct.pack(">IIBBBBB", self.width, self.height, 8, 2, 0, 0, 0)
        pixels = zlib.compress(b"".join(b"\0" + row for row in self.rows), 9)
        path.write_bytes(b"\x89PNG\r\n\x1a\n" + chunk(b"IHDR", header) + chunk(b"IDAT", pixels) + chunk(b"IEND", b""))


def draw(world, path):
    size = 2 * world.radius + 1
    picture = Picture(size * HEX_WIDTH + 16, size * ROW_STEP + SLOPE + 16, 0x22384C)
    for cell, terrain in world.terrain.items():
        east, _ = place(cell)
        x, y = 8 + round((east + world.radius) * HEX_WIDTH), 8 + (world.radius - cell[1]) * ROW_STEP
        shade = round(5 * noise(1, *place(cell), 0.7))
        picture.hexagon(x, y, sum(min(255, (COLOURS[terrain] >> s & 255) + shade) << s for s in (0, 8, 16)))
        middle = x + HEX_WIDTH // 2, y + (ROW_STEP + SLOPE) // 2
        building = "Castle" if cell == world.castle else world.building.get(cell, (None,))[0]
        mark = building if building in SPRITES else building and "building"
        mark = mark or cell in world.shrine and "shrine" or cell in world.rare and "rare"
        if mark:
            picture.sprite(mark, *middle, 2, GEMS.get(world.rare.get(cell)))
        elif terrain in SPRITES:
            picture.sprite(terrain, *middle, 2)
    picture.save(path)


def main(pictures):
    ids = tile_ids()
    for number, design in enumerate(DESIGNS, 1):
        world = Map(number, design)
        record = map_record(world, ids)
        write_json(f"Map{number}.json", record)
        if pictures:
            draw(world, Path(pictures[0]) / f"Map{number}.png")
        print(f"Map{number} {design['name']}: {record['BuildableTiles']} buildable tiles")
    write_json("TileIdInfo.json", tile_table_record(ids))
    write_json("InitialMapData.json", initial_map_record())


if __name__ == "__main__":
    main(sys.argv[1:])
