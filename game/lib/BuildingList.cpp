#include "game/lib/BuildingList.h"

namespace game {

void BuildingList::AddValues(const BuildingList& other) {
    Own();
    AddAll(other, 1);
}

void BuildingList::OnAfterDeserialize() {
    BuildingList sorted;
    for (const Bse& entry : *this) sorted.AddValue(entry.T, entry.V);
    *this = sorted;
}

}  // namespace game
