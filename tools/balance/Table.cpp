#include "tools/balance/Table.h"

#include <algorithm>
#include <charconv>
#include <fstream>
#include <sstream>

namespace balance {

namespace {

std::vector<std::string> Split(const std::string& text, char separator) {
    std::vector<std::string> parts;
    std::istringstream stream(text);
    for (std::string part; std::getline(stream, part, separator);) parts.push_back(part);
    if (!text.empty() && text.back() == separator) parts.emplace_back();
    return parts;
}

}  // namespace

double ParseNumber(std::string_view text) {
    double value = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
    if (error != std::errc() || end != text.data() + text.size()) {
        throw std::runtime_error("\"" + std::string(text) + "\" is not a number");
    }
    return value;
}

const std::string& Row::Text(std::string_view column) const { return cells_[table_.Column(column)]; }

double Row::Number(std::string_view column) const {
    try {
        return ParseNumber(Text(column));
    } catch (const std::runtime_error& error) {
        Fail(column, error.what());
    }
}

int Row::Int(std::string_view column) const {
    const double number = Number(column);
    const int whole = static_cast<int>(number);
    if (whole != number) Fail(column, "not a whole number");
    return whole;
}

std::vector<std::string> Row::Words(std::string_view column) const {
    std::vector<std::string> words = Split(Text(column), ' ');
    std::erase(words, "");
    return words;
}

std::vector<int> Row::Series(std::string_view column) const {
    std::vector<int> values;
    for (const std::string& word : Words(column)) {
        const size_t times = word.find('*'), plus = word.find('+');
        if (times == std::string::npos) Fail(column, "a value without its count: " + word);
        try {
            const double start = ParseNumber(word.substr(0, std::min(plus, times)));
            const double rise = plus < times ? ParseNumber(word.substr(plus + 1, times - plus - 1)) : 0;
            const double count = ParseNumber(word.substr(times + 1));
            for (int i = 0; i < count; ++i) values.push_back(static_cast<int>(start + rise * i));
        } catch (const std::runtime_error& error) {
            Fail(column, error.what());
        }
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
    for (std::string line; std::getline(stream, line);) {
        ++number;
        std::vector<std::string> cells = Split(line, ',');
        if (number == 1) {
            columns_ = std::move(cells);
        } else if (cells.size() == columns_.size()) {
            rows_.emplace_back(*this, number, std::move(cells));
        } else {
            throw std::runtime_error(name_ + ":" + std::to_string(number) + ": " + std::to_string(cells.size()) +
                                     " cells for " + std::to_string(columns_.size()) + " columns");
        }
    }
}

size_t Table::Column(std::string_view name) const {
    const auto column = std::ranges::find(columns_, name);
    if (column == columns_.end()) throw std::runtime_error(name_ + ": no column " + std::string(name));
    return static_cast<size_t>(column - columns_.begin());
}

}  // namespace balance
