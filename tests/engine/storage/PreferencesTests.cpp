#include <gtest/gtest.h>
#include <random>
#include <sys/stat.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

#include "engine/base/Log.h"
#include "engine/storage/Files.h"
#include "engine/storage/Preferences.h"

namespace engine {
namespace {

class PreferencesTests : public testing::Test {
protected:
    const std::filesystem::path file =
        Files::DataFolder() / testing::UnitTest::GetInstance()->current_test_info()->name() / "preferences";

    Preferences Opened() const {
        Preferences preferences;
        preferences.Open(file);
        return preferences;
    }
};

TEST_F(PreferencesTests, SecretsAreForTheirOwnerAlone) {
    Preferences& secrets = Preferences::Secrets();
    secrets.Open(file);
    for (const int value : {1, 2}) {
        secrets.SetInt("key", value);
        ASSERT_TRUE(secrets.Save());
    }
    for (const char* ending : {"", ".old"}) {
        EXPECT_EQ(std::filesystem::status(file.string() + ending).permissions(), std::filesystem::perms(0600));
    }
}

TEST_F(PreferencesTests, OnlyWhatWasSavedOutlastsTheProgram) {
    Preferences preferences = Opened();
    preferences.SetInt("int", -5);
    preferences.SetFloat("float", 0.1f);
    preferences.SetString("text = 3\n", std::string("s 1 1 \0\n", 8));
    EXPECT_TRUE(preferences.Save());
    preferences.SetInt("late", 1);
    preferences.Delete("int");
    EXPECT_FALSE(preferences.Has("int"));

    preferences = Opened();
    EXPECT_EQ(preferences.GetInt("int"), -5);
    EXPECT_EQ(preferences.GetFloat("float"), 0.1f);
    EXPECT_EQ(preferences.GetString("text = 3\n"), std::string("s 1 1 \0\n", 8));
    EXPECT_FALSE(preferences.Has("late"));
    EXPECT_EQ(preferences.GetInt("float", 7), 7);
    EXPECT_EQ(preferences.GetString("none", "fallback"), "fallback");
}

TEST_F(PreferencesTests, ADamagedFileFallsBackToTheStateBefore) {
    Preferences preferences = Opened();
    for (int state = 1; state <= 2; ++state) {
        preferences.SetInt("state", state);
        preferences.Save();
    }
    std::string bytes = *Files::Read(file);
    bytes[bytes.size() - 2] ^= 1;
    for (const std::string& damaged : {bytes, std::string()}) {
        Files::Write(file, damaged);
        EXPECT_EQ(Opened().GetInt("state"), 1);
        EXPECT_EQ(Opened().GetInt("state"), 1) << "also at the next start";
        EXPECT_EQ(Files::Read(file.string() + ".damaged"), damaged);
    }
    Files::Delete(file);
    EXPECT_EQ(Opened().GetInt("state"), 1) << "a file that went is no first start";
}

TEST_F(PreferencesTests, OnlyTheDamagedEntryIsThrownBack) {
    Preferences preferences = Opened();
    for (const char* state : {"first", "second"}) {
        for (const char* key : {"a", "b", "c\n"}) preferences.SetString(key, key + std::string(state));
        preferences.Save();
    }
    const std::string whole = *Files::Read(file), before = *Files::Read(file.string() + ".old");
    for (size_t i = 0; i < whole.size(); ++i) {
        std::string damaged = whole;
        damaged[i] ^= 3;
        Files::Write(file, damaged);
        Files::Write(file.string() + ".old", before);
        const Preferences read = Opened();
        int thrownBack = 0;
        for (const char* key : {"a", "b", "c\n"}) {
            if (read.GetString(key) == key + std::string("second")) continue;
            EXPECT_EQ(read.GetString(key), key + std::string("first"));
            ++thrownBack;
        }
        EXPECT_TRUE(read.WereDamaged() || thrownBack == 0);
        EXPECT_LE(thrownBack, whole[i] == '\n' ? 2 : 1) << i;

        Files::Write(file, whole.substr(0, i));
        const Preferences cut = Opened();
        for (const char* key : {"a", "b", "c\n"}) EXPECT_TRUE(cut.Has(key)) << "cut after " << i;
    }
}

TEST_F(PreferencesTests, AFileGetsACopyWhereItCannotHaveTwoNames) {
    const std::filesystem::path other = "/dev/shm/wainwright-" + std::to_string(getpid());  // not on the same disk
    for (const char* state : {"first", "second"}) {
        Files::WriteKeepingOld(file, state, {}, Files::Readers::OwnerAlone);
        Files::KeepAs(file, other);
        Files::Write(file, "next");
        EXPECT_EQ(Files::Read(other), state);
        EXPECT_EQ(std::filesystem::status(other).permissions(), std::filesystem::perms(0600)) << "it may hold secrets";
    }
    Files::Delete(other);
}

TEST_F(PreferencesTests, AFileThatCannotBeReadIsNoFirstStart) {
    std::filesystem::create_directories(file);
    EXPECT_THROW(Opened(), std::system_error);
    std::filesystem::remove(file);
    EXPECT_FALSE(Opened().Has("state"));
}

TEST_F(PreferencesTests, TheLogTellsOnceOfAFileThatCannotBeWritten) {
    int errors = 0;
    const Subscription listening =
        Log::Hook([&errors](const Log::Entry& entry) { errors += entry.level == LogLevel::Error; });
    for (const int told : {1, 2}) {
        std::filesystem::create_directories(file);
        for (int i = 0; i < 3; ++i) EXPECT_FALSE(Files::Write(file, "text"));
        EXPECT_EQ(errors, told);
        std::filesystem::remove(file);
        EXPECT_TRUE(Files::Write(file, "text"));
        std::filesystem::remove(file);
    }
}

TEST_F(PreferencesTests, NoFileTakesThePlaceOfAPipeOrOfTheStandardOutput) {
    const std::filesystem::path pipe = Files::DataFolder() / "pipe", output = Files::DataFolder() / "output";
    ASSERT_EQ(mkfifo(pipe.c_str(), 0600), 0);
    std::filesystem::create_symlink("/proc/self/exe", output);  // as /dev/stdout is one, here surely to a file
    for (const auto& file : {pipe, output}) EXPECT_FALSE(Files::Write(file, "picture")) << file;
    EXPECT_TRUE(std::filesystem::is_fifo(pipe));
    EXPECT_TRUE(std::filesystem::is_symlink(output));
}

TEST_F(PreferencesTests, ManyMayWriteOneFile) {
    {
        std::vector<std::jthread> writers;
        for (const char letter : {'a', 'b', 'c'}) {
            writers.emplace_back([this, letter] {
                for (size_t i = 0; i < 20; ++i) ASSERT_TRUE(Files::Write(file, std::string(1 << (i % 10 + 8), letter)));
            });
        }
    }
    const std::string written = *Files::Read(file);
    EXPECT_EQ(written, std::string(1 << 17, written[0]));

    Files::Write(file.string() + ".7-1" + Files::kUnfinished, "cut short");
    Files::DeleteUnfinished(file.parent_path());
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(file.parent_path()), {}), 1);
}

/// Saves rising states, telling of each when its save began and when it was done, until it is killed.
[[noreturn]] void SaveForEver(const std::filesystem::path& file, int pipe) {
    Preferences preferences;
    preferences.Open(file);
    for (int state = preferences.GetInt("state") + 1;; ++state) {
        preferences.SetInt("state", state);
        preferences.SetString("save", std::string(200'000, static_cast<char>('a' + state % 26)));
        preferences.Save();
        if (write(pipe, &state, sizeof state) != sizeof state) _exit(1);
    }
}

TEST_F(PreferencesTests, AKillAtAnyMomentLeavesAWholeFile) {
    std::mt19937 random(2024);
    for (int kill = 0; kill < 50; ++kill) {
        int ends[2];
        ASSERT_EQ(pipe(ends), 0);
        const pid_t child = fork();
        if (child == 0) SaveForEver(file, ends[1]);
        close(ends[1]);
        int saved = 0;
        ASSERT_EQ(read(ends[0], &saved, sizeof saved), static_cast<ssize_t>(sizeof saved));
        usleep(random() % 3000);
        ::kill(child, SIGKILL);
        waitpid(child, nullptr, 0);
        while (read(ends[0], &saved, sizeof saved) > 0) {
        }
        close(ends[0]);

        ASSERT_FALSE(std::filesystem::exists(file.string() + ".damaged"));
        const Preferences preferences = Opened();
        const int state = preferences.GetInt("state");
        ASSERT_TRUE(state == saved || state == saved + 1) << state << " after " << saved;
        ASSERT_EQ(preferences.GetString("save"), std::string(200'000, static_cast<char>('a' + state % 26)));
    }
}

}  // namespace
}  // namespace engine
