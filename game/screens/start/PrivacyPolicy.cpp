// The first thing a new player sees.
#include "engine/scene/Scenes.h"
#include "engine/storage/Preferences.h"
#include "engine/ui/Label.h"
#include "engine/ui/Registered.h"
#include "engine/ui/Rows.h"
#include "engine/ui/Selectable.h"
#include "game/lib/Localisation.h"
#include "game/lib/Logger.h"
#include "game/screens/start/PageView.h"

namespace game {
namespace {

constexpr std::string_view kAcceptedKey = "PRIVACYPOLICYACCEPTED";
constexpr int kAccepted = 89;  // lower values are from older policies

}  // namespace

/// Goes on to the policy, or to the loader once that has been accepted.
class PrivacyPolicySwitch final : public engine::Component {
public:
    void OnStarted() override {
        const bool isAccepted = engine::Preferences::Main().GetInt(kAcceptedKey) >= kAccepted;
        engine::Scenes::Load(isAccepted ? "Loader" : "PrivacyPolicy");
    }
};
const engine::Registered<PrivacyPolicySwitch> kPrivacyPolicySwitch{"PrivacyPolicySwitch"};

/// Shows the policy until the player accepts it. That is possible from the first page on that could be shown.
class PrivacyPolicy final : public engine::View {
public:
    void OnCreated() override {
        Listen(page_->Loaded(), [this](bool isThere) { ShowPage(isThere); });
        Listen(retry_->Clicked(), [this] { Load(url_); });
        OfferLanguages();
        Listen(browser_->Clicked(), [this] { PageView::OpenInBrowser(url_); });
        Listen(accept_->Clicked(), [] {
            engine::Preferences::Main().SetInt(kAcceptedKey, kAccepted);
            engine::Preferences::Main().Save();
            engine::Scenes::Load("Loader");
        });
        accept_->SetInteractable(false);
    }
    void OnStarted() override { Load(PageView::FileOf("privacy")); }

private:
    struct LanguageButton : engine::View {
        engine::Ref<engine::Button> button{this};
        engine::Ref<engine::Label> name{this, "label"};
        std::string code;
    };

    void OfferLanguages() {
        languages_.OnMade = [this](LanguageButton& made) {
            Listen(made.button->Clicked(), [this, &made] { LoadIn(made.code); });
        };
        for (const auto& [code, name, isEnabled] : Localisation::Main().Languages()) {
            if (!isEnabled) continue;
            LanguageButton& button = languages_.At(languages_.Count());
            button.name->SetText(name);
            button.code = code;
        }
    }
    /// Whoever reads the policy in a language wants to read the terms in it, too, and to play in it.
    void LoadIn(std::string_view language) {
        Localisation::Main().SetCurrent(language);
        Load(PageView::FileOf("privacy"));
    }
    void Load(std::string url) {
        url_ = std::move(url);
        loading_->SetActive(true);
        failed_->SetActive(false);
        page_->Load(url_);
    }
    void ShowPage(bool isThere) {
        if (!isThere) Logger::Error("The page " + url_ + " is missing");
        loading_->SetActive(false);
        failed_->SetActive(!isThere);
        if (isThere) accept_->SetInteractable(true);
    }

    engine::Ref<PageView> page_{this, "page"};
    engine::Ref<engine::SceneObject> loading_{this, "loading"}, failed_{this, "failed"};
    engine::Ref<engine::Button> accept_{this, "accept"}, retry_{this, "retry"}, browser_{this, "browser"};
    engine::Rows<LanguageButton> languages_{this, "language"};
    std::string url_;
};
const engine::Registered<PrivacyPolicy> kPrivacyPolicy{"PrivacyPolicy"};

}  // namespace game
