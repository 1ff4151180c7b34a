/*
 * Reads a comma-separated file into rows and turns their cells into typed values, throwing
 * std::runtime_error at the first thing that does not fit. The Table constructor checks the shape
 * of the file: column count, quotes, repeated lines. Cell contents are checked only when a Row
 * method asks for them. Each Row refers back to its Table for column positions, the name used in
 * errors and the rows above it, so it must not outlive that Table.
 */
#include "tools/balance/Table.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <fstream>
#include <limits>
#include <map>
#include <sstream>

namespace balance {

namespace {

constexpr std::string_view kByteOrderMark = "\xEF\xBB\xBF";

// getline yields no part after a final separator, so that empty part is added by hand: "a,b,"
// gives three cells. Empty text gives no parts at all.
std::vector<std::string> Split(const std::string& text, char separator) {
    std::vector<std::string> parts;
    std::istringstream stream(text);
    for (std::string part; std::getline(stream, part, separator);) parts.push_back(part);
    if (!text.empty() && text.back() == separator) parts.emplace_back();
    return parts;
}

}  // namespace

// The index is in range for rows built by Table, which requires as many cells as columns.
const std::string& Row::Text(std::string_view column) const { return cells_[table_.Column(column)]; }

const std::string& Row::Id(std::string_view column, std::string_view within) const {
    const std::string& id = Text(column);
    if (id.empty()) Fail(column, "the row needs a name");
    for (const Row& above : table_.Rows()) {
        // The row finds itself by address, so this must be called on an element of Rows(); a copy
        // would collide with its own original.
        if (&above == this) break;
        if (above.Text(column) == id && (within.empty() || above.Text(within) == Text(within)))
            Fail(column, "\"" + id + "\" stands in line " + std::to_string(above.line_) + " already");
    }
    return id;
}

double Row::Number(std::string_view column, std::string_view text) const {
    double value = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
    // from_chars stops at the first character that does not fit, so "12x" is caught by comparing
    // `end`. It also accepts "inf" and "nan", which isfinite turns away.
    if (error != std::errc() || end != text.data() + text.size() || !std::isfinite(value))
        Fail(column, "\"" + std::string(text) + "\" is not a number");
    return value;
}

int Row::Int(std::string_view column, std::string_view text) const {
    const double number = Number(column, text);
    // The range check must come before the cast, which is undefined for values an int cannot hold.
    // "1.5e3" passes as 1500, "1.5" fails.
    if (std::abs(number) > std::numeric_limits<int>::max() || number != std::trunc(number))
        Fail(column, "\"" + std::string(text) + "\" is not a whole number");
    return static_cast<int>(number);
}

std::vector<std::string> Row::Words(std::string_view column) const {
    std::vector<std::string> words = Split(Text(column), ' ');
    // Several blanks in a row leave empty parts, which are dropped here.
    std::erase(words, "");
    return words;
}

std::vector<int> Row::Ints(std::string_view column) const {
    std::vector<int> values;
    for (const std::string& word : Words(column)) values.push_back(Int(column, word));
    return values;
}

std::vector<std::pair<std::string, std::string>> Row::Pairs(std::string_view column) const {
    std::vector<std::pair<std::string, std::string>> pairs;
    for (const std::string& word : Words(column)) {
        const size_t colon = word.find(':');
        if (colon == std::string::npos) Fail(column, "\"" + word + "\" has no number; write it as NAME:NUMBER");
        // Neither half is checked: ":10" gives an empty name, and the number stays text for the
        // caller to convert.
        pairs.emplace_back(word.substr(0, colon), word.substr(colon + 1));
    }
    return pairs;
}

std::vector<int> Row::Series(std::string_view column) const {
    std::vector<int> values;
    for (const std::string& word : Words(column)) {
        const size_t times = word.find('*'), plus = word.find('+');
        if (times == std::string::npos) Fail(column, "a value without its count: " + word);
        // Without a plus, `plus` is npos, the largest size_t, so min picks the star. "5+1*3" gives
        // start 5, rise 1, count 3.
        const int start = Int(column, word.substr(0, std::min(plus, times)));
        const int rise = plus < times ? Int(column, word.substr(plus + 1, times - plus - 1)) : 0;
        const int count = Int(column, word.substr(times + 1));
        for (int i = 0; i < count; ++i) values.push_back(start + rise * i);
    }
    return values;
}

void Row::Fail(std::string_view column, std::string_view what) const {
    throw std::runtime_error(table_.Name() + ":" + std::to_string(line_) + ": " + std::string(column) + ": " +
                             std::string(what));
}

Table::Table(const std::filesystem::path& file) : name_(file.filename()) {
    std::ifstream stream(file);
    if (!stream) throw std::runtime_error("no table " + file.string());
    int number = 0;
    // `number` is captured by reference, so each message names the line being read.
    const auto require = [&](bool holds, const std::string& rule) {
        if (!holds) throw std::runtime_error(name_ + ":" + std::to_string(number) + ": " + rule);
    };
    std::map<std::string, int> lines;
    for (std::string line; std::getline(stream, line);) {
        ++number;
        // Left in place, the mark would become part of the first column's name, and looking that
        // column up would fail.
        if (number == 1 && line.starts_with(kByteOrderMark)) line.erase(0, kByteOrderMark.size());
        if (line.ends_with('\r')) line.pop_back();
        // Split knows no quoting, so a quoted comma would cut its cell in two.
        require(line.find('"') == line.npos, "cells have no quotes, and numbers no comma");
        std::vector<std::string> cells = Split(line, ',');
        if (number == 1) {
            require(cells.size() > 1, "commas must stand between the cells");
            columns_ = std::move(cells);
            continue;
        }
        // A blank line has no cells and fails here too.
        require(cells.size() == columns_.size(),
                std::to_string(cells.size()) + " cells for " + std::to_string(columns_.size()) + " columns");
        const auto [same, isNew] = lines.emplace(line, number);
        require(isNew, "the same row stands in line " + std::to_string(same->second) + " already");
        rows_.emplace_back(*this, number, std::move(cells));
    }
    require(!rows_.empty(), "the table has no rows");
}

// If two columns share a name, the first one is found.
size_t Table::Column(std::string_view name) const {
    const auto column = std::ranges::find(columns_, name);
    if (column == columns_.end()) throw std::runtime_error(name_ + ": no column " + std::string(name));
    return static_cast<size_t>(column - columns_.begin());
}

}  // namespace balance
