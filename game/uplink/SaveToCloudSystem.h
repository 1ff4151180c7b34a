#pragma once
#include <functional>
#include <optional>
#include <string>

#include "engine/base/Event.h"
#include "game/entities/Systems.h"
#include "game/uplink/Messages.h"
#include "game/uplink/ProblemReports.h"

namespace game {

class Contexts;
class GameEventsEntity;

/// Sends written saves to the backend: those that somebody asked for, otherwise one a day, and each one while a bought
/// chest waits for its confirmation. What the backend answers, the checkpoint above all, goes into the running game.
class SaveToCloudSystem final : public IInitializeSystem, public ITearDownSystem {
public:
    /// What ManualSaveResultEvent says.
    struct Result {
        static constexpr const char *kSaved = "Saved.", *kDiscarded = "Discarded.", *kServerError = "Server error.",
                                    *kSaving = "Saving...", *kStillSaving = "Still saving...", *kTooSoon = "Too soon.";
    };
    static constexpr float kSaveDelaySeconds = 90;

    explicit SaveToCloudSystem(Contexts& contexts);

    void Initialize() override;
    void TearDown() override;

    static SaveGameRequestData CreateSaveRequest(std::string save, int land, Contexts* contexts);

    struct Problem {
        ErrorSaveRequestData::Type type{};
        std::string reason;
        std::string json;  // the game as it was; without it there is nothing to report
        std::string messages = {};
        double data1 = 0, data2 = 0;
    };
    static std::shared_ptr<ErrorSaveRequestData> MakeReport(Contexts* contexts, const Problem& problem);
    static void UploadProblemSavegame(Contexts* contexts, const Problem& problem);
    /// The price of a governor did not fit what the village took in.
    static void UploadGovernorQuestSavegame(Contexts& contexts, bool success, OrderedMap<std::string, AnyValue> data);

private:
    void OnSaved(GameEventsEntity& event);
    void UploadWhenDue(const std::string& save);
    void UploadAsAsked(const std::string& save);
    void SendSave(const std::string& save);
    void OnAnswer(const Request& request, const RequestError& error);
    void OnOutOfSync(const SaveGameResponseData& answer);
    void OnAccepted(const SaveGameResponseData& answer);
    void Tell(bool ok, std::string result);
    int OwnedLand() const;

    Contexts& contexts_;
    engine::Subscription saves_;
    std::optional<ProblemReports::Watch> watch_;
    bool saveInProgress_ = false;
    std::shared_ptr<bool> alive_ = std::make_shared<bool>();  // answers may come after the game's end
};

}  // namespace game
