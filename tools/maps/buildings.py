"""What maps need to know of the designers' table of buildings."""
import csv
from pathlib import Path

TABLE = Path(__file__).resolve().parents[2] / "assets" / "balance" / "buildings.csv"


def producers():
    """Every kind that makes something, with its terrain."""
    with open(TABLE, encoding="utf-8-sig", newline="") as file:
        return {row["kind"]: row["terrain"] for row in csv.DictReader(file) if row["product"] not in ("", "none")}
