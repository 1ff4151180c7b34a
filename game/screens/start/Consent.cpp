#include "game/screens/start/Consent.h"

#include "engine/ui/Registered.h"
#include "engine/ui/Selectable.h"
#include "engine/ui/Template.h"
#include "game/lib/Text.h"
#include "game/saves/ConsentWrapper.h"
#include "game/screens/start/PageView.h"
#include "game/services/Services.h"

namespace game {
namespace {

bool isAsked = false;

}  // namespace

class TermsAndPrivacyConsentView final : public engine::View {
public:
    void OnCreated() override {
        Listen(terms_->Clicked(), [] { PageView::Open("terms", T("Consent/Terms")); });
        Listen(privacy_->Clicked(), [] { PageView::Open("privacy", T("Consent/Privacy")); });
        Listen(accept_->Clicked(), [this] {
            ConsentWrapper::RecordTermsAccepted();
            Object().Destroy();
        });
    }

private:
    engine::Ref<engine::Button> terms_{this, "terms"}, privacy_{this, "privacy"}, accept_{this, "accept"};
};
const engine::Registered<TermsAndPrivacyConsentView> kTermsAndPrivacyConsentView{"TermsAndPrivacyConsentView"};

class NotesConsentView final : public engine::View {
public:
    void OnCreated() override {
        Listen(yes_->Clicked(), [this] { Keep(Services::Notes::Allowed); });
        Listen(no_->Clicked(), [this] { Keep(Services::Notes::Refused); });
    }

private:
    void Keep(Services::Notes answer) {
        Services::SetNotes(answer);
        Object().Destroy();
    }

    engine::Ref<engine::Button> yes_{this, "yes"}, no_{this, "no"};
};
const engine::Registered<NotesConsentView> kNotesConsentView{"NotesConsentView"};

void Consent::SetAsked(bool asked) { isAsked = asked; }

void Consent::AskForTerms() { engine::Template::Instantiate("TermsAndPrivacyConsentView"); }
bool Consent::AreTermsAnswered() { return !isAsked || ConsentWrapper::AreTermsAndPricacyPolicyAccepted(); }

void Consent::AskForNotes() { engine::Template::Instantiate("NotesConsentView"); }
bool Consent::AreNotesAnswered() { return !isAsked || Services::GetNotes() != Services::Notes::NotAnswered; }

}  // namespace game
