#include "engine/storage/Folders.h"

#include <cerrno>
#include <chrono>
#include <fcntl.h>
#include <stdexcept>
#include <sys/file.h>
#include <system_error>
#include <thread>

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
    constexpr std::chrono::milliseconds kLongestWait(6000), kBetweenTries(50);
    const std::filesystem::path& folder = Files::DataFolder();
    static const int lock = open((folder / "lock").c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600);
    const auto patienceEnds = std::chrono::steady_clock::now() + kLongestWait;
    bool isLocked = false;
    while (lock >= 0 && !(isLocked = flock(lock, LOCK_EX | LOCK_NB) == 0) && errno == EWOULDBLOCK) {
        if (std::chrono::steady_clock::now() > patienceEnds)
            throw std::runtime_error("Another game is running in " + folder.string());
        std::this_thread::sleep_for(kBetweenTries);
    }
    if (!isLocked)
        throw std::system_error(errno, std::generic_category(), "The folder cannot be used: " + folder.string());
    Files::DeleteUnfinished(folder);
}

}  // namespace engine
