#include "backend/service/Database.h"

#include <cerrno>
#include <fcntl.h>
#include <sqlite3.h>
#include <sys/stat.h>
#include <system_error>
#include <unistd.h>

namespace backend {
namespace {

constexpr int kPatience = 5000;  // milliseconds, while somebody else looks into the file

/// SQLite's own words tell of the statement, never of values.
void Require(int result) {
    const int kind = result & 0xFF;
    if (kind == SQLITE_OK || kind == SQLITE_ROW || kind == SQLITE_DONE) return;
    if (kind == SQLITE_CORRUPT || kind == SQLITE_NOTADB) throw DamagedDatabase(sqlite3_errstr(result));
    throw std::runtime_error(std::string("The database: ") + sqlite3_errstr(result));
}

void MakeForOwner(const std::filesystem::path& file) {
    const int made = open(file.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600);
    if (made < 0) throw std::system_error(errno, std::generic_category(), "The database cannot be opened");
    fchmod(made, 0600);  // also a copy that was put back
    close(made);
}

}  // namespace

void Database::Close::operator()(sqlite3* file) const { sqlite3_close_v2(file); }
void Database::Rows::Finalize::operator()(sqlite3_stmt* statement) const { sqlite3_finalize(statement); }

Database::Database(const std::filesystem::path& file, Readers readers) {
    MakeForOwner(file);
    sqlite3* opened = nullptr;
    const int result = sqlite3_open_v2(file.c_str(), &opened, SQLITE_OPEN_READWRITE | SQLITE_OPEN_NOMUTEX, nullptr);
    file_.reset(opened);
    Require(result);
    sqlite3_busy_timeout(opened, kPatience);
    if (readers == Readers::None) Run("PRAGMA locking_mode = EXCLUSIVE");
    Run("PRAGMA journal_mode = WAL");
    // A power cut may cost the last answers, and never the file. The game holds all that it has sent.
    Run("PRAGMA synchronous = NORMAL");
}

Database::Rows Database::Run(std::string_view statement, const std::vector<Value>& values) {
    sqlite3_stmt* prepared = nullptr;
    Require(sqlite3_prepare_v2(file_.get(), statement.data(), static_cast<int>(statement.size()), &prepared, nullptr));
    Rows rows;
    rows.statement_.reset(prepared);
    for (size_t i = 0; i < values.size(); ++i) {
        const int place = static_cast<int>(i) + 1;
        if (const auto* const number = std::get_if<int64_t>(&values[i].value_)) {
            Require(sqlite3_bind_int64(prepared, place, *number));
        } else {
            const std::string_view text = std::get<std::string_view>(values[i].value_);
            Require(sqlite3_bind_text64(prepared, place, text.data() ? text.data() : "", text.size(), SQLITE_TRANSIENT,
                                        SQLITE_UTF8));
        }
    }
    rows.isAtFirst_ = rows.Next();
    return rows;
}

bool Database::Rows::Next() {
    if (isAtFirst_) return isAtFirst_ = false, true;
    if (isOver_) return false;
    const int result = sqlite3_step(statement_.get());
    Require(result);
    isOver_ = result != SQLITE_ROW;
    return !isOver_;
}

std::string Database::Rows::Text(int column) const {
    const auto* const text = reinterpret_cast<const char*>(sqlite3_column_text(statement_.get(), column));
    return {text ? text : "", static_cast<size_t>(sqlite3_column_bytes(statement_.get(), column))};
}

int64_t Database::Rows::Number(int column) const { return sqlite3_column_int64(statement_.get(), column); }

Database::Transaction::Transaction(Database& database) : database_(database) { database_.Run("BEGIN IMMEDIATE"); }

Database::Transaction::~Transaction() {
    if (!isOpen_) return;
    try {
        database_.Run("ROLLBACK");
    } catch (const std::exception&) {  // SQLite has done so itself, after an error
    }
}

void Database::Transaction::Commit() {
    database_.Run("COMMIT");
    isOpen_ = false;
}

}  // namespace backend
