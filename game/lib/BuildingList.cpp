#include "game/lib/BuildingList.h"

#include "game/lib/Schema.h"

namespace game {

void BuildingList::AddValues(const BuildingList& other) {
    Own();
    AddAll(other, 1);
}

void BuildingList::Describe(Schema& d) {
    AmountList::Describe(d);
    d.AfterReading(&BuildingList::OnAfterDeserialize);
}

void BuildingList::OnAfterDeserialize() {
    BuildingList sorted;
    for (const Bse& entry : *this) sorted.AddValue(entry.T, entry.V);
    *this = sorted;
}

}  // namespace game
