#include "engine/storage/Preferences.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <optional>
#include <zlib.h>

#include "engine/base/Log.h"
#include "engine/storage/Files.h"

namespace engine {
namespace {

// The file: a line with a checksum of the rest, then each entry as "CHECKSUM KIND KEYLENGTH VALUELENGTH KEY=VALUE" and
// a line end. In files of the first version the entries have no checksums of their own.
constexpr std::string_view kTitle = "preferences 2 ", kFirstTitle = "preferences 1 ";
constexpr size_t kChecksumLength = 8, kTitleLength = kTitle.size() + kChecksumLength + 1;
constexpr std::string_view kKinds = "ifs";  // in the order of Preferences::Value

std::string Hexadecimal(uint32_t number) {
    std::string text(kChecksumLength, '0');
    for (size_t i = kChecksumLength; i-- > 0; number >>= 4) text[i] = "0123456789abcdef"[number & 15];
    return text;
}

std::string Checksum(std::string_view bytes) {
    return Hexadecimal(static_cast<uint32_t>(crc32_z(0, reinterpret_cast<const Bytef*>(bytes.data()), bytes.size())));
}

template <class Number>
void AppendNumber(std::string& text, Number number) {
    std::array<char, 32> digits;
    text.append(digits.data(), std::to_chars(digits.data(), digits.data() + digits.size(), number).ptr);
}

template <class Number>
std::optional<Number> ToNumber(std::string_view text) {
    Number number{};
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    if (error != std::errc() || end != text.data() + text.size()) return {};
    return number;
}

std::string Written(const Preferences::Values& values) {
    size_t size = kTitleLength;
    for (const auto& [key, value] : values) {
        const auto* text = std::get_if<std::string>(&value);
        size += key.size() + (text ? text->size() : 0) + 64;
    }
    std::string file;
    file.reserve(size);
    file.append(kTitle).append("........\n");
    std::string number;
    for (const auto& [key, value] : values) {
        number.clear();
        if (const int* whole = std::get_if<int>(&value)) AppendNumber(number, *whole);
        if (const float* real = std::get_if<float>(&value)) AppendNumber(number, *real);
        const auto* text = std::get_if<std::string>(&value);
        const std::string& written = text ? *text : number;
        const size_t begin = file.size(), summed = begin + kChecksumLength + 1;
        file.append("........ ");
        (file += kKinds[value.index()]) += ' ';
        AppendNumber(file, key.size());
        file += ' ';
        AppendNumber(file, written.size());
        file.append(" ").append(key).append("=").append(written);
        file.replace(begin, kChecksumLength, Checksum(std::string_view(file).substr(summed)));
        file += '\n';
    }
    const std::string checksum = Checksum(std::string_view(file).substr(kTitleLength));
    file.replace(kTitle.size(), checksum.size(), checksum);
    return file;
}

struct Contents {
    Preferences::Values values, damaged;  // damaged texts
    bool isWhole = false;                 // as it was written
};

/// Cuts the first entry off and keeps it. Answers false for one that is damaged, and leaves it.
bool TakeEntry(std::string_view& file, bool hasChecksum, Contents& contents) {
    std::string_view rest = file;
    // Cuts off so many bytes together with the character that must follow them.
    const auto take = [&rest](size_t count, char following) -> std::optional<std::string_view> {
        if (count >= rest.size() || rest[count] != following) return {};
        const std::string_view taken = rest.substr(0, count);
        rest.remove_prefix(count + 1);
        return taken;
    };
    const auto takeLength = [&]() -> std::optional<size_t> {
        const auto digits = take(rest.find(' '), ' ');
        return digits ? ToNumber<size_t>(*digits) : std::nullopt;
    };

    const auto checksum = hasChecksum ? take(kChecksumLength, ' ') : std::string_view();
    const std::string_view summed = rest;
    const auto kind = checksum ? take(1, ' ') : std::nullopt;
    const auto keyLength = kind ? takeLength() : std::nullopt;
    const auto valueLength = keyLength ? takeLength() : std::nullopt;
    const auto key = valueLength ? take(*keyLength, '=') : std::nullopt;
    const auto text = key ? take(*valueLength, '\n') : std::nullopt;
    if (!text) return false;
    if (hasChecksum && *checksum != Checksum(summed.substr(0, summed.size() - rest.size() - 1))) {
        if (*kind == "s") contents.damaged.insert_or_assign(std::string(*key), std::string(*text));
        return false;
    }

    Preferences::Value value;
    if (*kind == "s") {
        value = std::string(*text);
    } else if (const auto whole = ToNumber<int>(*text); *kind == "i" && whole) {
        value = *whole;
    } else if (const auto real = ToNumber<float>(*text); *kind == "f" && real) {
        value = *real;
    } else {
        return false;
    }
    contents.values.insert_or_assign(std::string(*key), std::move(value));
    file = rest;
    return true;
}

/// Whatever happened to the file, the entries that are whole are read.
Contents Parsed(std::string_view file) {
    Contents contents;
    if (file.size() < kTitleLength) return contents;
    std::string_view rest = file.substr(kTitleLength);
    const bool isSumRight = file.substr(kTitle.size(), kChecksumLength) == Checksum(rest);
    const bool isFirstVersion = isSumRight && file.starts_with(kFirstTitle);
    contents.isWhole = isFirstVersion || (isSumRight && file.starts_with(kTitle));
    while (!rest.empty()) {
        if (TakeEntry(rest, true, contents)) continue;
        if (isFirstVersion && TakeEntry(rest, false, contents)) continue;
        contents.isWhole = false;
        rest.remove_prefix(std::min(rest.find('\n'), rest.size() - 1) + 1);
    }
    return contents;
}

std::filesystem::path Beside(std::filesystem::path file, const char* ending) { return file += ending; }

template <class T>
const T* Find(const Preferences::Values& values, std::string_view key) {
    const auto found = values.find(key);
    return found == values.end() ? nullptr : std::get_if<T>(&found->second);
}

}  // namespace

Preferences& Preferences::Main() {
    static Preferences preferences;
    return preferences;
}

Preferences& Preferences::Secrets() {
    static Preferences secrets(Files::Readers::OwnerAlone);
    return secrets;
}

void Preferences::Open(std::filesystem::path file) {
    file_ = std::move(file);
    values_.clear();
    changed_ = false;
    const auto bytes = Files::Read(file_);
    Contents contents = bytes ? Parsed(*bytes) : Contents();
    isFileWhole_ = contents.isWhole;
    wereDamaged_ = false;
    if (!isFileWhole_) {
        const auto old = Files::Read(Beside(file_, ".old"));
        if (!bytes && !old) return;
        // An entry that is damaged is as it was before. So is one that is not there: the file may have been cut.
        if (old) {
            Contents before = Parsed(*old);
            contents.values.merge(before.values);
            contents.damaged.merge(before.damaged);
        }
        ReportDamage(bytes.has_value());
        changed_ = wereDamaged_ = true;
    }
    values_ = std::move(contents.values);
    damaged_ = std::move(contents.damaged);
}

void Preferences::ReportDamage(bool isThere) const {
    if (isThere) Files::KeepAs(file_, Beside(file_, ".damaged"));
    Log::Error("The preferences " + file_.string() + (isThere ? " are damaged" : " are missing") +
               "; what is whole of them and of the state before them is used");
}

int Preferences::GetInt(std::string_view key, int fallback) const {
    const int* value = Find<int>(values_, key);
    return value ? *value : fallback;
}

float Preferences::GetFloat(std::string_view key, float fallback) const {
    const float* value = Find<float>(values_, key);
    return value ? *value : fallback;
}

std::string Preferences::GetString(std::string_view key, std::string_view fallback) const {
    const std::string* value = Find<std::string>(values_, key);
    return value ? *value : std::string(fallback);
}

std::string Preferences::DamagedText(std::string_view key) const {
    const std::string* text = Has(key) ? nullptr : Find<std::string>(damaged_, key);
    return text ? *text : "";
}

void Preferences::SetInt(std::string_view key, int value) { Set(key, value); }
void Preferences::SetFloat(std::string_view key, float value) { Set(key, value); }
void Preferences::SetString(std::string_view key, std::string value) { Set(key, std::move(value)); }

void Preferences::Set(std::string_view key, Value value) {
    changed_ = true;
    const auto found = values_.find(key);
    if (found != values_.end()) {
        found->second = std::move(value);
    } else {
        values_.emplace(key, std::move(value));
    }
}

bool Preferences::Has(std::string_view key) const { return values_.contains(key); }

void Preferences::Delete(std::string_view key) {
    const auto found = values_.find(key);
    if (found == values_.end()) return;
    values_.erase(found);
    changed_ = true;
}

void Preferences::DeleteAll() {
    changed_ = true;
    values_.clear();
}

bool Preferences::Save() {
    if (file_.empty()) return false;
    if (!changed_) return true;
    // Only a whole file may take the place of the one before it.
    const auto old = isFileWhole_ ? Beside(file_, ".old") : std::filesystem::path();
    changed_ = !Files::WriteKeepingOld(file_, Written(values_), old, readers_);
    isFileWhole_ |= !changed_;
    return !changed_;
}

}  // namespace engine
