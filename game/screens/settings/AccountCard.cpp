#include "engine/device/Clipboard.h"
#include "engine/ui/Registered.h"
#include "engine/ui/TextInput.h"
#include "engine/ui/View.h"
#include "game/entities/Contexts.h"
#include "game/lib/Text.h"
#include "game/uplink/AccountHandler.h"
#include "game/uplink/KeySignIn.h"
#include "game/uplink/Uplink.h"
#include "game/uplink/UploadFirst.h"

namespace game {

/// Who the player is for the backend, and the key with which he plays the same kingdom on several machines. Before
/// another kingdom can come, the one that runs is brought to safety.
class AccountCard final : public engine::View {
public:
    void OnCreated() override {
        Listen(signIn_->Clicked(), [this] { OnSignIn(); });
        Listen(copy_->Clicked(), [this] {
            engine::Clipboard::Set(KeySignIn::Line());
            if (!saving_.IsRunning()) AfterUpload([] {});  // the other device finds the kingdom there
        });
        Listen(use_->Clicked(), [this] { Enter(); });
        Listen(key_->Submitted(), [this](auto&&...) { Enter(); });
    }
    void OnEnabled() override {
        Unfold(false);
        CallRepeatedly(1, 1, [this] { Show(); });
    }
    void OnDisabled() override { CancelCalls(); }

private:
    static bool IsSignedIn() { return AccountHandler::IsGplayLoggedIn(); }

    void Show() {
        state_->SetText(!note_.empty() ? note_
                        : IsSignedIn() ? T("Settings/Id/SignedIn")
                                       : T("Settings/Id/NotSignedIn"));
        signInText_->SetText(saving_.IsRunning() ? T("Button/Cancel")
                             : IsSignedIn()      ? T("Settings/Id/SignOut")
                                                 : T("Settings/Id/SignIn"));
        const std::string id = AwsUplink::Instance()->GetUserIdForUi();
        userId_->SetText("ID " + (id.empty() ? "<no_id>" : id));
    }
    /// Stands in place of the state until the player does something else.
    void Note(std::string text) {
        note_ = std::move(text);
        Show();
    }
    void Unfold(bool isOpen) {
        Note("");
        panel_->SetActive(isOpen);
        key_->SetText("");
        const std::string line = KeySignIn::Line();
        own_->SetText(line.empty() ? T("Settings/Id/NoServer") : T("Settings/Id/OwnKey"));
        copy_->Object().SetActive(!line.empty());
    }
    /// What is being saved may never arrive.
    void OnSignIn() {
        if (saving_.IsRunning()) {
            saving_.Stop();
            Note("");
        } else if (IsSignedIn()) {
            Leave();
        } else {
            Unfold(!panel_->IsActiveSelf());
        }
    }
    void Enter() {
        if (saving_.IsRunning()) return;
        const std::string line = key_->Text();
        if (!KeySignIn::IsLine(line)) return Note(T("Settings/Id/NoKey"));
        Unfold(false);
        AfterUpload([line] {
            Uplink::Instance()->DiscardTransmissions();  // what was asked so far is about the own save
            KeySignIn::Offer(line);
            AccountHandler::UnsuspendGPlay();
            AccountHandler::Instance()->GplayLogin(true, false);
        });
    }
    void Leave() {
        AfterUpload([] {
            Uplink::Instance()->DiscardTransmissions();
            AccountHandler::Instance()->GplayLogout();
        });
    }
    void AfterUpload(std::function<void()> act) {
        saving_.Start(Contexts::sharedInstance(), [this, act = std::move(act)](const std::string& problem) {
            if (problem.empty()) act();
            Note(problem);
        });
        if (saving_.IsRunning()) Note(T("Settings/Id/Saving"));
    }

    engine::Ref<engine::Label> state_{this, "state"}, userId_{this, "userId"}, own_{this, "own"};
    engine::Ref<engine::Button> signIn_{this, "signIn"}, copy_{this, "copy"}, use_{this, "use"};
    engine::Ref<engine::Label> signInText_{this, "signIn/label"};
    engine::Ref<engine::TextInput> key_{this, "key"};
    engine::Ref<engine::SceneObject> panel_{this, "panel"};
    UploadFirst saving_;
    std::string note_;
};
const engine::Registered<AccountCard> kAccountCard{"AccountCard"};

}  // namespace game
