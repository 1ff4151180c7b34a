// Reads changed saves until the time is up: fuzz_saves FOLDER SECONDS [SEED]
// The folder holds whole saves as plain JSON. A save that crashes the reader, or that is read but comes out otherwise
// once it is written again, is left there as found-SEED.json. In a build that tells which code has run
// (WAINWRIGHT_SANITIZER=fuzz), changes that reach new code are changed further.
#include <chrono>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <random>
#include <string>
#include <vector>

#include "game/entities/GameContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/saves/SaveGame.h"
#include "game/saves/SaveText.h"

namespace {

bool reached[1 << 16];
bool reachedNew = false;

}  // namespace

/// Called by all other code of a build for fuzzing, also before the sanitizers are ready.
extern "C" [[gnu::no_sanitize_coverage, gnu::no_sanitize("address,undefined")]] void __sanitizer_cov_trace_pc() {
    const auto place = reinterpret_cast<uintptr_t>(__builtin_return_address(0)) >> 1;
    bool& before = reached[(place ^ place >> 16) % std::size(reached)];
    if (before) return;
    before = true;
    reachedNew = true;
}
extern "C" [[gnu::weak]] void __sanitizer_set_death_callback(void (*callback)());

namespace game {
namespace {

class Mutator {
public:
    Mutator(uint32_t seed, const std::vector<std::string>& all) : random_(seed), all_(all) {}

    std::string Change(std::string text) {
        for (size_t changes = 1 + Below(4); changes > 0 && !text.empty(); --changes) ChangeOnce(text);
        return text;
    }
    size_t Below(size_t bound) { return random_() % bound; }

private:
    void ChangeOnce(std::string& text) {
        static const char* const kTokens[] = {
            "0",     "-1",   "2147483647", "9223372036854775807",    "1e308", "NaN",  "-Infinity", "null",     "[]",
            "{}",    "true", "\"\"",       "{\"$ref\":\"1\"}",       "[[",    "]]",   "\"$id\":\"1\",", "\"$content\":[1],",
            "\\u0000", "\xff", "-0.0",     "\"0001-01-01T00:00:00Z\"", ",",   "\"$version\":\"1\","};
        const size_t at = Below(text.size()), length = std::min(Below(40), text.size() - at);
        switch (Below(6)) {
            case 0:
                text.erase(at, length);
                break;
            case 1:
                text.insert(at, text.substr(Below(text.size()), length));
                break;
            case 2:
                text[at] = static_cast<char>(Below(256));
                break;
            case 3:
                text.insert(at, kTokens[Below(std::size(kTokens))]);
                break;
            case 4:
                ReplaceValue(text, at, kTokens[Below(std::size(kTokens))]);
                break;
            default: {
                const std::string& other = all_[Below(all_.size())];
                if (!other.empty()) text.insert(at, other.substr(Below(other.size()), Below(200)));
            }
        }
    }
    /// The value behind the next colon.
    static void ReplaceValue(std::string& text, size_t from, const char* value) {
        const size_t colon = text.find(':', from);
        if (colon == std::string::npos) return;
        const size_t end = text.find_first_of(",}]", colon);
        if (end != std::string::npos) text.replace(colon + 1, end - colon - 1, value);
    }

    std::mt19937 random_;
    const std::vector<std::string>& all_;
};

template <class E>
void Load(const std::vector<SavedEntity>& entities, Context<E>& context) {
    for (const SavedEntity& entity : entities) entity.CreateIn(context);
}

/// Answers whether the save was read and came out the same. Refusals are exceptions, and all right.
bool Survives(const std::string& text) {
    UnpackedSave read;
    try {
        read = SaveText::Unpack(text);
        GameContext game;
        GameMetaStateContext meta;
        Load(read.game->Data, game);
        Load(read.game->GameMetaState, meta);
    } catch (const std::exception&) {
        return true;
    }
    const std::string written = SaveText::ToJson(*read.game);
    return SaveText::ToJson(*SaveText::Unpack(written).game) == written;
}

std::string current, findings;

void Keep() { std::ofstream(findings, std::ios::binary) << current; }

int Fuzz(const std::filesystem::path& folder, double seconds, uint32_t seed) {
    std::vector<std::string> saves;
    for (const auto& entry : std::filesystem::directory_iterator(folder)) {
        std::ifstream file(entry.path(), std::ios::binary);
        saves.emplace_back(std::istreambuf_iterator<char>(file), std::istreambuf_iterator<char>());
    }
    if (saves.empty()) {
        fprintf(stderr, "No saves in %s\n", folder.c_str());
        return 2;
    }
    findings = folder / ("found-" + std::to_string(seed) + ".json");
    if (__sanitizer_set_death_callback) __sanitizer_set_death_callback(Keep);

    Mutator mutator(seed, saves);
    const auto end = std::chrono::steady_clock::now() + std::chrono::duration<double>(seconds);
    size_t tried = 0;
    for (; std::chrono::steady_clock::now() < end; ++tried) {
        current = tried < saves.size() ? saves[tried] : mutator.Change(saves[mutator.Below(saves.size())]);
        reachedNew = false;
        bool survived = false;
        try {
            survived = Survives(current);
        } catch (const std::exception& error) {
            fprintf(stderr, "Cannot be written again: %s\n", error.what());
        }
        if (!survived) {
            Keep();
            fprintf(stderr, "Found %s\n", findings.c_str());
            return 1;
        }
        if (reachedNew && current.size() < 20'000) saves.push_back(current);
    }
    printf("%zu saves tried, %zu of them reached new code\n", tried, saves.size());
    return 0;
}

}  // namespace
}  // namespace game

int main(int count, char** arguments) {
    if (count < 3) {
        fprintf(stderr, "Usage: %s FOLDER SECONDS [SEED]\n", arguments[0]);
        return 2;
    }
    const uint32_t seed = count > 3 ? static_cast<uint32_t>(std::stoul(arguments[3])) : std::random_device{}();
    return game::Fuzz(arguments[1], std::stod(arguments[2]), seed);
}
