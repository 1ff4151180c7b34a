#include "game/lib/ResourceList.h"

#include <algorithm>
#include <stdexcept>

namespace game {

ResourceList::ResourceList(std::initializer_list<Rse> amounts) {
    for (const Rse& entry : amounts) AddResource(entry.T, entry.V);
}

ResourceList ResourceList::Copy() const {
    ResourceList copy;
    copy.CopyFrom(*this);
    return copy;
}

void ResourceList::SetResource(ResourceType type, double amount) { Set(type, amount); }

void ResourceList::AddResource(ResourceType type, double amount) { Add(type, amount); }

void ResourceList::SetResourceIfBigger(ResourceType type, double amount) {
    if (amount > Get(type)) Set(type, amount);
}

void ResourceList::AddResourceEnsureResultGreaterEqualZero(ResourceType type, double amount) {
    Entries& entries = Own();
    const auto place = Find(entries, type);
    if (place != entries.end() && place->T == type) {
        place->V = std::max(place->V + amount, 0.0);
    } else {
        entries.insert(place, {type, std::max(amount, 0.0)});
    }
}

void ResourceList::AddResources(const ResourceList& other) {
    Own();
    AddAll(other, 1);
}

void ResourceList::SubtractResources(const ResourceList& other) { AddAll(other, -1); }

void ResourceList::Multiply(double factor) {
    if (!R) return;
    for (Rse& entry : *R) entry.V *= factor;
    std::erase_if(*R, [](const Rse& entry) { return entry.V == 0; });
}

void ResourceList::ClearNonWhitelisted(const std::set<ResourceType>& whitelist) {
    if (R) std::erase_if(*R, [&](const Rse& entry) { return !whitelist.contains(entry.T); });
}

void ResourceList::FromOldList(const std::vector<double>& dense) {
    R.reset();
    Own();
    const size_t kinds = std::min(dense.size(), static_cast<size_t>(ResourceType::Count));
    for (size_t i = 0; i < kinds; ++i) AddResource(static_cast<ResourceType>(i), dense[i]);
}

std::vector<double> ResourceList::ToOldFormat() const {
    if (IsEmpty()) return {};
    std::vector<double> dense(static_cast<size_t>(ResourceType::Grains) + 1);
    for (const Rse& entry : *this) {
        if (entry.T > ResourceType::Grains) throw std::runtime_error("Can't convert to old format");
        dense[static_cast<size_t>(entry.T)] = entry.V;
    }
    return dense;
}

}  // namespace game
