#pragma once
#include <memory>

#include "engine/base/Event.h"
#include "game/content/BalanceData.h"

namespace game {

/// The rules that price, produce, store and carry everything. This header holds the balance data they work with. Each
/// topic adds its rules in a header of its own:
///
///                     from the balance data alone     for a running game (game/rules)
///     prices          BuildingCosts, Automation       building/BuildingPrices, building/CollectionAutomation
///     production      Production                      economy/BoostedProduction
///     carts, bridges  Transport                       economy/TransportCapacity
///     research        Advancement
///     governors       Advancement                     governors/GovernorRules
///     prestige        Prestige                        prestige/RunPrestige
///     villages, camps                                 villages/VillageRules, land/Bandits
namespace BalanceTools {

/// The balance data of this thread; throws when it was given none. A set never changes, so a rule may keep a reference
/// while it runs.
const BalanceData& Data();
/// Finds what the rules look up in a set that was just read, and lets them know it as that version. Throws when the set
/// is incomplete.
void Prepare(BalanceData& data, int version);

/// Makes a set that was just read the running game's. Main thread. Answers false, and changes nothing, when the set is
/// empty or not of the expected version; throws, and changes nothing, when it is incomplete. The rules know it as the
/// version `replacementVersion`.
bool Activate(std::shared_ptr<BalanceData> data, int expectedVersion, int replacementVersion);

/// The new version, after each activation.
extern engine::Event<int> BalanceDataChanged;
/// Experiments change single values here, before a set becomes active.
extern engine::Event<BalanceData&> BalanceDataPreparing;
/// The same for the set that is active already. It becomes another set: who works with the old one is not disturbed.
void ChangeActive(const std::function<void(BalanceData&)>& change);

/// Lets this thread work with a set for a while: another thread with the game's, or the main thread with an older
/// version.
class Using {
public:
    explicit Using(std::shared_ptr<const BalanceData> data);
    ~Using();
    Using(const Using&) = delete;
    Using& operator=(const Using&) = delete;

private:
    std::shared_ptr<const BalanceData> before_;
};
/// This thread's set or none, for the job that hands it to `Using` on another thread.
std::shared_ptr<const BalanceData> Share();

/// What a building takes in, as an input or to store it.
const std::vector<ResourceType>& CollectedResourceTypesForBuildingType(BuildingType type);
/// The category of the first of them; Count for a building that collects nothing.
ResourceType CollectedResourceCategoryForBuildingType(BuildingType type);

}  // namespace BalanceTools
}  // namespace game
