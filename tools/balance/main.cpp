// Makes the balance data of every content version from the designers' tables.
// Usage: make_balance TABLES MAPS OUTPUT (folders). Names each breach of the game's rules, and then writes nothing.

#include <iostream>

#include "engine/storage/Files.h"
#include "game/content/ContentVersions.h"
#include "game/content/GameData.h"
#include "game/lib/StringSerializationApi.h"
#include "tools/balance/ReadTables.h"
#include "tools/balance/Rules.h"

namespace {

using namespace game::ContentVersionManager;

void Write(const std::filesystem::path& file, const std::string& text) {
    if (engine::Files::Read(file) == text) return;
    if (!engine::Files::Write(file, text)) throw std::runtime_error("cannot write " + file.string());
}

void WriteVersion(game::BalanceData& data, int version, const std::filesystem::path& folder) {
    data.DataVersion = version;
    const std::string text = game::StringSerializationApi::Serialize(data, true);
    const std::string name = "BalanceData" + std::to_string(version);
    Write(folder / (name + ".json"), text);
    if (version >= FIRST_CONTENT_VERSION_WITH_CHECKSUM)
        Write(folder / (name + "_c.txt"), game::GameData::ChecksumOf(text));
}

}  // namespace

int main(int count, char** arguments) {
    if (count != 4) {
        std::cerr << "usage: make_balance TABLES MAPS OUTPUT\n";
        return 2;
    }
    try {
        game::BalanceData data = balance::ReadTables(arguments[1], arguments[2]);
        game::BalanceData complete = data;
        complete.DataVersion = LATEST_CONTENT_VERSION;
        complete.PostLoad();
        const std::vector<std::string> breaches = balance::FindBreaches(complete);
        for (const std::string& breach : breaches) std::cerr << breach << '\n';
        if (!breaches.empty()) return 1;

        for (int version = LATEST_CONTENT_VERSION; version >= FIRST_CONTENT_VERSION_WITH_CHECKSUM; --version) {
            if (HasOwnFile(version)) WriteVersion(data, version, arguments[3]);
        }
        WriteVersion(data, BALANCE_B_VERSION, arguments[3]);
        return 0;
    } catch (const std::exception& error) {
        std::cerr << error.what() << '\n';
        return 1;
    }
}
