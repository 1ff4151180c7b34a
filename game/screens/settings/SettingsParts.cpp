// Rows of the settings that look after themselves.
#include <algorithm>

#include "engine/audio/Audio.h"
#include "engine/device/OpenLink.h"
#include "engine/storage/Preferences.h"
#include "engine/ui/Label.h"
#include "engine/ui/Registered.h"
#include "engine/ui/Toggle.h"
#include "game/lib/Localisation.h"
#include "game/lib/Text.h"

namespace game {

/// Switches the music or the effects on and off.
class AudioSettingsToggle final : public engine::View {
public:
    bool Music = false;

    void OnCreated() override {
        Listen(toggle_->Changed(), [this](bool isOn) { engine::Audio::SetMuted(Kind(), !isOn); });
    }
    void OnEnabled() override { toggle_->SetOnSilently(!engine::Audio::IsMuted(Kind())); }

private:
    engine::Audio::Kind Kind() const { return Music ? engine::Audio::Kind::Music : engine::Audio::Kind::Effects; }

    engine::Ref<engine::Toggle> toggle_{this};
};
const engine::Registered<AudioSettingsToggle> kAudioSettingsToggle{"AudioSettingsToggle",
                                                                   {{"music", &AudioSettingsToggle::Music}}};

/// The name of the player's language, in that language.
class LanguageNameView final : public engine::View {
public:
    void OnCreated() override {
        Listen(Localisation::Main().onLanguageChanged, [this] { Show(); });
    }
    void OnEnabled() override { Show(); }

private:
    void Show() { text_->SetText(Localisation::Main().Current().name); }

    engine::Ref<engine::Label> text_{this};
};
const engine::Registered<LanguageNameView> kLanguageNameView{"LanguageNameView"};

/// Goes to the next language, or to the one before, in an endless row. It rests while there is only one.
class LanguageSwitchButton final : public engine::View {
public:
    bool Left = false;

    void OnCreated() override {
        Listen(button_->Clicked(), [this] {
            if (const auto* next = Next()) Localisation::Main().SetCurrent(next->code);
        });
    }
    void OnEnabled() override { button_->SetInteractable(Next()); }

private:
    /// None when no other language is enabled.
    const Localisation::Language* Next() const {
        const std::vector<Localisation::Language>& all = Localisation::Main().Languages();
        const std::string& current = Localisation::Main().Current().code;
        const auto found = std::ranges::find(all, current, &Localisation::Language::code);
        size_t place = found == all.end() ? 0 : static_cast<size_t>(found - all.begin());
        for (size_t steps = 1; steps < all.size(); ++steps) {
            place = (place + (Left ? all.size() - 1 : 1)) % all.size();
            if (all[place].enabled) return &all[place];
        }
        return nullptr;
    }

    engine::Ref<engine::Button> button_{this};
};
const engine::Registered<LanguageSwitchButton> kLanguageSwitchButton{"LanguageSwitchButton",
                                                                     {{"left", &LanguageSwitchButton::Left}}};

/// Opens a page or a new mail. The publisher writes the addresses into the template; a button without one is not there.
class VisitUrlOnClick final : public engine::View {
public:
    std::string Url;

    void OnCreated() override {
        Object().SetActive(!Url.empty());
        Listen(button_->Clicked(), [this] { engine::OpenLink(Url); });
    }

private:
    engine::Ref<engine::Button> button_{this};
};
const engine::Registered<VisitUrlOnClick> kVisitUrlOnClick{"VisitUrlOnClick", {{"url", &VisitUrlOnClick::Url}}};

/// Earlier versions kept the size of the picture. Whoever still has such a value is told of it, and may remove it.
class ResetResolutionSettings final : public engine::View {
public:
    void OnCreated() override {
        const float scale = engine::Preferences::Main().GetFloat(kKey, 1);
        Object().SetActive(scale != 1);
        text_->SetText(T("Settings/OldPictureSize", static_cast<int>(scale * 100)));
        Listen(reset_->Clicked(), [this] {
            engine::Preferences::Main().Delete(kKey);
            engine::Preferences::Main().Save();
            Object().SetActive(false);
        });
    }

private:
    static constexpr std::string_view kKey = "ResScale";
    engine::Ref<engine::Label> text_{this, "text"};
    engine::Ref<engine::Button> reset_{this, "reset"};
};
const engine::Registered<ResetResolutionSettings> kResetResolutionSettings{"ResetResolutionSettings"};

}  // namespace game
