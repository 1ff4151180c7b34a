#include "game/services/Services.h"

#include <atomic>

#include "engine/base/Guard.h"
#include "engine/storage/Files.h"
#include "engine/storage/Preferences.h"
#include "game/lib/AnalyticsServices.h"
#include "game/services/CrashReports.h"
#include "game/services/EventFile.h"

namespace game {
namespace {

constexpr std::string_view kNotes = "NotesAllowed";
std::atomic<bool> isAllowed = true;

}  // namespace

Services::Notes Services::GetNotes() {
    const int kept = engine::Preferences::Main().GetInt(kNotes);
    return kept == 1 ? Notes::Allowed : kept == 2 ? Notes::Refused : Notes::NotAnswered;
}

void Services::SetNotes(Notes answer) {
    engine::Preferences::Main().SetInt(kNotes, static_cast<int>(answer));
    engine::Preferences::Main().Save();
    isAllowed = answer != Notes::Refused;
}

void Services::Start(const std::filesystem::path& eventFile) {
    CrashReports::Begin(engine::Files::DataFolder() / "crash-reports.txt");
    Analytics::Services services{.breadcrumb = CrashReports::AddLine,
                                 .survivedException = CrashReports::ReportSurvived,
                                 .crashKey = CrashReports::SetKey};
    isAllowed = GetNotes() != Notes::Refused;
    std::shared_ptr<EventFile> events;
    if (!eventFile.empty())
        engine::Guarded("the file of events", [&] { events = std::make_shared<EventFile>(eventFile); });
    if (events) {
        const auto keep = [events](const char* service, std::string_view name,
                                   const Analytics::Parameters& parameters) {
            if (isAllowed) events->Write(service, name, parameters);
        };
        services.event = [keep](auto name, auto& parameters) { keep("analytics", name, parameters); };
        services.engineEvent = [keep](auto name, auto& parameters) { keep("engine", name, parameters); };
        services.userProperty = [keep](auto name, auto value) { keep("user", name, {{"value", value}}); };
        services.userId = [keep](auto id) { keep("user", "id", {{"value", id}}); };
    }
    Analytics::SetServices(std::move(services));
    Analytics::SetDependencyStatus(Analytics::kAvailable);
}

}  // namespace game
