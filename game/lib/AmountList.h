#pragma once
#include <algorithm>
#include <initializer_list>
#include <limits>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "game/lib/EnumNames.h"
#include "game/lib/NumberExt.h"
#include "game/lib/RecyclingAllocator.h"

namespace game {

class Schema;

/// Amounts by kind: what ResourceList and BuildingList have in common.
///
/// A list refers to its entries. Copying it gives a second list that refers to the same entries, so writes through
/// either are seen by both; Copy() gives one of its own. A fresh list refers to none, reads as empty and makes its
/// entries at its first write.
///
/// Entries are sorted by kind, one for each kind. Setting an amount to 0 removes the entry; adding up to 0 keeps it.
template <NamedEnum Kind>
class AmountList {
public:
    struct Entry {
        Kind T;
        double V;
        friend bool operator==(const Entry&, const Entry&) = default;
        void Describe(Schema& d);
    };
    using Entries = std::vector<Entry, RecyclingAllocator<Entry>>;

    std::shared_ptr<Entries> R;

    bool IsEmpty() const { return Count() == 0; }
    int Count() const { return R ? static_cast<int>(R->size()) : 0; }
    const Entry* begin() const { return R ? R->data() : nullptr; }
    const Entry* end() const { return R ? R->data() + R->size() : nullptr; }

    double Sum() const {
        double sum = 0;
        for (const Entry& entry : *this) sum += entry.V;
        return sum;
    }
    /// The first entry with the greatest amount; (Count, 0) when there is none.
    Entry MaxVal() const {
        Entry max{Kind::Count, -std::numeric_limits<double>::max()};
        for (const Entry& entry : *this) {
            if (entry.V > max.V) max = entry;
        }
        return max.T == Kind::Count ? Entry{Kind::Count, 0} : max;
    }

    void Clear() {
        if (R) R->clear();
    }
    /// Takes over the other list's amounts, not its entries.
    void CopyFrom(const AmountList& other) {
        if (R && R == other.R) return;
        Own().assign(other.begin(), other.end());
    }
    void FixSorting() {
        if (R) std::ranges::stable_sort(*R, {}, &Entry::T);
    }

    /// "[Wood:12, Planks:1.5K]"
    std::string ToString() const {
        if (!R) return "null";
        std::string text = "[";
        for (const Entry& entry : *this) {
            if (text.size() > 1) text += ", ";
            text += game::ToString(entry.T) + ":" + NumberExt::ToIdleNumShort(entry.V);
        }
        return text + "]";
    }

    /// {"R":[{"T":"Wood","V":12.5}],"$version":"1"}; lists that share their entries are stored so.
    void Describe(Schema& d);

    /// Whether both refer to the same entries. Amounts are not compared.
    friend bool operator==(const AmountList& a, const AmountList& b) { return a.R == b.R; }

protected:
    AmountList() = default;

    double Get(Kind kind) const {
        for (const Entry& entry : *this) {
            if (entry.T >= kind) return entry.T == kind ? entry.V : 0;
        }
        return 0;
    }
    void Set(Kind kind, double amount) {
        Entries& entries = Own();
        const auto place = Find(entries, kind);
        const bool present = place != entries.end() && place->T == kind;
        if (present && amount == 0) {
            entries.erase(place);
        } else if (present) {
            place->V = amount;
        } else if (amount != 0) {
            entries.insert(place, {kind, amount});
        }
    }
    void Add(Kind kind, double amount) {
        if (amount == 0) return;
        Entries& entries = Own();
        const auto place = Find(entries, kind);
        if (place != entries.end() && place->T == kind) {
            place->V += amount;
        } else {
            entries.insert(place, {kind, amount});
        }
    }
    /// Walks both lists at once. The other list may be this one.
    void AddAll(const AmountList& other, double sign) {
        size_t place = 0;
        for (int i = 0; i < other.Count(); ++i) {
            const Entry entry = (*other.R)[static_cast<size_t>(i)];
            if (entry.V == 0) continue;
            Entries& entries = Own();
            if (place > 0 && entries[place - 1].T >= entry.T) place = 0;
            while (place < entries.size() && entries[place].T < entry.T) ++place;
            if (place < entries.size() && entries[place].T == entry.T) {
                entries[place].V += sign * entry.V;
            } else {
                entries.insert(entries.begin() + static_cast<std::ptrdiff_t>(place), {entry.T, sign * entry.V});
            }
        }
    }

    Entries& Own() {
        if (!R) R = std::allocate_shared<Entries>(RecyclingAllocator<Entries>());
        return *R;
    }
    /// The entry of the kind, or the place where it belongs.
    static typename Entries::iterator Find(Entries& entries, Kind kind) {
        return std::ranges::find_if(entries, [kind](const Entry& entry) { return entry.T >= kind; });
    }
};

}  // namespace game
