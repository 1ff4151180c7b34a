/*
 * Keeps one shared, read-only balance set for each thread and replaces whole sets instead of
 * editing them in place. Activate checks a set that was just read, prepares it, lets listeners
 * adjust it and only then puts it in use, while ChangeActive swaps in an altered copy. Using
 * borrows a set for a scope, and Share hands out the pointer that another thread needs for that.
 */
#include "game/content/BalanceTools.h"

#include <stdexcept>

#include "game/content/TimedBoosts.h"
#include "game/lib/BuildingTypeTools.h"
#include "game/lib/Logger.h"
#include "game/lib/Text.h"

namespace game {

engine::Event<int> BalanceTools::BalanceDataChanged;
engine::Event<BalanceData&> BalanceTools::BalanceDataPreparing;

namespace {

std::shared_ptr<const BalanceData>& InUse() {
    thread_local std::shared_ptr<const BalanceData> data;
    return data;
}

// Swaps the set and its resource categories together, so the two always match. The categories are
// read first, because the move empties `data`.
std::shared_ptr<const BalanceData> Use(std::shared_ptr<const BalanceData> data) {
    static const ResourceCategories none;
    ResourceTools::UseCategories(data ? data->Categories : none);
    return std::exchange(InUse(), std::move(data));
}

}  // namespace

const BalanceData& BalanceTools::Data() {
    if (const auto& data = InUse()) return *data;
    throw std::logic_error("This thread was given no balance data");
}
std::shared_ptr<const BalanceData> BalanceTools::Share() { return InUse(); }

BalanceTools::Using::Using(std::shared_ptr<const BalanceData> data) : before_(Use(std::move(data))) {}
// Nested scopes must end in reverse order, on the thread that opened them, since each puts back
// what it found.
BalanceTools::Using::~Using() { Use(std::move(before_)); }

void BalanceTools::Prepare(BalanceData& data, int version) {
    data.DataVersion = version;
    data.PostLoad();
}

bool BalanceTools::Activate(std::shared_ptr<BalanceData> data, int expectedVersion, int replacementVersion) {
    // Has to come before Prepare, which overwrites DataVersion with the replacement.
    if (data->DataVersion != expectedVersion) {
        Logger::Error(Format("BData expected version was {0} but got {1} ", expectedVersion, data->DataVersion));
        return false;
    }
    if (!data->IsLoaded()) {
        Logger::Error("BalanceData not loaded");
        return false;
    }
    Prepare(*data, replacementVersion);
    BalanceDataPreparing.Raise(*data);
    TimedBoosts::CreateItemBoostDefinitionsFromData(*data);
    Use(std::move(data));
    // Needs the new set in use already: the level lookup reads the unlocks through Data().
    BuildingTypeIter::Setup(CastleUnlocks::GetLevelForBuildingUnlock);
    Logger::Debug(Format("Activated BData V{0} based on {1}", replacementVersion, expectedVersion));
    BalanceDataChanged.Raise(replacementVersion);
    return true;
}

void BalanceTools::ChangeActive(const std::function<void(BalanceData&)>& change) {
    // The copy takes over the values PostLoad derived, and PostLoad does not run again, so a
    // change to their sources does not reach them.
    const auto changed = std::make_shared<BalanceData>(Data());
    change(*changed);
    Use(changed);
}

const std::vector<ResourceType>& BalanceTools::CollectedResourceTypesForBuildingType(BuildingType type) {
    static const std::vector<ResourceType> none;
    const std::vector<ResourceType>* collected = Data().CollectedResources.Find(type);
    return collected ? *collected : none;
}

ResourceType BalanceTools::CollectedResourceCategoryForBuildingType(BuildingType type) {
    const std::vector<ResourceType>& collected = CollectedResourceTypesForBuildingType(type);
    return collected.empty() ? ResourceType::Count : ResourceTools::GetCategory(collected.front());
}

}  // namespace game
