#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "game/lib/ResourceList.h"

namespace game {

/// Every resource belongs to Food, Wood or Science, or to none, and is worth an amount of its category. The balance
/// data says so; before it is loaded no resource has a category.
namespace ResourceTools {

inline constexpr int NUMRES = static_cast<int>(ResourceType::Count);
inline constexpr int NUMCATEGORIES = 3;

/// Takes over the categories' tables, which hold the value of one unit of each of their resources.
void SetupLookupTables(const ResourceList& food, const ResourceList& wood, const ResourceList& science);

constexpr bool IsCategory(ResourceType type) { return type < ResourceType::Fruit; }
/// Count for a resource of no category.
ResourceType GetCategory(ResourceType type);
/// From a category to its first resource, from there to the next, and to Count after the last.
ResourceType NextInCategory(ResourceType type);
/// How many resources a category has, itself not counted.
int CountInCategory(ResourceType category);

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
