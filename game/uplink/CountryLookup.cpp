#include "game/uplink/CountryLookup.h"

#include "engine/scene/Component.h"
#include "engine/storage/Preferences.h"
#include "game/lib/Logger.h"
#include "game/lib/StringSerializationApi.h"
#include "game/uplink/BackendChoice.h"

namespace game {
namespace {

constexpr const char* kCountry = "Country";
constexpr float kUntilOnline = 2.2f, kUntilNextTry = 10;

struct CountryData {
    std::string country;

    void Describe(Schema& d) { d("country", country); }
};

}  // namespace

void CountryLookup::Start(engine::Component& owner) {
    country_ = engine::Preferences::Main().GetString(kCountry);
    owner.StartRoutine(Ask());
}

engine::Routine CountryLookup::Ask() {
    for (;;) {
        while (!BackendChoice::IsReachable()) co_await engine::Seconds(kUntilOnline);
        isAsking_ = true;
        background_.Start(
            "Country",
            [backend = BackendChoice::Current()](const std::stop_token& stop) {
                return backend({.path = BackendPaths::kCountry, .credentials = {}, .body = {}, .stop = stop});
            },
            [this](const BackendReply& reply) {
                isAsking_ = false;
                if (reply.status == BackendReply::kOk) OnAnswer(reply.body);
            });
        co_await engine::Until([this] { return !isAsking_; });
        if (isAnswered_) co_return;
        co_await engine::Seconds(kUntilNextTry);
    }
}

void CountryLookup::OnAnswer(const std::string& body) {
    CountryData data;
    try {
        data = StringSerializationApi::Deserialize<CountryData>(body);
    } catch (const std::exception&) {
        return;  // asked again like one that never came
    }
    Logger::Debug("Country: " + data.country);
    if (data.country.empty()) return;
    isAnswered_ = true;
    country_ = data.country;
    engine::Preferences::Main().SetString(kCountry, country_);
}

}  // namespace game
