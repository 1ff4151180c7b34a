#pragma once
#include <filesystem>
#include <map>
#include <string>
#include <string_view>
#include <variant>

#include "engine/storage/Files.h"

namespace engine {

/// Key-value pairs that outlast the program. A change, a removal too, lives in memory until Save; a crash before that
/// loses it, and the game relies on this. The file always holds the last or the last but one saved state.
/// Used by the main thread alone.
class Preferences {
public:
    static Preferences& Main();
    /// What nobody but the player may read: keys and passwords. A file of its own, which only its owner can open.
    static Preferences& Secrets();

    explicit Preferences(Files::Readers readers = Files::Readers::All) : readers_(readers) {}

    /// Reads the file; when there is none, and none from before, the preferences start empty. Of a damaged one all
    /// entries are taken that are whole, and what it lacks from the state that was saved before it. The damaged one
    /// stays in its place until Save, and is kept as FILE.damaged. Throws when a file is there and cannot be read.
    void Open(std::filesystem::path file);
    /// Whether the file was missing or damaged when it was opened.
    bool WereDamaged() const { return wereDamaged_; }
    /// A text that was damaged then and could not be had from before: only for who can tell what is wrong with it.
    std::string DamagedText(std::string_view key) const;

    int GetInt(std::string_view key, int fallback = 0) const;
    float GetFloat(std::string_view key, float fallback = 0) const;
    std::string GetString(std::string_view key, std::string_view fallback = {}) const;
    void SetInt(std::string_view key, int value);
    void SetFloat(std::string_view key, float value);
    void SetString(std::string_view key, std::string value);
    bool Has(std::string_view key) const;
    void Delete(std::string_view key);
    void DeleteAll();

    /// Writes all values and answers whether they are safely on the disk. Without a file they live in memory alone.
    bool Save();

    using Value = std::variant<int, float, std::string>;
    using Values = std::map<std::string, Value, std::less<>>;

private:
    void Set(std::string_view key, Value value);
    void ReportDamage(bool isThere) const;

    Files::Readers readers_;
    std::filesystem::path file_;
    Values values_, damaged_;
    bool changed_ = false, isFileWhole_ = false, wereDamaged_ = false;
};

}  // namespace engine
