#include "game/saves/ConsentWrapper.h"

#include "engine/storage/Preferences.h"
#include "engine/time/Clock.h"
#include "engine/time/DateText.h"
#include "game/lib/AppVersion.h"
#include "game/lib/Logger.h"

namespace game {
namespace {

constexpr std::string_view kDate = "AdConsent.Date", kVersion = "AdConsent.Version", kType = "AdConsent.Type";
engine::Preferences& Stored() { return engine::Preferences::Main(); }

}  // namespace

bool ConsentWrapper::AreTermsAndPricacyPolicyAccepted() { return !Stored().GetString(kDate).empty(); }

void ConsentWrapper::RecordTermsAccepted() {
    Stored().SetString(kDate, engine::ToText(engine::Clock::Main().Now()));
    Stored().SetInt(kVersion, kAppPackageVersion);
    Stored().Save();
}

std::optional<engine::DateTimeOffset> ConsentWrapper::GetDate() {
    const std::string kept = Stored().GetString(kDate);
    const std::optional<engine::DateTimeOffset> date = engine::ParseDateTime(kept);
    if (!date && !kept.empty()) Logger::Error("The date of the player's consent cannot be read");
    return date;
}

std::optional<std::string> ConsentWrapper::GetConsentType() {
    return Stored().Has(kType) ? std::optional(Stored().GetString(kType)) : std::nullopt;
}
int ConsentWrapper::GetAppVersion() { return Stored().GetInt(kVersion, kAppPackageVersion); }

}  // namespace game
