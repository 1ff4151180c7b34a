#include "backend/service/Store.h"

#include <openssl/evp.h>
#include <openssl/hmac.h>

#include "engine/base/Log.h"
#include "engine/storage/Encoding.h"
#include "game/uplink/Secret.h"

namespace backend {
namespace {

constexpr int kFormat = 2;

constexpr const char* kMakeTables[] = {
    "CREATE TABLE backend (key TEXT)",
    // What a save is found by is signed: whoever guesses learns nothing from the time that looking takes.
    "CREATE TABLE slot (seal TEXT PRIMARY KEY, save_id TEXT, maker TEXT, version TEXT, editable INTEGER, about TEXT, "
    "save TEXT)",
    "CREATE INDEX slots_of_maker ON slot (save_id, maker, version)",
    "CREATE TABLE deleted_slot (seal TEXT PRIMARY KEY)",
    "CREATE TABLE access (save_id TEXT, identity TEXT, PRIMARY KEY (save_id, identity))",
    "CREATE TABLE dataset (identity TEXT, name TEXT, about TEXT, PRIMARY KEY (identity, name))",
    "CREATE TABLE report (id INTEGER PRIMARY KEY, identity TEXT, about TEXT)",
    "CREATE INDEX reports_of_identity ON report (identity)",
};

/// From the first format, in which a slot stayed that of the identity that had begun it, whoever else used it.
constexpr const char* kUpgrade[] = {
    "DROP INDEX slots_of_save_id",
    "CREATE INDEX slots_of_maker ON slot (save_id, maker, version)",
    // Strangers have let each other in before the player came. Who belongs here shows his password again.
    "DELETE FROM access WHERE NOT EXISTS (SELECT 1 FROM slot WHERE save_id = access.save_id AND maker = save_id)",
    "UPDATE slot SET maker = save_id WHERE EXISTS (SELECT 1 FROM access WHERE save_id = slot.save_id AND identity = "
    "maker)",
};

}  // namespace

Store::Tables::Tables(const std::filesystem::path& file, const std::string& newKey, Readers readers)
    : Database(file, readers) {
    Transaction transaction(*this);
    const int64_t format = Format();
    if (format > kFormat) throw std::runtime_error("A later version has written " + file.string());
    if (format == 0) {
        for (const char* statement : kMakeTables) Run(statement);
        Run("INSERT INTO backend VALUES (?)", newKey.empty() ? game::NewSecret(64) : newKey);
    } else if (format == 1) {
        for (const char* statement : kUpgrade) Run(statement);
    }
    if (format < kFormat) Run("PRAGMA user_version = " + std::to_string(kFormat));
    key_ = Key();
    transaction.Commit();
}

int64_t Store::Tables::Format() {
    auto found = Run("PRAGMA user_version");
    return found.Next() ? found.Number(0) : 0;
}

std::string Store::Tables::Key() {
    auto found = Run("SELECT key FROM backend");
    if (!found.Next()) throw DamagedDatabase("the key is missing");
    return found.Text(0);
}

std::string Store::Tables::Sign(std::string_view text) const {
    std::string digest(EVP_MAX_MD_SIZE, '\0');
    unsigned size = 0;
    HMAC(EVP_sha256(), key_.data(), static_cast<int>(key_.size()), reinterpret_cast<const unsigned char*>(text.data()),
         text.size(), reinterpret_cast<unsigned char*>(digest.data()), &size);
    digest.resize(size);
    return engine::ToHexadecimal(digest);
}

bool Store::Tables::Knows(const std::string& identity) {
    return Run("SELECT 1 FROM dataset WHERE identity = ?", identity).Next() ||
           Run("SELECT 1 FROM slot WHERE save_id = ? AND maker = ?", identity, identity).Next();
}

/// With the changes that it has not taken up yet. The first ones stay, however often the disk fails.
void Store::PutAside(std::string_view damage) {
    constexpr int kMostAside = 9;
    tables_.reset();
    const std::string file = path_.string();
    std::string aside = file + ".damaged";
    for (int next = 2; std::filesystem::exists(aside) && next <= kMostAside; ++next)
        aside = file + ".damaged" + std::to_string(next);
    engine::Log::Error("The backend begins anew, its old file is " + aside + ": " + std::string(damage));
    for (const char* part : {"", "-wal", "-shm"}) {
        std::filesystem::remove(aside + part);
        if (std::filesystem::exists(file + part)) std::filesystem::rename(file + part, aside + part);
    }
}

}  // namespace backend
