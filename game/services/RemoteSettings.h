#pragma once
#include <cstdint>
#include <map>
#include <string>
#include <string_view>

namespace game {

/// Settings that the game's makers change from afar: a file of JSON in the data folder, {"resethint_ab1": 3}. What was
/// fetched holds once it is activated; a key without a value has its default.
class RemoteSettings {
public:
    static RemoteSettings& Main();

    void SetDefault(std::string_view key, int64_t value) { defaults_[std::string(key)] = value; }
    /// Throws when there are settings that cannot be read; those from before stay.
    void Fetch();
    void Activate() { active_ = fetched_; }
    int64_t GetLong(std::string_view key) const;

private:
    using Values = std::map<std::string, int64_t, std::less<>>;
    Values defaults_, fetched_, active_;
};

}  // namespace game
