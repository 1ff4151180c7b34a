#include <random>
#include <sys/wait.h>
#include <unistd.h>

#include "game/saves/SavePreloader.h"
#include "tests/game/saves/StoredGame.h"

namespace game {
namespace {

std::string PackedSave(int number) {
    SaveGame save;
    save.AppVersion = std::to_string(number);
    save.Data.resize(500);
    return SaveText::Pack(SaveText::ToJson(save));
}

/// Saves again and again, telling each number once it is safe, until it is killed.
[[noreturn]] void SaveForEver(const std::filesystem::path& file, int pipe) {
    engine::Preferences::Main().Open(file);
    int number = SaveGameTools::HasSaveGame()
                     ? std::stoi(ReadStoredSave(SaveGameTools::GetStoredSaves()).save.game->AppVersion)
                     : 0;
    for (;;) {
        if (!SaveGameTools::SaveDirectToPrefs(PackedSave(++number))) _exit(1);
        if (write(pipe, &number, sizeof number) != sizeof number) _exit(1);
    }
}

/// SAVE_KILLS=10000 lets it run for longer.
TEST(KilledSave, TheLastFinishedOneLoads) {
    const std::filesystem::path file = engine::Files::DataFolder() / "killed" / "preferences";
    const char* wanted = std::getenv("SAVE_KILLS");
    std::mt19937 random(2026);
    for (int kill = wanted ? std::stoi(wanted) : 40; kill > 0; --kill) {
        int ends[2];
        ASSERT_EQ(pipe(ends), 0);
        const pid_t child = fork();
        if (child == 0) SaveForEver(file, ends[1]);
        close(ends[1]);
        int saved = 0;
        ASSERT_EQ(read(ends[0], &saved, sizeof saved), static_cast<ssize_t>(sizeof saved));
        usleep(random() % 5000);
        ::kill(child, SIGKILL);
        waitpid(child, nullptr, 0);
        while (read(ends[0], &saved, sizeof saved) > 0) {
        }
        close(ends[0]);

        engine::Preferences::Main().Open(file);
        const ReadSave read = ReadStoredSave(SaveGameTools::GetStoredSaves());
        ASSERT_EQ(read.damage, "");
        const int number = std::stoi(read.save.game->AppVersion);
        ASSERT_TRUE(number == saved || number == saved + 1) << number << " after " << saved;
    }
}

}  // namespace
}  // namespace game
