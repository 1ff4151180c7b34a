#pragma once
#include <concepts>
#include <cstdint>
#include <exception>
#include <string>
#include <string_view>
#include <variant>

#include "game/lib/EnumNames.h"
#include "game/lib/OrderedMap.h"

namespace game {

/// What the game tells about how it is played, and about what went wrong. Any thread may call, and no failure of the
/// services reaches the caller:
///
///     Analytics::LogEvent("GovQ_Failed", parameters);
///     Analytics::LogEvent("Exp_Egb1", "bab", 2);
namespace Analytics {

/// A whole number, a number or a text. A bool goes as 1 or 0 and an enumeration by its name.
class Value {
public:
    using Data = std::variant<std::monostate, int64_t, double, std::string>;

    Value() = default;  // none: reported as a mistake, and sent as 0
    Value(std::integral auto number) : data_(static_cast<int64_t>(number)) {}
    Value(std::floating_point auto number) : data_(static_cast<double>(number)) {}
    Value(NamedEnum auto value) : data_(std::string(NameOf(value))) {}
    Value(std::string text) : data_(std::move(text)) {}
    Value(std::string_view text) : data_(std::string(text)) {}
    Value(const char* text) : data_(std::string(text)) {}

    const Data& Get() const { return data_; }
    friend bool operator==(const Value&, const Value&) = default;

private:
    Data data_;
};
using Parameters = OrderedMap<std::string, Value>;

void LogEvent(std::string_view name, const Parameters& parameters = {});
void LogEvent(std::string_view name, std::string_view parameter, Value value);
void SetUserProperty(std::string_view name, std::string_view value);
void SetUserId(std::string_view id);
void SetScreen(std::string_view name);

/// Reports what the game survived, without a line in the log; Logger::Exception writes that, too.
void LogException(const std::exception& exception);
/// Who plays which save, for crash reports. Never hand over the save's password.
void CrashlyticsSetUserId(std::string_view userId, std::string_view saveId);

/// The engine's own statistics, a second service that is always ready.
void LogEngineEvent(std::string_view name, const Parameters& parameters = {});
void SetCrashMetadata(std::string_view key, std::string_view value);

}  // namespace Analytics
}  // namespace game
