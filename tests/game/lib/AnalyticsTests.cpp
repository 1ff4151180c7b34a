#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/base/Log.h"
#include "game/lib/AnalyticsServices.h"
#include "game/lib/Enums.h"
#include "game/lib/MainThreadDispatcher.h"

namespace game {
namespace {

using Analytics::Parameters;
using testing::ElementsAre;
using testing::HasSubstr;

class AnalyticsTest : public testing::Test {
protected:
    AnalyticsTest() {
        MainThreadDispatcher::Main().InitFromMainThread();
        Analytics::SetServices({
            .event =
                [this](std::string_view name, const Parameters& parameters) {
                    told.emplace_back(name);
                    sent = parameters;
                    if (name == "fails") throw std::runtime_error("no service");
                },
            .engineEvent = [this](std::string_view name, auto&) { told.push_back("engine " + std::string(name)); },
            .survivedException = [this](std::string_view details) { told.emplace_back(details); },
        });
    }
    ~AnalyticsTest() override {
        Analytics::SetDependencyStatus(Analytics::kUnavailable);
        Analytics::SetServices({});
    }

    std::vector<std::string> told;
    Parameters sent;
};

TEST_F(AnalyticsTest, OnlyTheEnginesEventsGoOutBeforeTheServiceIsReady) {
    Analytics::LogEvent("early");
    Analytics::LogException(std::runtime_error("early"));
    Analytics::LogEngineEvent("early");
    EXPECT_THAT(told, ElementsAre("engine early"));
}

TEST_F(AnalyticsTest, SendsWhatItCanAndReportsTheRest) {
    Analytics::SetDependencyStatus(Analytics::kAvailable);
    std::string logged;
    const auto hook = engine::Log::Hook([&](const auto& entry) { logged += entry.text; });
    Analytics::LogEvent("mixed", {{"yes", true}, {"kind", BuildingType::Castle}, {"half", 0.5f}, {"none", {}}});
    EXPECT_EQ(sent, (Parameters{{"yes", int64_t{1}}, {"kind", "Castle"}, {"half", 0.5}, {"none", 0}}));
    EXPECT_THAT(logged, HasSubstr("Invalid param in event mixed: none"));

    Parameters many;
    for (int i = 0; i < 26; ++i) many[std::to_string(i)] = i;
    Analytics::LogEvent("many", many);
    EXPECT_EQ(sent.size(), 26u);
    Analytics::LogEvent("fails");
    EXPECT_THAT(told, ElementsAre("mixed", HasSubstr("Too many analytics params"), "many", "fails",
                                  HasSubstr("no service")));
}

}  // namespace
}  // namespace game
