#include "engine/storage/Folders.h"

#include <cerrno>
#include <fcntl.h>
#include <stdexcept>
#include <sys/file.h>
#include <system_error>

#include "engine/storage/Files.h"

namespace engine {

std::filesystem::path Folders::FindAssets() {
    const auto program = std::filesystem::read_symlink("/proc/self/exe");
    for (auto folder = program.parent_path(); folder.has_relative_path(); folder = folder.parent_path())
        if (std::filesystem::is_directory(folder / "assets")) return folder / "assets";
    if (std::filesystem::is_directory("assets")) return "assets";
    throw std::runtime_error("The folder assets is missing beside " + program.string());
}

/// The lock ends with the process.
void Folders::LockData() {
    const std::filesystem::path& folder = Files::DataFolder();
    static const int lock = open((folder / "lock").c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600);
    if (lock >= 0 && flock(lock, LOCK_EX | LOCK_NB) == 0) return Files::DeleteUnfinished(folder);
    if (lock >= 0 && errno == EWOULDBLOCK) throw std::runtime_error("Another game is running in " + folder.string());
    throw std::system_error(errno, std::generic_category(), "The folder cannot be used: " + folder.string());
}

}  // namespace engine
