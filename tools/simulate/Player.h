#pragma once
#include "tools/simulate/Realm.h"

namespace simulate {

/// Buys what pays back soonest, waits for what is close, and resets when a run has passed its peak.
class Player {
public:
    explicit Player(Realm& realm) : realm_(realm) {}

    /// Answers how many things were bought.
    int Play(double seconds);

private:
    enum class Act { Castle, Claim, Upgrade, Automate, Fetch, Build, Replace };
    struct Offer {
        double score;  // growth for each second that the whole plan costs
        Amounts cost;
        Act act;
        game::BuildingType kind = game::BuildingType::Count;
        int levels = 0;
        game::BuildingType old = game::BuildingType::Count;
    };

    void FindOffers();
    void OfferUpgrade(game::BuildingType type, const std::vector<int>& levels);
    void OfferBuilding(const Kind& kind);
    void OfferLand();
    void OfferReplacement(const Kind& kind, double gain, const Amounts& cost, const Amounts& full);
    void Add(double gain, const Amounts& full, Offer offer);
    void Do(const Offer& offer);

    double Growth(size_t category, double flow) const;
    double SecondsUntil(const Amounts& cost) const;

    Realm& realm_;
    std::vector<Offer> offers_;
};

}  // namespace simulate
