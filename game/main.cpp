#include "backend/service/Service.h"
#include "engine/Application.h"
#include "engine/Options.h"
#include "engine/device/Window.h"
#include "engine/scene/Scenes.h"
#include "engine/storage/Files.h"
#include "engine/time/Clock.h"
#include "game/app/GameController.h"
#include "game/app/GameScenes.h"
#include "game/lib/EnumNames.h"
#include "game/lib/Enums.h"
#include "game/rules/devtools/Kingdom.h"
#include "game/saves/SaveGameTools.h"
#include "game/screens/start/Consent.h"
#include "game/screens/start/LoadMainScene.h"
#include "game/services/DeveloperMode.h"
#include "game/services/Services.h"
#include "game/uplink/BackendChoice.h"
#include "game/uplink/Secret.h"
#include "game/widgets/UiController.h"

namespace {

using engine::Options;

/// As chosen on the command line; the last choice holds until another one is made.
std::optional<std::string> server;
std::filesystem::path eventFile;
bool isDeveloper = false;

// For developers: a game that nobody has to play first.
constexpr engine::Option kOptions[] = {
    {"--developer", "", "have a menu and a console that bend the game; the save is marked for good",
     [](Options&, std::string_view) { isDeveloper = true; }},
    {"--events", "FILE", "add a line of JSON for each event of the game",
     [](Options&, std::string_view value) { eventFile = std::filesystem::absolute(value); }},
    {"--kingdom", "N", "begin with a kingdom of N tiles, or behind the tutorial with 0; it is kept only with --data",
     [](Options& options, std::string_view value) {
         game::Kingdom::Wanted().tiles = Options::ToNumber(value, 0, 3000);
         options.startsAnew = true;
     }},
    {"--map", "N", "begin on the N-th map of the campaign; kept only with --data",
     [](Options& options, std::string_view value) {
         game::Kingdom::Wanted().mapId = Options::ToNumber(value, 1, 6) - 1;
         options.startsAnew = true;
     }},
    {"--server", "URL", "keep saves on this server from now on, as it names itself; `none` goes back",
     [](Options&, std::string_view value) {
         server = value == "none" ? "" : value;
         if (!server->empty() && !game::BackendChoice::IsServer(*server))
             throw std::invalid_argument("https://HOST:PORT#KEY, http for this machine alone, or none");
     }},
};

/// The backend inside the game goes by its clock, and begins with the same key where a run is to be repeated.
void PlugInBackend() {
    const bool isRepeatable = engine::Clock::Main().IsDrivenByHand();
    const auto service =
        std::make_shared<backend::Service>(backend::Settings{.file = engine::Files::DataFolder() / "backend.db",
                                                             .now = [] { return engine::Clock::Main().Now(); },
                                                             .newKey = isRepeatable ? game::NewSecret(64) : ""});
    game::BackendChoice::SetBuiltIn([service](const game::BackendRequest& request) { return (*service)(request); });
}

/// The game begins behind the questions to new players where nobody is there to answer them.
void Start(const Options& options) {
    const bool isPlayed = !options.headless && options.frames == 0 && options.script.empty() && options.show.empty() &&
                          !options.startsAnew;
    // Before the preferences are written for the first time: the damaged file goes then.
    game::SaveGameTools::TakeFromDamagedPreferences();
    PlugInBackend();
    if (server) game::BackendChoice::Choose(*server);
    // A server has a time of its own, by which the player's other machines go.
    if (!game::BackendChoice::IsBuiltIn()) engine::Clock::Main().BeginAhead(0);
    if (isDeveloper) game::DeveloperMode::TurnOn();
    game::Services::Start(eventFile);
    game::GameScenes::Register();
    game::Consent::SetAsked(isPlayed);
    game::LoadMainScene::SetWatched(engine::Window::Main().IsSeen() || !options.script.empty());
    engine::Scenes::Load(isPlayed ? "Start" : "Loader");
}

bool Show(std::string_view view) {
    if (view == "DmView" && !game::DeveloperMode::IsOn()) return false;
    if (const auto kind = game::ParseEnum<game::BuildingType>(view)) return game::Kingdom::Select(*kind);
    game::UiController* ui = engine::Scenes::FindFirst<game::UiController>();
    return ui && ui->ShowByName(view);
}

bool IsFinishing() {
    game::GameController* const controller = game::GameController::Instance();
    return controller && controller->IsFinishing();
}

}  // namespace

int main(int argumentCount, char** arguments) {
    return engine::Application::Run(argumentCount, arguments,
                                    {
                                        .name = "wainwright",
                                        .title = "Wainwright",
                                        .about = "Wainwright: an idle economy on a map of hexagons.",
                                        .start = Start,
                                        .show = Show,
                                        .options = kOptions,
                                        .lastSaved = game::SaveGameTools::LastSaved,
                                        .isFinishing = IsFinishing,
                                    });
}
