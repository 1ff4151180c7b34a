#pragma once
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "engine/base/Event.h"
#include "game/entities/Systems.h"
#include "game/uplink/Messages.h"
#include "game/uplink/ProblemReports.h"

namespace game {

class Contexts;
class GameEventsEntity;
struct GameSavedEvent;

/// Sends written saves to the backend: those that somebody asked for, and each one while a bought chest waits for its
/// confirmation. Otherwise the backend inside the game gets one a day, and a server whatever the player has done. What
/// the backend answers, the checkpoint above all, goes into the running game.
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

    /// The player leaves: saves, and sends a server what he has done. Answers false when it lacks nothing.
    static bool SendLastActs(Contexts& contexts);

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
    void OnAct();
    void SaveWhenDue();
    bool IsDue();
    void OnSaved(GameEventsEntity& event);
    void UploadWhenDue(const GameSavedEvent& saved);
    void UploadAsAsked(const GameSavedEvent& saved);
    enum class Wish { None, Awaited, Asked };  // somebody waits for the upload; the player has asked for it
    void SendSave(const GameSavedEvent& saved, Wish wish);
    void OnAnswer(const Request& request, const RequestError& error);
    void OnOutOfSync(const SaveGameResponseData& answer);
    void OnAccepted(const SaveGameResponseData& answer);
    void Tell(bool ok, std::string result);

    Contexts& contexts_;
    std::vector<engine::Subscription> listening_;
    std::optional<ProblemReports::Watch> watch_;
    // In real seconds since the start.
    double firstAct_ = 0;   // of those that were not sent; 0 without one
    double notBefore_ = 0;  // after an upload that failed
    double nextSave_ = 0;
    // Of the upload that is under way.
    Wish wish_ = Wish::None;
    int sentActs_ = 0;
    bool isAnswerToBeStored_ = false;                         // the next save holds nothing else that is new
    std::shared_ptr<bool> alive_ = std::make_shared<bool>();  // answers may come after the game's end
};

}  // namespace game
