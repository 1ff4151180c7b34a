#include "game/uplink/ProblemReports.h"

#include <mutex>

#include "engine/base/Workers.h"
#include "engine/storage/Files.h"
#include "engine/time/Clock.h"
#include "game/content/BalanceTools.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameEventsContext.h"
#include "game/lib/CompressionUtil.h"
#include "game/lib/Logger.h"
#include "game/lib/MainThreadDispatcher.h"
#include "game/lib/StringSerializationApi.h"
#include "game/rules/economy/network/SolveProblem.h"
#include "game/saves/GameSaveSystem.h"
#include "game/saves/SaveGame.h"
#include "game/saves/SaveGameTools.h"
#include "game/saves/SaveText.h"
#include "game/uplink/SaveToCloudSystem.h"

namespace game {
namespace {

/// What a solve worked on.
struct PersistedEconomyRequest {
    std::string Save;
    int BVer = 0;
    bool MaximumProductionSurplus = false;
    float IntervalSeconds = 0;
    HexCoord OverloadTestTarget;
    float ExtraScaleStart = 1;

    void Describe(Schema& d) {
        d("Save", Save);
        d("BVer", BVer);
        d("MaximumProductionSurplus", MaximumProductionSurplus);
        d("IntervalSeconds", IntervalSeconds);
        d("OverloadTestTarget", OverloadTestTarget);
        d("ExtraScaleStart", ExtraScaleStart);
    }
};

struct FastForwardEconomyRequest {
    std::string RamSave, DiskSave;
    int BVer = 0;
    double IntervalSeconds = 0;
    std::vector<double> LeapHistory;

    void Describe(Schema& d) {
        d("RamSave", RamSave);
        d("DiskSave", DiskSave);
        d("BVer", BVer);
        d("IntervalSeconds", IntervalSeconds);
        d("LeapHistory", LeapHistory);
    }
};

Contexts* watched = nullptr;  // main thread only

std::filesystem::path LeapFile() { return engine::Files::DataFolder() / "unfinished-leap"; }

/// On the solver's thread, with its contexts.
void ReportSolve(Contexts& contexts, const SolveProblem& problem) {
    const PersistedEconomyRequest request{
        CompressionUtil::CompressToBase64(GameSaveSystem::InstantSaveToJsonNoTamperProtection(contexts)),
        BalanceTools::Data().DataVersion,
        problem.maximumProductionSurplus,
        problem.intervalSeconds,
        problem.overloadTestTarget,
        problem.extraScaleStart};
    const SaveToCloudSystem::Problem report{
        .type = ParseEnum<ErrorSaveRequestData::Type>(problem.kind).value_or(ErrorSaveRequestData::Type::LPError),
        .reason = "Solve error",
        .json = StringSerializationApi::Serialize(request, false),
        .messages = problem.messages,
        .data1 = problem.milliseconds,
        .data2 = problem.intervalSeconds};
    MainThreadDispatcher::Main().Enqueue([report] {
        if (watched) SaveToCloudSystem::UploadProblemSavegame(watched, report);
    });
}

}  // namespace

/// Written on another thread, unless the leap has come through before.
struct ProblemReports::Watch::Record {
    std::mutex mutex;
    bool isOver = false, isWritten = false;  // guarded by the mutex, as is the file
};

ProblemReports::Watch::Watch(Contexts& contexts) : contexts_(contexts) {
    watched = &contexts;
    SolveProblem::Listener() = &ReportSolve;
    GameEventsContext& events = *contexts.gameEvents;
    const auto leaps = events.GetGroup(GameEventsMatcher::TimeLeapEvent);
    listening_.push_back(leaps->OnEntityAdded.Subscribe(
        [this](GameEventsEntity& event, auto&&...) { BeginLeap(event.timeLeapEvent().LeapTimeSeconds); }));
    listening_.push_back(leaps->OnEntityRemoved.Subscribe([this](auto&&...) { EndLeap(); }));
    listening_.push_back(
        events.GetGroup(GameEventsMatcher::GameLoadedEvent)->OnEntityAdded.Subscribe([this](auto&&...) {
            leapHistory_.clear();
        }));
}

ProblemReports::Watch::~Watch() {
    SolveProblem::Listener() = nullptr;
    watched = nullptr;
    EndLeap();
}

void ProblemReports::Watch::BeginLeap(double seconds) {
    leapHistory_.push_back(seconds);
    if (!SaveGameTools::HasSaveGame() || record_) return;
    auto report = std::make_shared<ErrorSaveRequestData>();
    report->ErrorType = ErrorSaveRequestData::Type::FFDidntFinish;
    report->Reason = "FastForwardFail";
    report->Data1 = seconds;
    report->TimeOfError = engine::Clock::Main().Now();
    report->SaveGameData = SaveToCloudSystem::CreateSaveRequest("", 0, &contexts_);
    record_ = std::make_shared<Record>();
    engine::Workers::Start("Leap record", [report, record = record_, game = GameSaveSystem::CopyForReport(contexts_),
                                           stored = SaveGameTools::GetStoredSaves().newest,
                                           version = BalanceTools::Data().DataVersion,
                                           history = leapHistory_](const std::stop_token&) {
        const FastForwardEconomyRequest request{CompressionUtil::CompressToBase64(SaveText::ToJson(*game)),
                                                CompressionUtil::CompressToBase64(stored), version, report->Data1,
                                                history};
        report->SaveGameData.SaveGame =
            CompressionUtil::CompressToBase64(StringSerializationApi::Serialize(request, false));
        const std::string text = CompressionUtil::CompressToBase64(StringSerializationApi::Serialize(*report, true));
        const std::lock_guard lock(record->mutex);
        if (record->isOver || std::filesystem::exists(LeapFile())) return;  // an older one still waits to be sent
        record->isWritten = engine::Files::Write(LeapFile(), text);
    });
}

void ProblemReports::Watch::EndLeap() {
    const std::shared_ptr<Record> record = std::move(record_);
    if (!record) return;
    const std::lock_guard lock(record->mutex);
    record->isOver = true;
    if (record->isWritten) ClearPreLeapState();
}

std::shared_ptr<ErrorSaveRequestData> ProblemReports::GetPreLeapState() {
    try {
        const auto text = engine::Files::Read(LeapFile());
        if (!text) return nullptr;
        return std::make_shared<ErrorSaveRequestData>(
            StringSerializationApi::Deserialize<ErrorSaveRequestData>(CompressionUtil::DecompressFromBase64(*text)));
    } catch (const std::exception& failure) {
        Logger::Exception(failure);
        ClearPreLeapState();
        return nullptr;
    }
}

void ProblemReports::ClearPreLeapState() { engine::Files::Delete(LeapFile()); }

}  // namespace game
