#!/usr/bin/env python3
"""A wrong number in the designers' tables is named with its table and row, and nothing is written then.

Usage: balance_test.py PATH_OF_MAKE_BALANCE
"""
import os
import re
import subprocess
import sys
import tempfile
from concurrent.futures import ThreadPoolExecutor
from pathlib import Path

ASSETS = Path(__file__).resolve().parents[2] / "assets"

# table, a text in it, what stands there instead, what the program says; {line} is that of the text, {next} the one below
MISTAKES = [
    ("buildings.csv", "Farm,Grassland", "Fram,Grassland", 'buildings.csv:{line}: kind: unknown name "Fram"'),
    ("buildings.csv", "Bread,40,", "Bread,1,", "buildings.csv, row Bakery: the product must be worth more"),
    ("buildings.csv", "Hunter,Forest,Meat,4", "Hunter,Forest,Planks,4", "row Hunter: the product is"),
    ("resources.csv", "Meat,Food,4", "Meat,Food,four", 'resources.csv:{line}: value: "four" is not a number'),
    ("campaign.csv", "2,Twinwater,6,1.55,280", "2,Twinwater,6,1.55,0", "campaign.csv, row Twinwater: the gates must rise"),
    ("loot.csv", "D.Nothing,,,", "D.Nothing,D.Upgrade.1,1,1", "row D.Nothing: the table holds itself"),
    ("loot.csv", "D.LotsBoosters.1,D.Booster.1,", "D.LotsBoosters.1,,", "row D.LotsBoosters.1: it cannot hold "),
    ("loot.csv", "D.Boosters.1,D.Booster.1,80,2", "D.Boosters.1,D.Booster.1,60,2", "row D.Boosters.1: the chest's card tells other odds"),
    ("items.csv", "Lc.Green.1,Chest,40,0,,,,D.Green,10,D.SureUpgrade.1", "Lc.Green.1,Chest,40,0,,,,D.Green,0,", "row Lc.Green.1: its card tells of a guarantee"),
    ("research.csv", "Tech.University,Infrastructure,Science,University,,100000,,1,,10+5*19",
     "Tech.University,Infrastructure,Science,University,,100000,,1,,10+5*19 100*1", "row Tech.University: its last level changes nothing"),
    ("research.csv", "Science,University,", "Science,,", "row Tech.University: it needs the terrain or building"),
    ("research.csv", "Food,,Water,", "Food,,,", "row Tech.WaterSettlement: it needs the terrain or building"),
    ("research.csv", "Tech.University:2,3,,10+5*19", "Tech.University:2,3,,", "row Tech.Academy: it needs a list"),
    ("buildings.csv", "Wine,5,8,Fruit:10", "Wine,5,8,", "row Tech.Winery: a refinery needs inputs"),
    ("research.csv", "Tech.Winery,Refinery", "Tech.Winery,Generator", "row Tech.Winery: its building takes inputs"),
    ("research.csv", "300000,Tech.Foodgatherer:1,1", "300000,Tech.Winery:1,1", "row Tech.Winery: it cannot be reached"),
    ("research.csv", "Tech.WaterSettlement:1 Tech.Sawmill:1", "Tech.WaterSettlement:1 Tech.Sawmill:101", "it needs a level that Tech.Sawmill does not have"),
    ("buildings.csv", "Fruit,0.2,2,,Food,1,0.6,4,0,1.12", "Fruit,0.2,2,,Food,1,60,4,0,1.12", "row Foodgatherer: a new player must be able"),
    ("buildings.csv", "Foodgatherer,,,,,,Food,5,0.55753,1,0,1.35", "Foodgatherer,,,,,,Food,5,0.55753,1,0,0.9", "levelup_power: 0.9 is less than 1"),
    ("research.csv", "Tech.Academy,Infrastructure,Science,Academy,,8e10,Tech.AdeptShack:2 Tech.University:2,3,,10+5*19",
     "Tech.Academy,Infrastructure,Science,Academy,,8e10,Tech.AdeptShack:2 Tech.University:2,3,,10+5*20", "row Tech.Academy: the other tables end"),
    ("prestige.csv", "Food,2e9,2.42", "Food,2e9,1.42", "row Food: factors must rise"),
    ("governor-levels.csv", "2,1.25e8,", "2,1.25e7,", "row 2: a price must be 0 or more, and none less than the last"),
    ("buildings.csv", "Castle,,,,,,Food,3,300", "Castle,,,,,,Food,1,300", "row Castle: its steps must stand in the order"),
    ("constants.csv", "ResourceCollectorLoadTime,1,", "ResourceCollectorLoadTime,0,", "constants.csv:6: value: 0 is less than 0.001"),
    ("villages.csv", "1,3,3,5 1,", "1,3,3,,", "villages.csv:5: building_levels: all villages of a map"),
    ("villages.csv", "1,3,3,5 1,1.6e8,", "1,3,3,5 1,0,", "row 1: village 3 needs demands in all three"),
    ("intake.csv", "100,7.855e9,2.929e16,2.98,4.17\n", "", "intake.csv, row 100: levels 1 to 100 are needed"),
    ("daily-rewards.csv", "3,15,2,0,0", "3,0,0,0,0", "row 3: a day must give something"),
    ("daily-rewards.csv", "3,15,2,0,0", "3,15,2,0", "daily-rewards.csv:4: 4 cells for 5 columns"),
    ("goods.csv", "", "good,price\nFish,3\n", "goods.csv: nothing reads this table"),
    ("buildings.csv", "Bakery,Grassland", "Bakery,Swamp", 'terrain: the game has Bakery on "Grassland"'),
    ("buildings.csv", "Bakery,,,,,,Food,101", "Bakery,,Wine,,,,Food,101", "product: only the first row of Bakery"),
    ("buildings.csv", "Castle,Grassland,,,,,Food,2,19,1,0,1\n", "Tavern,Grassland,,,,,Food,1,9,1,0,1\nCastle,Grassland,,,,,Food,2,19,1,0,1\n", "row Tavern: tools/balance/Rules.cpp has no rules for this kind"),
    ("buildings.csv", "Meat:3000 Herbs:600", "Meat:3000 Herbs:6oo", 'inputs: "6oo" is not a number'),
    ("research.csv", "Tech.WaterSettlement:1 Tech.Sawmill:1", "Tech.WaterSettlement Tech.Sawmill:1", 'prerequisites: "Tech.WaterSettlement" has no number'),
    ("resources.csv", "Meat,Food,4\n", "Meat,Food,4\nMeat,Food,5\n", 'resources.csv:{next}: resource: "Meat" stands in line {line} already'),
    ("research.csv", "Tech.ForestSettlement,TileUnlock", "Tech.GrasslandSettlement,TileUnlock", 'research.csv:4: id: "Tech.GrasslandSettlement" stands'),
    ("traits.csv", "Trt.AGG.Peaks,", "Trt.AGG.Meadows,", 'id: "Trt.AGG.Meadows" stands in line'),
    ("traits.csv", "1.4,1,Production,,Foodgatherer ", "1.4,1,Production,,", "row Trt.AGG.AllProd: it lacks Foodgatherer"),
    ("constants.csv", "PrestigeProductionBoost,", "PrestigePerLand,", 'name: "PrestigePerLand" stands in line 2 already'),
    ("shrines.csv", "2,2,production", "2,9,production", "shrines.csv:5: shrine: rows must count up"),
    ("loot.csv", "D.Green,D.Boosters.1,-1,1\n", "D.Green,D.Boosters.1,-1,1\n" * 2, "loot.csv:3: the same row stands in line 2"),
    ("loot.csv", "D.Green,D.Boosters.1", "D.Gren,D.Boosters.1", "row D.Gren: no chest and no other table draws from it"),
    ("trait-spawns.csv", "Dt.FoodGov,Trt.FGG.Foragers", "Dt.FodGov,Trt.FGG.Foragers", "row Dt.FodGov: no governor draws"),
    ("prestige.csv", "Food,2e8", "Food,2e7", "row Food: thresholds must rise"),
    ("campaign.csv", "2,Twinwater,6,1.55", '2,Twinwater,6,"1,55"', "campaign.csv:3: cells have no quotes"),
    ("daily-rewards.csv", "day,gems,boosters,green_chests,blue_chests", "day;gems;boosters;green_chests;blue_chests",
     "daily-rewards.csv:1: commas must stand between the cells"),
    ("items.csv", "Tb.Prd.All.1,Booster,15,0,AP,2,3600", "Tb.Prd.All.1,Booster,15,0,AP,0,0", "row Tb.Prd.All.1: it gives nothing"),
    ("items.csv", "Cof.Food.1,Coffer,20,0,Food,60", "Cof.Food.1,Coffer,20,0,Food,nan", 'value: "nan" is not a number'),
]


NUMBER = re.compile(r"(?<![\w.-])(?=[\d.]*[1-9])\d")  # its first digit, when it stands alone and is not 0


def find_minus_signs():
    """For each column that holds numbers a row with a minus sign before one of them."""
    for table in (ASSETS / "balance").glob("*.csv"):
        names, *rows = (line.split(",") for line in table.read_text().splitlines())
        for column, name in enumerate(names):
            row = next((row for row in rows if NUMBER.search(row[column])), None)
            if row and name != "meaning":
                wrong = [*row[:column], NUMBER.sub(r"-\g<0>", row[column], 1), *row[column + 1:]]
                yield table.name, "\n" + ",".join(row) + "\n", "\n" + ",".join(wrong) + "\n", table.name


def run(program, table, old, new, spreadsheet=False):
    with tempfile.TemporaryDirectory() as folder:
        tables, output = Path(folder, "tables"), Path(folder, "output")
        tables.mkdir()
        output.mkdir()
        if table and not old:
            (tables / table).write_text(new)
        for source in (ASSETS / "balance").glob("*.csv"):
            text = source.read_text()
            if source.name == table:
                assert text.count(old) == 1, f"{table} no longer holds {old!r} once"
                text = text.replace(old, new)
            format = {"encoding": "utf-8-sig", "newline": "\r\n"} if spreadsheet else {}
            (tables / source.name).write_text(text, **format)
        done = subprocess.run([program, tables, ASSETS / "content", output], capture_output=True, text=True)
        return done.returncode, done.stderr, list(output.iterdir())


def check(table, old, new, message):
    if "{line}" in message:
        before = (ASSETS / "balance" / table).read_text().partition(old)[0]
        line = before.count("\n") + 1
        message = message.format(line=line, next=line + 1)
    code, said, written = run(sys.argv[1], table, old, new)
    if code == 1 and message in said and not written:
        return ""
    return f"{table}, {new!r}: exit code {code}, {len(written)} files written, said:\n{said}"


def check_whole(spreadsheet):
    code, said, written = run(sys.argv[1], "", "", "", spreadsheet)
    if code == 0 and len(written) == 7:
        return ""
    return f"the tables as they are, {spreadsheet=}: exit code {code}, {len(written)} files written, said:\n{said}"


with ThreadPoolExecutor(os.cpu_count()) as side_by_side:
    checks = [side_by_side.submit(check, *mistake) for mistake in [*MISTAKES, *find_minus_signs()]]
    checks += [side_by_side.submit(check_whole, spreadsheet) for spreadsheet in (False, True)]
failures = [one.result() for one in checks if one.result()]
for failure in failures:
    print(failure)
sys.exit(bool(failures))
