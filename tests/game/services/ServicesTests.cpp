#include <csignal>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/wait.h>

#include "engine/base/Log.h"
#include "engine/base/Workers.h"
#include "engine/storage/Files.h"
#include "engine/storage/Json.h"
#include "game/lib/Analytics.h"
#include "game/services/CrashReports.h"
#include "game/services/EventFile.h"
#include "game/services/UserReports.h"

namespace game {
namespace {

using testing::HasSubstr;

std::string TextOf(const std::filesystem::path& file) { return engine::Files::Read(file).value_or(""); }

TEST(EventFile, KeepsALineOfJsonForEachEvent) {
    const auto file = engine::Files::DataFolder() / "events.jsonl";
    {
        EventFile events(file);
        events.Write("analytics", "MaxLand", {{"MapId", 2}, {"Factor", 1.5}, {"SaveId", "a\"b"}});
        events.Write("engine", "ResetGame", {});
    }
    EXPECT_TRUE(engine::Workers::End(std::chrono::seconds(10)));
    const std::string text = TextOf(file);
    const size_t end = text.find('\n');
    const engine::JsonDocument first(std::string_view(text).substr(0, end));
    EXPECT_EQ(first.Root().Get("name").AsString(), "MaxLand");
    EXPECT_EQ(first.Root().Get("parameters").Text(), R"({"MapId":2,"Factor":1.5,"SaveId":"a\"b"})");
    EXPECT_THAT(text.substr(end + 1), HasSubstr(R"("service":"engine","name":"ResetGame")"));
}

/// Runs the work in a process of its own, which a crash may end.
int InAnotherProcess(void (*work)()) {
    const pid_t child = fork();
    if (child == 0) {
        work();
        std::_Exit(0);
    }
    int status = 0;
    waitpid(child, &status, 0);
    return WIFSIGNALED(status) ? WTERMSIG(status) : 0;
}

TEST(CrashReports, TellOfACrashWhatTheLogSaidAndWhereItWas) {
    const auto file = engine::Files::DataFolder() / "crash-reports.txt";
    EXPECT_EQ(InAnotherProcess([] {
                  CrashReports::Begin(engine::Files::DataFolder() / "crash-reports.txt");
                  CrashReports::SetKey("saveid", "home:7");
                  for (int i = 0; i < 20'000; ++i) CrashReports::AddLine("line " + std::to_string(i));
                  std::abort();
              }),
              SIGABRT);
    const std::string report = TextOf(file);
    EXPECT_THAT(report, HasSubstr("saveid: home:7"));
    EXPECT_THAT(report, HasSubstr("line 19999\n"));
    EXPECT_THAT(report, testing::Not(HasSubstr("line 10000\n")));
    EXPECT_THAT(report, HasSubstr("-- where it was\n"));
    EXPECT_LT(report.size(), 100'000u);
}

TEST(CrashReports, NeverGrowBeyondAMegabyte) {
    const auto file = engine::Files::DataFolder() / "crash-reports.txt";
    InAnotherProcess([] {
        CrashReports::Begin(engine::Files::DataFolder() / "crash-reports.txt");
        for (int i = 0; i < 20'000; ++i) CrashReports::AddLine("line " + std::to_string(i));
        for (int i = 0; i < 90; ++i) CrashReports::ReportSurvived("problem " + std::to_string(i));
    });
    const std::string reports = TextOf(file);
    EXPECT_LE(reports.size(), CrashReports::kMostBytes);
    EXPECT_THAT(reports, HasSubstr("problem 89"));
    EXPECT_TRUE(reports.starts_with("\n==== Survived")) << "old reports go as a whole";
}

TEST(CrashReports, AreNamedAtOneStartAlone) {
    const auto file = engine::Files::DataFolder() / "named-reports.txt";
    int named = 0;
    const auto listening = engine::Log::Hook([&](const engine::Log::Entry&) { ++named; });
    const auto namedAtStart = [&] {
        named = 0;
        CrashReports::Begin(file);
        return named;
    };
    EXPECT_EQ(namedAtStart(), 0);
    CrashReports::ReportSurvived("Message = The bridge fell");
    EXPECT_EQ(namedAtStart(), 1);
    EXPECT_EQ(namedAtStart(), 0);
    CrashReports::ReportSurvived("Message = " + std::string(CrashReports::kUserReport));
    EXPECT_EQ(namedAtStart(), 0) << "he has written it himself";
    CrashReports::ReportSurvived("Message = It fell again");
    EXPECT_EQ(namedAtStart(), 1);
}

TEST(UserReports, LieInAFolderEach) {
    const auto reports = engine::Files::DataFolder() / "reports";
    UserReport report;
    report.summary = "The bridge is upside down";
    report.fields = {{"mapid", "2"}};
    report.attachments = {{"RAM Savegame", "save.base64", "SAVE"}};
    report.screenshot = {2, 1, {0xFF0000FF, 0xFFFF0000}};
    const auto first = UserReports::Send(report, reports), second = UserReports::Send(report, reports);
    EXPECT_NE(first, second);
    EXPECT_EQ(TextOf(first / "RAM Savegame" / "save.base64"), "SAVE");
    const std::string form = TextOf(first / "form.json");
    const engine::JsonDocument document(form);
    EXPECT_EQ(document.Root().Get("summary").AsString(), report.summary);
    EXPECT_EQ(document.Root().Get("fields").Get("mapid").AsString(), "2");
    EXPECT_THAT(TextOf(first / "screenshot.png"), HasSubstr("PNG"));

    const auto count = [&] { return std::distance(std::filesystem::directory_iterator(reports), {}); };
    const auto before = count();
    report.attachments.push_back({"", "form.json/no folder", "SAVE"});
    EXPECT_ANY_THROW(UserReports::Send(report, reports));
    EXPECT_EQ(count(), before) << "all or nothing";

    const engine::Image small = UserReports::Shrunk({4, 2, std::vector<uint32_t>(8, 0xFF204060)}, 2);
    EXPECT_EQ(small.width, 2);
    EXPECT_EQ(small.height, 1);
    EXPECT_EQ(small.pixels, std::vector<uint32_t>(2, 0xFF204060));
}

}  // namespace
}  // namespace game
