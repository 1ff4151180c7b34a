#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "engine/time/DateTime.h"
#include "engine/time/Routine.h"
#include "engine/ui/Bars.h"
#include "engine/ui/Label.h"
#include "engine/ui/Selectable.h"
#include "engine/ui/View.h"

namespace game {

struct ErrorSaveRequestData;

/// Runs the jobs that must be done before the game's scene can be loaded, one after the other, behind a progress bar.
/// A plain job that fails is reported and passed over. A routine that throws ends the start, and the screen says why.
class LoadMainScene : public engine::View {
public:
    void OnCreated() override;
    void OnStarted() override;
    void OnQuit() override;

    /// Whether somebody can read what the start has to say, and press a button. Otherwise it goes into the log.
    static void SetWatched(bool watched);
    /// When this process began.
    static engine::DateTimeOffset ProcessStartTime();
    /// Whether half a megabyte can be written where saves live.
    static bool TestFreeSpace();

private:
    struct Job {
        std::string_view name;
        void (*act)() = nullptr;                            // a plain job
        engine::Routine (LoadMainScene::*run)() = nullptr;  // or one that takes some frames
    };
    static const Job kJobs[];

    engine::Routine RunJobs();
    engine::Routine AskForTerms();
    engine::Routine CheckConsent();
    engine::Routine TellOfUnfinishedSave();
    engine::Routine ReportLastRun();
    /// Until the report has arrived, a minute at most.
    engine::Routine SendReport(std::shared_ptr<ErrorSaveRequestData> report);
    engine::Routine TellOfDamage();
    engine::Routine Explain(std::string what);
    engine::Routine LoadGame();

    engine::Ref<engine::ScrollBar> progress_{this, "progress"};
    engine::Ref<engine::Label> text_{this, "text"}, versioninfo_{this, "versioninfo"}, userinfo_{this, "userinfo"};
    engine::Ref<engine::SceneObject> didntSaveWarning_{this, "DidntSaveWarning"};
    engine::Ref<engine::Label> explanation_{this, "explanation"};
    engine::Ref<engine::Button> understood_{this, "understood"};
    engine::Ref<engine::SceneObject> didntLoadWarning_{this, "DidntLoadWarning"};
    engine::Ref<engine::Button> send_{this, "DidntLoadWarning/popup/ok"},
        dontSend_{this, "DidntLoadWarning/popup/cancel"};
    bool isReportWanted_ = false, isReportAnswered_ = false;
};

}  // namespace game
