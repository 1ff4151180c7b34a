#pragma once
#include <string>
#include <string_view>
#include <vector>

namespace game::ChangeNotes {

inline constexpr size_t kNotesPerPage = 10;

/// The notes of a file, the oldest first. A line with "----" ends a note.
std::vector<std::string> Read(std::string_view text);

struct Page {
    size_t first, end;
};
/// The last page is always full, the first one holds the rest.
Page PageAt(size_t page, size_t noteCount);
constexpr size_t PageCount(size_t noteCount) { return (noteCount + kNotesPerPage - 1) / kNotesPerPage; }

}  // namespace game::ChangeNotes
