#pragma once
#include <set>
#include <vector>

#include "game/lib/AmountList.h"
#include "game/lib/Enums.h"

namespace game {

/// A cost, stock, flow, limit or reward: an amount for each kind of resource.
/// Copying shares the entries, see AmountList.
class ResourceList : public AmountList<ResourceType> {
public:
    using Rse = Entry;

    ResourceList() = default;
    ResourceList(std::initializer_list<Rse> amounts);
    /// The same amounts in entries of its own.
    ResourceList Copy() const;

    double GetResource(ResourceType type) const { return Get(type); }
    double operator[](ResourceType type) const { return Get(type); }
    void SetResource(ResourceType type, double amount);
    void SetResourceIfBigger(ResourceType type, double amount);
    void AddResource(ResourceType type, double amount);
    /// Keeps the result at 0 or above, and an entry for it.
    void AddResourceEnsureResultGreaterEqualZero(ResourceType type, double amount);
    void AddResources(const ResourceList& other);
    void SubtractResources(const ResourceList& other);
    void Multiply(double factor);
    void ClearNonWhitelisted(const std::set<ResourceType>& whitelist);

    /// Old saves hold a list of amounts by resource number.
    void FromOldList(const std::vector<double>& dense);
    std::vector<double> ToOldFormat() const;
};

}  // namespace game
