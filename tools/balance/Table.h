#pragma once
#include <filesystem>
#include <stdexcept>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "game/lib/EnumNames.h"

namespace balance {

/// A row of a table. Whatever does not fit is an error that names table, line and column.
class Row {
public:
    Row(const class Table& table, int line, std::vector<std::string> cells)
        : table_(table), line_(line), cells_(std::move(cells)) {}

    const std::string& Text(std::string_view column) const;
    bool Has(std::string_view column) const { return !Text(column).empty(); }
    /// The text by which others find this row. No row above has the same, or none with the same text in `within`.
    const std::string& Id(std::string_view column, std::string_view within = "") const;

    /// A number alone, in the form "1.5e6"; `text` may be a part of the cell.
    double Number(std::string_view column, std::string_view text) const;
    double Number(std::string_view column) const { return Number(column, Text(column)); }
    int Int(std::string_view column, std::string_view text) const;
    int Int(std::string_view column) const { return Int(column, Text(column)); }

    /// Words between blanks.
    std::vector<std::string> Words(std::string_view column) const;
    std::vector<int> Ints(std::string_view column) const;
    /// "Fruit:10 Meat:4": names, each with its number.
    std::vector<std::pair<std::string, std::string>> Pairs(std::string_view column) const;
    /// "3*2 5+1*3" is 3, 3, 5, 6, 7: a value with its count, or a value that rises by so much each time.
    std::vector<int> Series(std::string_view column) const;

    template <game::NamedEnum E>
    E Named(std::string_view column, std::string_view text) const {
        if (const auto value = game::ParseEnum<E>(text)) return *value;
        Fail(column, "unknown name \"" + std::string(text) + "\"");
    }
    template <game::NamedEnum E>
    E Named(std::string_view column) const {
        return Named<E>(column, Text(column));
    }
    template <game::NamedEnum E>
    std::vector<E> NamedList(std::string_view column) const {
        std::vector<E> values;
        for (const std::string& word : Words(column)) values.push_back(Named<E>(column, word));
        return values;
    }

    [[noreturn]] void Fail(std::string_view column, std::string_view what) const;

private:
    const Table& table_;
    int line_;
    std::vector<std::string> cells_;
};

/// A file of comma-separated values; its first line names the columns. It may come from a spreadsheet, with Windows
/// line ends and a byte order mark.
class Table {
public:
    explicit Table(const std::filesystem::path& file);
    Table(const Table&) = delete;
    Table& operator=(const Table&) = delete;

    const std::string& Name() const { return name_; }
    size_t Column(std::string_view name) const;
    const std::vector<Row>& Rows() const { return rows_; }

private:
    std::string name_;
    std::vector<std::string> columns_;
    std::vector<Row> rows_;
};

}  // namespace balance
