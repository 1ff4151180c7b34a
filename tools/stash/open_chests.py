#!/usr/bin/env python3
"""Opens chests as the game does, to tell whether the game still does. Written apart from the game's own code.

open_chests.py FOLDER reads the tables there (loot.csv, chests.csv) and writes openings.csv. The tables are a copy made
once: they never change with the balance. `Chests.OpenAsEver` opens the same chests in the game.
"""
import csv
import random
import struct
import sys
from pathlib import Path

UNKNOWN = 9999999

# (the chests of one log, what the backend counted before: chest, products and how many chests ago each came).
# A chest is (product, version of its content, seed).
LOGS = [
    ([("Lc.Green.1", 25, 1), ("Lc.Blue.2", 25, 2), ("Lc.Purple.3", 25, 3), ("Lc.Govtools.Free.1", 25, 4)], {}),
    ([("Lc.Green.1", 25, -1), ("Lc.Green.1", 25, 2147483647), ("Lc.Green.1", 25, -2147483648)], {}),
    # The tenth chest without an upgrade has one for sure, then the count begins anew.
    ([("Lc.Green.1", 25, seed) for seed in range(100, 113)], {}),
    ([("Lc.Blue.2", 25, 7), ("Lc.Blue.2", 25, 8)], {"Lc.Blue.2": {"_T": 40, "Pu.Prd.Mat.2": 9, "Pu.Trn.Sci.2": 31}}),
    ([("Lc.Purple.3", 25, 9), ("Lc.Purple.3", 25, 10)], {"Lc.Purple.3": {"_T": 8}}),
    # Chests in chests.
    ([("Lc.Nest.1", 25, seed) for seed in (11, 12, 13)], {}),
    # Older content. It has other tables, and no guarantee before version 18.
    ([("Lc.Green.1", 20, seed) for seed in (21, 22, 23, 24)], {}),
    ([("Lc.Green.1", 17, seed) for seed in (21, 22, 23, 24)], {"Lc.Green.1": {"_T": 50}}),
    ([("Lc.Green.1", 20, 31), ("Lc.Green.1", 25, 31), ("Lc.Green.1", 17, 31)], {}),
]


def single(value):
    """Rounds to single precision."""
    return struct.unpack("f", struct.pack("f", value))[0]


class Twister:
    """MT19937 with its reference seeding."""

    def __init__(self, seed):
        state = [seed & 0xFFFFFFFF]
        for i in range(1, 624):
            state.append((1812433253 * (state[-1] ^ state[-1] >> 30) + i) & 0xFFFFFFFF)
        self.random = random.Random()
        self.random.setstate((3, tuple(state) + (624,), None))

    def fraction(self):
        return self.random.random()

    def integer(self):
        while True:
            sample = self.random.getrandbits(32) >> 1
            if sample != 2147483647:
                return sample


class Content:
    def __init__(self, folder, version):
        self.version = version
        self.tables, self.chests = {}, {}
        for row in csv.DictReader(open(folder / "loot.csv")):
            if int(row["since"]) <= version < int(row["until"]):
                table = self.tables.setdefault(row["table"], [])
                if row["drop"]:
                    table.append((row["drop"], single(float(row["weight"])), int(row["quantity"])))
        for row in csv.DictReader(open(folder / "chests.csv")):
            self.chests[row["chest"]] = (row["table"], int(row["interval"]), row["guarantee"])
        self.upgrades = {drop for table in self.tables.values() for drop, _, _ in table if drop.startswith("Pu.")}

    def draw(self, product, twister):
        """The items as (product, seed); only chests have a seed."""
        if product.startswith("Lc."):
            return [(product, twister.integer())]
        if not product.startswith("D."):
            return [(product, None)]
        table = self.tables[product]
        items = []
        if not table:
            return items
        for drop, weight, quantity in table:
            if weight < 0:
                for _ in range(quantity):
                    items += self.draw(drop, twister)
        chances = [entry for entry in table if entry[1] > 0]
        threshold = single(single(sum(weight for _, weight, _ in chances)) * single(twister.fraction()))
        reached = 0.0
        for drop, weight, quantity in chances:
            reached = single(reached + weight)
            if threshold <= reached:
                for _ in range(quantity):
                    items += self.draw(drop, twister)
                break
        return items


class Log:
    def __init__(self, counted):
        self.counted, self.openings = counted, []

    def since(self, chest, product):
        record = self.counted.get(chest)
        count = 0 if record is None and product == "_T" else (record or {}).get(product, UNKNOWN)
        for opened, given in self.openings:
            if opened == chest:
                count = 0 if product in given else count + 1
        return min(count, UNKNOWN)

    def open(self, content, chest, seed):
        table, interval, guarantee = content.chests[chest]
        twister = Twister(seed)
        items = content.draw(table, twister)
        if content.version > 17 and interval > 0 and not any(product in content.upgrades for product, _ in items):
            waited = min(self.since(chest, product) for product in content.upgrades)
            if waited == UNKNOWN:
                waited = self.since(chest, "_T")
                waited = 0 if waited == UNKNOWN else waited
            if interval - waited < 2:
                items += content.draw(guarantee, twister)
        if content.version > 17:
            self.openings.append((chest, {product for product, _ in items}))
        return items


def main(folder):
    with open(folder / "openings.csv", "w", newline="") as file:
        out = csv.writer(file, lineterminator="\n")
        out.writerow(["log", "counted", "chest", "version", "seed", "gives"])
        for number, (chests, counted) in enumerate(LOGS, 1):
            log = Log(counted)
            before = " ".join(f"{chest}/{product}={count}" for chest, record in counted.items()
                              for product, count in record.items())
            waiting = list(chests)
            while waiting:
                chest, version, seed = waiting.pop(0)
                items = log.open(Content(folder, version), chest, seed)
                gives = " ".join(product if inner is None else f"{product}:{inner}" for product, inner in items)
                out.writerow([number, before, chest, version, seed, gives])
                # Those that lay in it hold content of the same version.
                waiting += [(product, version, inner) for product, inner in items if inner is not None]


if __name__ == "__main__":
    main(Path(sys.argv[1]))
