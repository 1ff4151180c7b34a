#pragma once
#include <concepts>
#include <cstdint>
#include <filesystem>
#include <memory>
#include <stdexcept>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

struct sqlite3;
struct sqlite3_stmt;

namespace backend {

/// The file is no database, or broken within.
class DamagedDatabase : public std::runtime_error {
public:
    using std::runtime_error::runtime_error;
};

/// One SQLite file, which only its owner can read. It is whole after a crash. Values never become part of a statement's
/// text. Used by one thread at a time, and nobody else writes.
class Database {
public:
    class Value {
    public:
        Value(std::integral auto number) : value_(static_cast<int64_t>(number)) {}
        Value(std::string_view text) : value_(text) {}
        Value(const std::string& text) : value_(std::string_view(text)) {}

    private:
        friend class Database;
        std::variant<int64_t, std::string_view> value_;
    };
    /// What a statement finds: `for (auto rows = database.Run("SELECT ..."); rows.Next();) rows.Text(0);`
    class Rows {
    public:
        bool Next();
        std::string Text(int column) const;
        int64_t Number(int column) const;

    private:
        friend class Database;
        struct Finalize {
            void operator()(sqlite3_stmt* statement) const;
        };
        std::unique_ptr<sqlite3_stmt, Finalize> statement_;
        bool isAtFirst_ = false, isOver_ = false;
    };
    /// What was changed since its beginning holds from Commit on; without it, or after a crash, nothing of it does.
    class Transaction {
    public:
        explicit Transaction(Database& database);
        ~Transaction();
        void Commit();

    private:
        Database& database_;
        bool isOpen_ = true;
    };

    /// Makes the file when there is none.
    /// Others may read it meanwhile, to copy it for instance. That takes memory in common, which not every folder has.
    enum class Readers { None, Others };
    explicit Database(const std::filesystem::path& file, Readers readers = Readers::Others);

    /// Carries the statement out; the values stand for its question marks.
    template <class... Values>
    Rows Run(std::string_view statement, const Values&... values) {
        return Run(statement, std::vector<Value>{Value(values)...});
    }

private:
    struct Close {
        void operator()(sqlite3* file) const;
    };
    Rows Run(std::string_view statement, const std::vector<Value>& values);

    std::unique_ptr<sqlite3, Close> file_;
};

}  // namespace backend
