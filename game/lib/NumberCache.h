#pragma once
#include <cstdint>
#include <string>
#include <unordered_map>

namespace game {

/// The latest texts of numbers. Past 300 texts, those go that were neither stored nor read during the last 150 stores.
class NumberCache {
public:
    static constexpr size_t MAX_ENTRIES = 300;

    const std::string* GetFromCache(double value);
    void AddToCache(double value, std::string text);
    void Clear() { cache_.clear(); }

private:
    struct Entry {
        uint32_t stamp;
        std::string text;
    };
    std::unordered_map<uint64_t, Entry> cache_;  // by the number's bits: NaN must find itself
    uint32_t version_ = 0;
};

}  // namespace game
