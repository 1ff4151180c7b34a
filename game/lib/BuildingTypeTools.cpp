#include "game/lib/BuildingTypeTools.h"

#include <algorithm>
#include <stdexcept>

#include "game/lib/Localisation.h"
#include "game/lib/Published.h"
#include "game/lib/Text.h"

namespace game {

namespace {

using enum BuildingType;

constexpr size_t kCount = static_cast<size_t>(Count);
constexpr size_t Index(BuildingType type) { return static_cast<size_t>(type); }

constexpr BuildingType kFood[] = {Farm,   FoodStore,   Foodgatherer, Hunter,   Winery,     HerbalistHut, FishermanHut,
                                  Bakery, ButcherShop, SpiceFarm,    SaltMine, Distillery, CuringShop,   Tavern};
constexpr BuildingType kWood[] = {Woodcutter, Stockpile, Sawmill,   ClayPit,  Quarry,          Kiln,    ForesterLodge,
                                  Carpentry,  CoalMine,  MasonShop, IronMine, EngineeringHall, Smelter, Blacksmith};
constexpr BuildingType kScience[] = {Library,        Shaman,      AdeptShack,   PaperMill,      OutcastHovel,
                                     Bookbinder,     SquidFisher, MangroveFarm, VolcanoOutpost, Apothecary,
                                     AlchemistTower, Laboratory,  DyeWorks,     Scriptorium};

/// Where kinds stand that no castle level unlocks; the others follow by number.
constexpr int kUnsorted = 99999;
using SortKeys = std::array<int, kCount + 1>;

struct BuildOrder {
    SortKeys keys;
    std::vector<BuildingType> types;
    friend bool operator==(const BuildOrder&, const BuildOrder&) = default;

    explicit BuildOrder(const std::function<int(BuildingType)>& unlockLevel) {
        for (const auto& [type, name] : EnumNames<BuildingType>::entries) {
            keys[Index(type)] = kUnsorted + static_cast<int>(type);
            if (type == Count || type == UnlockTower || type == PortalTower) continue;
            types.push_back(type);
            if (const int level = unlockLevel(type); level >= 1) keys[Index(type)] = level;
        }
        // The first buildings of a game come first, whatever unlocks them.
        constexpr std::pair<BuildingType, int> kFirst[] = {{Foodgatherer, 0}, {FoodStore, 1}, {Woodcutter, 3},
                                                           {Sawmill, 4},      {Stockpile, 5}, {Shaman, 6},
                                                           {Library, 7}};
        for (const auto& [type, key] : kFirst) keys[Index(type)] = key;
        std::ranges::stable_sort(types, {}, [this](BuildingType type) { return keys[Index(type)]; });
    }
};

Published<BuildOrder>& Order() {
    static Published<BuildOrder> order{BuildOrder([](BuildingType) { return -1; })};
    return order;
}

}  // namespace

std::string BuildingTypeTools::GetName(BuildingType type, bool plural) {
    const BuildingType named = IsLandConnector(type) ? RemapBuildingVariants(type) : type;
    std::string name = T("Building/" + ToString(named), Plural{plural ? 2 : 1});
    return name.empty() ? ToString(type) : name;
}

std::string BuildingDesc::Description(BuildingType type) {
    const std::string* text = Localisation::Main().Translation("BuildingDesc/" + ToString(type));
    return text ? *text : "";
}

ResourceType BuildingTypeTools::GetResourceGroup(BuildingType type) {
    static constexpr auto kGroups = [] {
        std::array<ResourceType, kCount + 1> groups{};
        groups.fill(ResourceType::Count);
        for (const BuildingType food : kFood) groups[Index(food)] = ResourceType::Food;
        for (const BuildingType wood : kWood) groups[Index(wood)] = ResourceType::Wood;
        for (const BuildingType science : kScience) groups[Index(science)] = ResourceType::Science;
        return groups;
    }();
    return kGroups[std::min(Index(type), kCount)];
}

HexCoord BuildingTypeTools::GetLandConnectorDirection(BuildingType type) {
    if (!IsLandConnector(type)) throw std::invalid_argument("Invalid direction request");
    constexpr HexCoord kDirections[] = {HexCoord::East, HexCoord::SouthEast, HexCoord::SouthWest};
    return kDirections[(Index(type) - Index(Bridge)) % 3];
}

BuildingType BuildingTypeTools::RemapBuildingVariants(BuildingType type) {
    if (type < Bridge || type > Collectible || type == Portal) return type;
    if (type < Tunnel) return Bridge;
    return type < Portal ? Tunnel : Settlement;
}

const std::vector<BuildingType>& BuildingTypeIter::Types() { return Order().Get().types; }
void BuildingTypeIter::Setup(const std::function<int(BuildingType)>& unlockLevel) {
    Order().Set(BuildOrder(unlockLevel));
}

int BuildingTypeIter::BuildTypeSorter(BuildingType first, BuildingType second) {
    const SortKeys& keys = Order().Get().keys;
    return keys[Index(first)] - keys[Index(second)];
}

}  // namespace game
