#include "game/services/RemoteSettings.h"

#include "engine/storage/Files.h"
#include "engine/storage/Json.h"

namespace game {

RemoteSettings& RemoteSettings::Main() {
    static RemoteSettings settings;
    return settings;
}

void RemoteSettings::Fetch() {
    const auto text = engine::Files::Read(engine::Files::DataFolder() / "remote-settings.json");
    Values values;
    if (text) {
        const engine::JsonDocument document(*text);
        for (const auto& [key, value] : document.Root().Members()) {
            const bool isSwitch = value.GetKind() == engine::JsonValue::Kind::Boolean;
            values[std::string(key)] = isSwitch ? value.AsBool() : value.AsInt64();
        }
    }
    fetched_ = std::move(values);
}

int64_t RemoteSettings::GetLong(std::string_view key) const {
    for (const Values* values : {&active_, &defaults_})
        if (const auto found = values->find(key); found != values->end()) return found->second;
    return 0;
}

}  // namespace game
