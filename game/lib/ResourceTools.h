#pragma once
#include <array>
#include <string>
#include <string_view>
#include <vector>

#include "game/lib/ResourceList.h"

namespace game {

/// Every resource belongs to Food, Wood or Science, or to none, and is worth an amount of its category.
class ResourceCategories {
public:
    /// No resource has a category.
    ResourceCategories();
    /// The lists hold the value of one unit of each resource of a category.
    ResourceCategories(const ResourceList& food, const ResourceList& wood, const ResourceList& science);

    /// Count for a resource of no category.
    ResourceType CategoryOf(ResourceType type) const { return category_[Place(type)]; }
    double ValueOf(ResourceType type) const { return value_[Place(type)]; }
    /// From a category to its first resource, from there to the next, and to Count after the last.
    ResourceType Next(ResourceType type) const { return next_[Place(type)]; }
    /// How many resources a category has, itself not counted.
    int CountIn(ResourceType category) const { return count_.at(static_cast<size_t>(category)); }

private:
    /// The last place stands for Count and everything above.
    static constexpr size_t kPlaces = static_cast<size_t>(ResourceType::Count) + 1;
    static size_t Place(ResourceType type) { return std::min(static_cast<size_t>(type), kPlaces - 1); }
    void Add(ResourceType category, const ResourceList& table);

    std::array<ResourceType, kPlaces> category_, next_;
    std::array<double, kPlaces> value_{};
    std::array<int, 3> count_{};
};

namespace ResourceTools {

inline constexpr int NUMRES = static_cast<int>(ResourceType::Count);
inline constexpr int NUMCATEGORIES = 3;

/// Each thread works with the categories of its balance data. They must stay until it uses others.
void UseCategories(const ResourceCategories& categories);
const ResourceCategories& Categories();

constexpr bool IsCategory(ResourceType type) { return type < ResourceType::Fruit; }
inline ResourceType GetCategory(ResourceType type) { return Categories().CategoryOf(type); }

/// Turns every resource into its worth of its category. A resource of no category is an error.
void SummarizeVirtualInPlace(ResourceList& resources);
void SummarizeVirtual(const ResourceList& resources, ResourceList& out);

/// An empty list with entries of its own: copies of it share what is added later.
inline ResourceList CreateResourceList() { return ResourceList().Copy(); }
/// Zeros, one for each resource.
inline std::vector<double> CreateResourceMultiplierList() { return std::vector<double>(NUMRES); }

/// The resource with this name or number; Count for everything else.
ResourceType TryParseString(std::string_view text);

}  // namespace ResourceTools

namespace ResourceTypeTools {

/// All that can be had, and Count as the last.
inline constexpr auto TYPES = [] {
    std::array<ResourceType, ResourceTools::NUMRES> types{};
    size_t count = 0;
    for (const auto& entry : EnumNames<ResourceType>::entries) {
        if (entry.value != ResourceType::Oil) types[count++] = entry.value;
    }
    return types;
}();

/// In the player's language.
std::string GetName(ResourceType type, bool plural = false);

}  // namespace ResourceTypeTools
}  // namespace game
