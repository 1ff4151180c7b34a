#pragma once
#include <string>

/// Kinds of boosts, told by their ids.
namespace game::BoostIds {

// A governor's boost reaches the buildings around the castle or around a village centre.
inline bool IsGovBoostCastle(const std::string& id) { return id.starts_with("GovB_C"); }
inline bool IsGovBoostVillage(const std::string& id) { return id.starts_with("GovB_V"); }
inline bool IsGovBoost(const std::string& id) { return IsGovBoostCastle(id) || IsGovBoostVillage(id); }

inline bool IsTechBoost(const std::string& id) { return id.starts_with("Tech_"); }
inline bool IsMapBoost(const std::string& id) { return id.starts_with("MapB_"); }
inline bool IsAdjacencyBoost(const std::string& id) { return id.starts_with("Adj"); }
inline bool IsPermaUpgradeBoost(const std::string& id) { return id.starts_with("PuP") || id.starts_with("PuT"); }
/// Bought, for ever, on everything.
inline bool IsIapBoost(const std::string& id) { return id.starts_with("Iap_"); }
/// From an item.
inline bool IsTimedBoost(const std::string& id) { return id.starts_with("Tb"); }
/// For watching a film.
inline bool IsAdBoost(const std::string& id) { return id == "AdCartSpeedBoost1" || id == "AdProductionBoost1"; }
/// Asked only of boosts on a cell: those that are of no other kind.
inline bool IsRoyalEdict(const std::string& id) {
    return !IsGovBoost(id) && !IsTechBoost(id) && !IsMapBoost(id) && !IsIapBoost(id) && !IsAdBoost(id) &&
           !IsAdjacencyBoost(id);
}

}  // namespace game::BoostIds
