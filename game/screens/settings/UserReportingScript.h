#pragma once
#include <filesystem>
#include <future>
#include <optional>

#include "engine/ui/DropDown.h"
#include "engine/ui/Label.h"
#include "engine/ui/Picture.h"
#include "engine/ui/TextInput.h"
#include "game/lib/SceneSingleton.h"
#include "game/services/UserReports.h"

namespace game {

/// Lets the player report a problem: a countdown in which he can show it, the form, and the way to what was written.
class UserReportingScript final : public SceneSingleton<UserReportingScript, engine::View> {
public:
    enum class State { Idle, CreatingUserReport, ShowingForm, SubmittingForm };
    /// Sends each report as soon as there is one, without a form.
    bool IsInSilentMode = false;
    /// Shift, Alt and B, all on the left, begin a report at once.
    bool IsHotkeyEnabled = false;

    State GetState() const;
    /// A countdown that runs begins anew.
    void StartScreenshotCountdown();
    void CreateUserReport();
    void SubmitUserReport();
    void CancelUserReport();

    void OnCreated() override;
    void OnFrame() override;

private:
    engine::Routine CountDown();
    void ClearForm();
    /// An empty report would help nobody.
    bool HasText() const { return !summary_->Text().empty() || !description_->Text().empty(); }
    void FinishSubmission();
    void ShowState();

    engine::Ref<engine::SceneObject> countdown_{this, "countdown"}, form_{this, "form"};
    engine::Ref<engine::SceneObject> submitting_{this, "submitting"}, error_{this, "error"}, sent_{this, "sent"};
    engine::Ref<engine::Label> countdownText_{this, "countdown/text"};
    engine::Ref<engine::Picture> thumbnail_{this, "thumbnail"};
    engine::Ref<engine::DropDown> category_{this, "category"};
    engine::Ref<engine::TextInput> summary_{this, "summary"}, description_{this, "description"};
    engine::Ref<engine::Button> send_{this, "send"}, cancel_{this, "cancel"}, open_{this, "open"}, done_{this, "done"};

    std::optional<UserReport> current_;
    std::future<std::filesystem::path> sending_;
    std::filesystem::path folder_;  // of the last report that was sent
    engine::RoutineId counting_;
    bool isCreating_ = false;
};

}  // namespace game
