#!/usr/bin/env python3
"""Works out governors from their seeds, independently of the game, and writes them down for its tests.

Usage: roll_governors.py > governors.tsv

The game must never roll a stored seed otherwise than this table says. The content beside it has the form of the game's
balance data, but stays as it is when that changes: the table changes only with the rules of rolling.
"""
import json
import math
import struct
from pathlib import Path

CLASSES = [("F", "Dt.FoodGov"), ("M", "Dt.MatGov"), ("S", "Dt.SciGov")]
# Content version, map of the village, highest map played; and seeds, some of which draw more traits on later maps.
PLACES = [(25, 0, 0), (25, 0, 1), (25, 1, 1), (25, 2, 3), (25, 4, 4), (25, 1, 5), (25, 5, 5),
          (18, 0, 0), (18, 1, 2), (18, 3, 3)]
SEEDS = [0, 2 ** 30 - 1, 134, 142, 261, 726]


def single(value):
    """The nearest number of single precision."""
    return struct.unpack("f", struct.pack("f", value))[0]


def rounded(value):
    """The nearest integer; from the middle, the even one."""
    fraction, whole = math.modf(value)
    if abs(fraction) == 0.5:
        return whole if whole % 2 == 0 else whole + math.copysign(1, value)
    return math.floor(value + 0.5) if value >= 0 else math.ceil(value - 0.5)


class Twister:
    """MT19937 with the reference seeding."""

    def __init__(self, seed):
        self.state = [seed & 0xFFFFFFFF]
        for i in range(1, 624):
            last = self.state[-1]
            self.state.append((1812433253 * (last ^ (last >> 30)) + i) & 0xFFFFFFFF)
        self.place = 624

    def bits(self):
        if self.place == 624:
            for i in range(624):
                y = (self.state[i] & 0x80000000) | (self.state[(i + 1) % 624] & 0x7FFFFFFF)
                self.state[i] = self.state[(i + 397) % 624] ^ (y >> 1) ^ (0x9908B0DF if y & 1 else 0)
            self.place = 0
        y = self.state[self.place]
        self.place += 1
        y ^= y >> 11
        y ^= (y << 7) & 0x9D2C5680
        y ^= (y << 15) & 0xEFC60000
        return y ^ (y >> 18)

    def integer(self):
        while (sample := self.bits() >> 1) == 0x7FFFFFFF:
            pass
        return sample

    def real(self):
        high, low = self.bits() >> 5, self.bits() >> 6
        return (high * 67108864.0 + low) / 9007199254740992.0

    def gauss(self, mean, deviation):
        while True:
            u = 2 * self.real() - 1
            v = 2 * self.real() - 1
            s = u * u + v * v
            if 0 < s < 1:
                return u * deviation * math.sqrt(math.log(s) * -2 / s) + mean

    def gauss_clamped(self, low, high):
        deviation = single(single(high - low) * 0.25)
        mean = single(single(single(high - low) * 0.5) + low)
        return single(rounded(max(low, min(high, self.gauss(mean, deviation))) * 100) / 100)


def bounds(trait):
    """In steps of a tenth."""
    low, high = (rounded(single(trait[name]) / 0.1) * 0.1 for name in ("Min", "Max"))
    return single(max(low, 1.1)), single(high)


def to_roll(value, low, high):
    return single(rounded(max(low, min(high, value)) * 100) / 100)


class Slots:
    """Keys by place; a new one takes the place freed last."""

    def __init__(self):
        self.places, self.free = [], []

    def add(self, key):
        if key in self.places:
            return
        if self.free:
            self.places[self.free.pop()] = key
        else:
            self.places.append(key)

    def remove(self, key):
        place = self.places.index(key)
        self.places[place] = None
        self.free.append(place)

    def keys(self):
        return [key for key in self.places if key is not None]


class Governor:
    def __init__(self, content, map_id, highest, seed):
        self.content, self.map_id, self.highest = content, map_id, highest
        self.random = Twister(seed)
        self.letter, table = CLASSES[self.random.integer() % 3]
        self.face = self.random.integer()
        self.traits, self.rolls, self.degrees = Slots(), {}, {}
        self.draw_from(table)
        self.draw_more(table)
        self.draw_degrees()

    def draw_from(self, table):
        entries = [e for e in self.content["GovernorTraitSpawnTableData"][table] if e["MinMap"] <= self.highest + 1]
        for entry in entries:
            if entry["Weight"] <= 0:
                self.draw(entry["TraitId"])
        weighted = [(e["TraitId"], single(e["Weight"])) for e in entries if e["Weight"] > 0]
        total = single(sum(weight for _, weight in weighted))
        if total == 0:
            return
        for _ in range(100):
            threshold = single(total * single(self.random.real()))
            running = 0.0
            for trait, weight in weighted:
                running = single(running + weight)
                if running >= threshold:
                    break
            else:
                continue
            if trait not in self.rolls:
                return self.draw(trait)
        raise ValueError("Failed to roll trait")

    def draw(self, trait_id):
        if trait_id.startswith("Dt."):
            return self.draw_from(trait_id)
        trait = self.content["GovTraits"][trait_id]
        low, high = bounds(trait)
        narrower = {0: 2.0, 1: 1.5}.get(self.highest)
        if narrower:
            width = single(single(high - low) / narrower)
            low = single(single(single(low + high) * 0.5) - single(width * 0.5))
            high = single(width + low)
        value = self.random.gauss(single(trait["Median"]), single(single(high - low) * 0.25))
        self.traits.add(trait_id)
        self.rolls[trait_id] = to_roll(value, low, high)
        self.degrees[trait_id] = 0

    def draw_more(self, table):
        for chance in [50, 20, 8] + [2] * 100:
            if self.random.integer() % 1000 <= 1000 - chance * self.map_id or len(self.rolls) >= 5:
                return
            self.draw_from(table)
            place = max(0, self.random.integer() % len(self.rolls) - 1)
            lost = self.traits.keys()[place]
            self.traits.remove(lost)
            del self.rolls[lost], self.degrees[lost]

    def degree(self, value):
        raw = 4 - next(i for i, least in enumerate([0.9998, 0.9992, 0.99, 0.95, 0.0]) if value >= least)
        if self.highest == 0:
            return min(raw, 1)
        return raw if self.highest >= 3 and self.map_id >= self.highest else min(raw, 2)

    def draw_degrees(self):
        slots = sum(len(m["VillageId"]) for m in self.content["MapCampaign"]["Maps"][:self.highest + 1])
        pool = sorted((self.degree(self.random.real()) for _ in range(2 * slots)), reverse=True)
        behind = self.highest - self.map_id
        shift = int(rounded(self.random.gauss_clamped(-2 * behind, behind // 2)))
        best = max(0, min(len(pool) - 2, 2 * behind + shift))
        first, last = self.traits.keys()[0], self.traits.keys()[-1]
        worse = self.random.integer() % 1000 < 900
        self.degrees[first] = pool[best + worse]
        self.degrees[last] = pool[best + (not worse)]

    def reroll(self, trait_id, luck, uproll, rolls_since_max, random):
        """Answers whether a plain roll has reached the maximum."""
        trait, roll = self.content["GovTraits"][trait_id], self.rolls[trait_id]
        low, high = bounds(trait)
        if uproll:
            center = single(roll + single(single(high - roll) * single(0.2)))
            deviation = single(single(high - roll) * 0.25)
        else:
            center, deviation = single(trait["Median"]), single(single(high - low) * single(0.2))
        patience = min(self.content["RrMax"], rolls_since_max)
        mean = single(self.content["RrStep"] * single(high - low) * patience + center)
        value = to_roll(max([0.0] + [random.gauss(mean, deviation) for _ in range(luck)]), low, high)
        if uproll and value <= roll:
            value = single(min(high, roll + 0.01))
        self.rolls[trait_id] = value
        return not uproll and single(high - value) <= single(0.01)

    def text(self):
        return " ".join(f"{t}:{self.rolls[t]:.9g}:{self.degrees[t]}" for t in self.traits.keys())


def main():
    print("version\tmap\thighest_map\tseed\tclass\tface\ttraits\trerolled")
    for version, map_id, highest in PLACES:
        content = json.loads(Path(__file__).with_name(f"content{version}.json").read_text())
        for seed in SEEDS:
            governor = Governor(content, map_id, highest, seed)
            before = governor.text()
            # Then his first trait with much luck after ten rolls, and his last one upwards.
            random = Twister(-1 - seed)
            traits = governor.traits.keys()
            is_highest = governor.reroll(traits[0], 3, False, 10, random)
            governor.reroll(traits[-1], 1, True, 0, random)
            print(version, map_id, highest, seed, governor.letter, governor.face, before,
                  governor.text() + (" max" if is_highest else ""), sep="\t")


main()
