// The player's settings are kept in the preferences and hold from the moment at which they change.
#include "engine/Application.h"
#include "engine/device/Window.h"
#include "engine/storage/Preferences.h"
#include "engine/ui/SheetPlace.h"
#include "game/entities/AppStateContext.h"
#include "game/entities/Contexts.h"
#include "game/lib/NumberExt.h"
#include "game/rules/frame/System.h"

namespace game {
namespace {

struct Flag {
    std::string_view key;
    bool SystemSettings::*member;
    bool byDefault = false;
};
constexpr Flag kFlags[] = {
    {"SaveEnergy", &SystemSettings::EnergySave},
    {"HideShrinePopups", &SystemSettings::HideShrinePopups},
    {"HideCellEtaAndPrice", &SystemSettings::HideCellEtaAndPrice},
    {"HideCartLoad", &SystemSettings::HideCartLoad},
    {"HideResourceStoredFloats", &SystemSettings::HideResourceStoredFloats},
    {"SkipConfirmMaxUpgrade", &SystemSettings::SkipConfirmMaxUpgrade},
    {"HideFlyingResources", &SystemSettings::HideFlyingResources},
    {"ScientificNotation", &SystemSettings::ScientificNotation},
    {"AdBoostNotifications", &SystemSettings::AdBoostNotifications, true},
};
constexpr std::string_view kPanelSide = "LandscapeUiOrientation", kOrientation = "AllowedOrientation";

void Read(SystemSettings& settings) {
    const engine::Preferences& stored = engine::Preferences::Main();
    for (const auto& [key, member, byDefault] : kFlags) settings.*member = stored.GetInt(key, byDefault) == 1;
    settings.LandscapeUiOrientation =
        static_cast<LandscapeUiOrientation>(stored.GetInt(kPanelSide, static_cast<int>(LandscapeUiOrientation::Right)));
    settings.AllowedOrientation =
        static_cast<AllowedOrientation>(stored.GetInt(kOrientation, static_cast<int>(AllowedOrientation::Portrait)));
}

void Write(const SystemSettings& settings) {
    engine::Preferences& stored = engine::Preferences::Main();
    for (const auto& [key, member, byDefault] : kFlags) stored.SetInt(key, settings.*member);
    stored.SetInt(kPanelSide, static_cast<int>(settings.LandscapeUiOrientation));
    stored.SetInt(kOrientation, static_cast<int>(settings.AllowedOrientation));
    stored.Save();
}

engine::SheetPlace::Side SideOf(LandscapeUiOrientation place) {
    using Side = engine::SheetPlace::Side;
    return place == LandscapeUiOrientation::Left     ? Side::Left
           : place == LandscapeUiOrientation::Center ? Side::Center
                                                     : Side::Right;
}

/// Which way up the game may stand.
bool IsAllowed(engine::Orientation orientation, AllowedOrientation allowed) {
    const auto other =
        orientation == engine::Orientation::Portrait ? AllowedOrientation::Landscape : AllowedOrientation::Portrait;
    return allowed != other;
}

}  // namespace

/// Makes the device follow the settings. The window turns when the player chooses another orientation; one that he
/// makes wide or high by hand stays so.
class ApplySystemSettingsSystem : public IInitializeSystem, public ITearDownSystem {
public:
    explicit ApplySystemSettingsSystem(Contexts& contexts) : appState_(*contexts.appState) {}

    void Initialize() override {
        listening_ = appState_.GetGroup(AppStateMatcher::SystemSettings)->Listen(GroupEvent::Added, [this] {
            Apply(appState_.systemSettings());
        });
    }
    void TearDown() override { listening_ = {}; }

private:
    void Apply(const SystemSettings& settings) {
        engine::Application::SetFrameRate(settings.EnergySave ? 30 : 60);
        engine::Window::Main().SetVerticalSync(settings.EnergySave ? 2 : 1);
        NumberExt::SetScientificNotation(settings.ScientificNotation);
        engine::SheetPlace::SetSide(SideOf(settings.LandscapeUiOrientation));
        if (std::exchange(orientation_, settings.AllowedOrientation) == settings.AllowedOrientation) return;
        engine::Window& window = engine::Window::Main();
        if (!IsAllowed(window.CurrentOrientation(), settings.AllowedOrientation))
            window.Resize(window.Height(), window.Width());
    }

    AppStateContext& appState_;
    engine::Subscription listening_;
    AllowedOrientation orientation_ = AllowedOrientation::Portrait;  // as the window opens
};
SYSTEM(ApplySystemSettingsSystem)

/// Loading writes nothing back; every change is on the disk at once.
class SystemSettingsLoadSaveSystem : public IInitializeSystem, public ITearDownSystem {
public:
    explicit SystemSettingsLoadSaveSystem(Contexts& contexts) : appState_(*contexts.appState) {}

    void Initialize() override {
        listening_ = {};
        if (AppStateEntity* old = appState_.systemSettingsEntity()) appState_.DestroyEntity(old);
        AppStateEntity* entity = appState_.CreateEntity();
        SystemSettings& settings = entity->CreateSystemSettings();
        Read(settings);
        entity->AddSystemSettings(settings);
        listening_ = appState_.GetGroup(AppStateMatcher::SystemSettings)->Listen(GroupEvent::Added, [this] {
            Write(appState_.systemSettings());
        });
    }
    void TearDown() override { listening_ = {}; }

private:
    AppStateContext& appState_;
    engine::Subscription listening_;
};
SYSTEM(SystemSettingsLoadSaveSystem)

/// A player without a name is a guest. The name that he gives himself is kept.
class CreateUserNameSystem : public IInitializeSystem, public ITearDownSystem {
public:
    explicit CreateUserNameSystem(Contexts& contexts) : appState_(*contexts.appState) {}

    void Initialize() override {
        constexpr std::string_view kKey = "PlayerName";
        engine::Preferences& stored = engine::Preferences::Main();
        if (!appState_.hasPlayerName()) appState_.SetPlayerName(stored.GetString(kKey, "guest"));
        listening_ = appState_.GetGroup(AppStateMatcher::PlayerName)->Listen(GroupEvent::Added, [this, &stored, kKey] {
            stored.SetString(kKey, appState_.playerName().Name);
            stored.Save();
        });
    }
    void TearDown() override { listening_ = {}; }

private:
    AppStateContext& appState_;
    engine::Subscription listening_;
};
SYSTEM(CreateUserNameSystem)

}  // namespace game
