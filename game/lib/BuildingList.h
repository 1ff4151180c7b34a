#pragma once
#include <span>

#include "game/lib/AmountList.h"
#include "game/lib/Enums.h"

namespace game {

/// An amount for each kind of building. Copying shares the entries, see AmountList.
class BuildingList : public AmountList<BuildingType> {
public:
    using Bse = Entry;

    BuildingList() = default;
    BuildingList(std::initializer_list<Bse> amounts) {
        for (const Bse& entry : amounts) AddValue(entry.T, entry.V);
    }
    /// The same amounts in entries of its own.
    BuildingList Copy() const {
        BuildingList copy;
        copy.CopyFrom(*this);
        return copy;
    }

    double GetValue(BuildingType type) const { return Get(type); }
    double operator[](BuildingType type) const { return Get(type); }
    void SetValue(BuildingType type, double amount) { Set(type, amount); }
    void AddValue(BuildingType type, double amount) { Add(type, amount); }
    void AddValues(const BuildingList& other);
    void SubtractValues(const BuildingList& other) { AddAll(other, -1); }

    /// Sorts and merges what was read from a file.
    void OnAfterDeserialize();
    void Describe(Schema& d);
};

}  // namespace game
