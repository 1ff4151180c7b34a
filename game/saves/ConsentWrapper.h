#pragma once
#include <optional>
#include <string>

#include "engine/time/DateTime.h"

namespace game {

/// What the player has agreed to. Every save that goes to the backend carries it.
namespace ConsentWrapper {

bool AreTermsAndPricacyPolicyAccepted();
void RecordTermsAccepted();

/// None before, and when the kept date cannot be read.
std::optional<engine::DateTimeOffset> GetDate();
/// None: there is only one kind of consent so far.
std::optional<std::string> GetConsentType();
/// Of the game that asked.
int GetAppVersion();

}  // namespace ConsentWrapper
}  // namespace game
