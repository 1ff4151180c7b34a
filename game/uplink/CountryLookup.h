#pragma once
#include <string>

#include "engine/time/Routine.h"
#include "game/uplink/Background.h"

namespace engine {
class Component;
}

namespace game {

/// In which country the player is, as the backend sees it. What an earlier run has heard is in force until then.
class CountryLookup {
public:
    /// Asks until there is an answer. The routine belongs to the owner.
    void Start(engine::Component& owner);

    /// Two letters, "BE"; empty until it is known.
    const std::string& Country() const { return country_; }
    bool HasResult() const { return !country_.empty(); }
    /// Chests may not be sold there.
    bool IsLootBoxRestriced() const { return country_ == "BE"; }

private:
    engine::Routine Ask();
    void OnAnswer(const std::string& body);

    std::string country_;
    bool isAsking_ = false, isAnswered_ = false;
    Background background_;
};

}  // namespace game
