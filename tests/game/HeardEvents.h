#pragma once
#include <string>
#include <vector>

#include "game/lib/AnalyticsServices.h"
#include "game/lib/Text.h"

namespace game {

/// Writes down what the game tells while it lives: "LandTotal Amount=3", and "engine LandTotal Amount=3" for the second
/// service. Parameters that many events have in common are written as [State].
class HeardEvents {
public:
    HeardEvents() {
        Analytics::SetServices({
            .event = [this](auto name, auto& parameters) { lines.push_back(LineOf(name, parameters)); },
            .engineEvent = [this](auto name,
                                  auto& parameters) { lines.push_back("engine " + LineOf(name, parameters)); },
            .userProperty = [this](auto name, auto value) { lines.push_back(Format("user {0}={1}", name, value)); },
            .crashKey = [this](auto key, auto value) { lines.push_back(Format("crash {0}={1}", key, value)); },
        });
        Analytics::SetDependencyStatus(Analytics::kAvailable);
    }
    ~HeardEvents() {
        Analytics::SetDependencyStatus(Analytics::kUnavailable);
        Analytics::SetServices({});
    }
    HeardEvents(const HeardEvents&) = delete;
    HeardEvents& operator=(const HeardEvents&) = delete;

    std::vector<std::string> lines;

private:
    static std::string LineOf(std::string_view name, const Analytics::Parameters& parameters) {
        static constexpr std::string_view kState[] = {"InitialBuild",
                                                      "Resets",
                                                      "HoursSinceLastReset",
                                                      "DaysSinceStart",
                                                      "PrestigeS",
                                                      "MaxTiles",
                                                      "MapId",
                                                      "SaveId",
                                                      "BVer",
                                                      "Govs"};
        const bool hasState = parameters.contains("InitialBuild");
        std::string line = std::string(name) + (hasState ? " [State]" : "");
        for (const auto& [key, value] : parameters) {
            if (hasState && std::ranges::find(kState, key) != std::end(kState)) continue;
            line += " " + key + "=";
            if (const auto* text = std::get_if<std::string>(&value.Get())) line += *text;
            if (const auto* whole = std::get_if<int64_t>(&value.Get())) line += std::to_string(*whole);
            if (const auto* number = std::get_if<double>(&value.Get())) line += Format("{0:0.##}", *number);
        }
        return line;
    }
};

}  // namespace game
