#pragma once
#include <map>
#include <set>
#include <string>
#include <vector>

#include "tools/simulate/Kinds.h"
#include "tools/simulate/Villages.h"

namespace game {
struct Goal;
}

namespace simulate {

inline constexpr double kDay = 86400;

/// A realm as far as its numbers go: what a reset keeps, and the run on the current map. It knows no places: every
/// store reaches every producer. Edicts, shrines and boosters count together as one factor: none before the first
/// reset, 1.1 after it, and 0.8 more on each further map.
class Realm {
public:
    struct Event {
        double clock, played;  // seconds
        std::string text;
    };

    Realm();

    /// Notes what happens for the first time.
    void Note(const std::string& text);

    // Production.
    void Refresh();  // after each purchase
    /// Worth a second that reaches the stores of a category, with more output of one kind or more carts.
    double Flow(size_t category, game::BuildingType kind = game::BuildingType::Count, double output = 0,
                double carts = 0) const;
    void Wait(double seconds, bool isPlaying);

    // Land.
    int Lands() const;        // all of it
    int BoughtLands() const;  // without what came with villages
    int FreeTiles(game::TerrainType terrain) const;
    Amounts ClaimCost(game::TerrainType terrain) const;
    bool CanClaim(game::TerrainType terrain) const;

    // Buildings and research.
    int Level(const std::string& tech) const;
    int CastleCap() const;
    bool IsUnlocked(game::BuildingType kind) const;
    double Boost(game::BuildingType kind) const;
    void RaiseCastle();
    void Build(game::BuildingType kind);
    void GiveUp(game::BuildingType kind);  // the lowest of them
    void Upgrade(game::BuildingType kind, int levels);
    void ChooseResearch();
    void MeetGoals();

    void VisitVillages();
    /// Chests and boosters are something new; what they do is part of the factor above.
    void TakeGift();

    double ResetGain() const;
    /// Leaves once the growth of prestige has passed its peak and production would triple, or double later on.
    bool MaybeReset();
    /// The scripted beginning of every run. It throws when a purchase would strand the player.
    void PlayOpening(double seconds);

    double clock = 0, played = 0, started = 0;
    double prestige = 0;
    int resets = 0, map = 0, castle = 1;
    std::map<game::BuildingType, std::vector<int>> buildings;  // levels, ascending
    std::map<game::BuildingType, int> manual;                  // how many wait for somebody to press their button
    std::map<game::BuildingType, int> unfetched;               // how many keep their goods until somebody comes
    std::map<game::TerrainType, int> used, empty;
    Amounts stock{}, collected{}, income{}, weight{};  // the weight is how much hangs on a category
    bool isResearching = false;
    double intake = 0;  // science that research takes in each second
    std::vector<Event> events;

private:
    void BeginRun();
    std::pair<double, size_t> Tapping() const;
    void FinishResearch();
    double ResearchCost(const std::string& tech) const;
    bool IsMet(const game::Goal& goal) const;

    std::map<std::string, int> techs_;
    std::string research_;
    double paid_ = 0, bestPace_ = 0;
    std::set<std::string> seen_;
    std::set<std::string> goals_;  // that are met
    size_t gifts_ = 0;
    Villages villages_;
    std::map<game::BuildingType, double> boosts_, output_;
    Amounts carts_{}, fetched_{};  // the part of the output that carts fetch by themselves
};

std::string ShowTime(double seconds);
std::string ShowAmount(double amount);

}  // namespace simulate
