#include "engine/Application.h"

#include <cstdio>
#include <cstdlib>
#include <pwd.h>
#include <random>
#include <thread>
#include <unistd.h>

#include "engine/EndSignals.h"
#include "engine/Frame.h"
#include "engine/Options.h"
#include "engine/audio/Audio.h"
#include "engine/base/Guard.h"
#include "engine/base/Log.h"
#include "engine/base/Random.h"
#include "engine/base/Workers.h"
#include "engine/device/Image.h"
#include "engine/device/LostDisplay.h"
#include "engine/device/Window.h"
#include "engine/input/Input.h"
#include "engine/input/InputScript.h"
#include "engine/render/Renderer.h"
#include "engine/scene/Scenes.h"
#include "engine/storage/Files.h"
#include "engine/storage/Folders.h"
#include "engine/storage/Preferences.h"
#include "engine/storage/Resources.h"
#include "engine/time/Clock.h"
#include "engine/ui/Template.h"

namespace engine {
namespace {

bool WantsToEnd() { return Input::WantsToQuit() || EndSignals::HaveCome(); }
double shortestFrame = 1.0 / 60;
constexpr double kSecondsBetweenLooks = 0.5;  // at the files of the templates
constexpr const char* kSecondsAhead = "SecondsAhead";

/// Where the player's programs keep their data. A relative path would be another folder wherever the game is started.
std::filesystem::path DataHome() {
    const auto setting = [](const char* name) {
        const char* value = std::getenv(name);
        const std::filesystem::path folder = value ? value : "";
        return folder.is_absolute() ? folder : std::filesystem::path();
    };
    if (auto data = setting("XDG_DATA_HOME"); !data.empty()) return data;
    if (auto home = setting("HOME"); !home.empty()) return home / ".local/share";
    const passwd* user = getpwuid(getuid());
    if (user && *user->pw_dir == '/') return std::filesystem::path(user->pw_dir) / ".local/share";
    throw std::runtime_error("There is no home folder to keep the game in; name one with --data");
}

/// The player's own folder for this game, which nobody else may read.
std::filesystem::path HomeFor(const std::string& name) {
    const std::filesystem::path folder = DataHome() / name;
    std::error_code error;
    std::filesystem::create_directories(folder, error);
    std::filesystem::permissions(folder, std::filesystem::perms::owner_all, error);
    if (access(folder.c_str(), W_OK | X_OK) != 0)
        throw std::runtime_error("The game cannot be kept in " + folder.string() + "; name another folder with --data");
    return folder;
}

void ChooseDataFolder(const Options& options, const std::string& name) {
    if (!options.data.empty()) {
        Files::SetDataFolder(options.data);
    } else if (options.frames == 0 && !options.startsAnew) {
        Files::SetDataFolder(HomeFor(name));
    }  // else the game begins anew, in a temporary folder
}

/// Time that went by faster than on the wall, in a script or in a run with --frames, is past for the next run, too.
void SavePreferences() {
    const auto ahead = static_cast<float>(Clock::Main().SecondsAhead());
    ahead > 1 ? Preferences::Main().SetFloat(kSecondsAhead, ahead) : Preferences::Main().Delete(kSecondsAhead);
    Preferences::Main().Save();
    Preferences::Secrets().Save();
}

/// The scenes stay as they are: what they show can no longer be put away.
void EndWithoutDisplay() {
    Log::Warning("The display is gone; the game ends");
    if (!Scenes::IsQuitting()) Scenes::TellQuit();
    SavePreferences();
    std::_Exit(Log::ExceptionCount() > 0 ? 1 : 0);
}

void Open(const Options& options, const Application::Game& game) {
    Resources::SetFolder(Folders::FindAssets());
    Preferences::Main().Open(Files::DataFolder() / "preferences");
    Clock::Main().BeginAhead(Preferences::Main().GetFloat(kSecondsAhead));
    if (options.frames > 0) {
        const auto lastSaved = game.lastSaved ? game.lastSaved() : std::nullopt;
        const DateTimeOffset today = Clock::Main().Now(), someDay = DateTimeOffset::FromUnixSeconds(1'800'000'000);
        Clock::Main().DriveByHand(lastSaved.value_or(Files::IsDataKept() ? today : someDay));
        Random::Main() = Random(options.seed.value_or(1));
    } else {
        Random::Main() = Random(options.seed ? *options.seed : std::random_device{}());
    }
    Preferences::Secrets().Open(Files::DataFolder() / "secrets");
    Window::Main().Open({.title = game.title,
                         .width = options.width,
                         .height = options.height,
                         .headless = options.headless || options.frames > 0});
    LostDisplay::Heed(EndWithoutDisplay);
    if (!options.headless && options.frames == 0)
        Workers::Start("sound", [](const std::stop_token&) { Audio::Open(); });
}

/// Waits for the time of the next frame. A display that sets the pace itself leaves nothing to wait for.
void WaitForFrame() {
    const double early = shortestFrame * 0.95 - Clock::Main().SecondsSinceFrameBegan();
    if (early > 0) std::this_thread::sleep_for(std::chrono::duration<double>(early));
}

/// Frames that nobody sees, while `isUnseen` holds and the game has something to finish.
void Finish(const Application::Game& game, bool (*isUnseen)()) {
    constexpr auto kLongest = std::chrono::seconds(5);
    const auto end = std::chrono::steady_clock::now() + kLongest;
    const Clock& clock = Clock::Main();
    while (game.isFinishing && isUnseen() && std::chrono::steady_clock::now() < end && game.isFinishing()) {
        WaitForFrame();
        RunFrame(clock.IsDrivenByHand() ? 1.0 / 60 : clock.SecondsSinceFrameBegan());
    }
}

void TellChangesOfWindow(const Application::Game& game) {
    static bool focused = true;
    if (Input::HasFocus() != focused) Scenes::TellFocus(focused = !focused);
    if (!Input::IsMinimized()) return;
    Finish(game, [] { return Input::IsMinimized() && !WantsToEnd(); });
    Scenes::TellPaused(true);
    while (Input::IsMinimized() && !WantsToEnd()) {
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
        Input::Pump();
    }
    Scenes::TellPaused(false);
}

InputScript ReadScript(const Options& options) {
    const std::string text = options.script.empty() ? "" : Files::Read(options.script).value_or("");
    return InputScript(text, options.show);
}

/// While the game is played by hand, templates may be edited beside it.
void FollowTemplates() {
    static double next = 0;
    if (Clock::Main().RealTimeSinceStart() < next) return;
    next = Clock::Main().RealTimeSinceStart() + kSecondsBetweenLooks;
    Template::ReadChangedFiles();
}

/// Answers what of the command line could not be done.
std::string Play(const Options& options, const Application::Game& game) {
    InputScript script = ReadScript(options);
    const Clock& clock = Clock::Main();
    const auto draw = [&options] {
        if (!options.headless) Renderer::DrawChanges(Input::IsInUse() ? Renderer::Pace::Smooth : Renderer::Pace::Calm);
    };
    for (int64_t frame = 1; !WantsToEnd(); ++frame) {
        if (clock.IsDrivenByHand()) {
            RunFrame(1.0 / 60);
        } else {
            WaitForFrame();
            RunFrame(clock.SecondsSinceFrameBegan(), draw);
            TellChangesOfWindow(game);
            FollowTemplates();
        }
        if (frame == options.frames) break;
        script.Step(clock.UnscaledDelta());
        if (script.IsDone() && (!options.script.empty() || !script.Problem().empty())) break;
    }
    if (!script.Problem().empty()) return script.Problem();
    if (script.IsDone() || WantsToEnd()) return "";
    const std::string after = "after " + std::to_string(options.frames) + " frames ";
    if (!script.Missing().empty()) return after + script.Missing();
    return options.script.empty() ? "" : after + "the script has not come to its end";
}

std::string SavePicture(const std::filesystem::path& file) {
    const Image picture = Renderer::TakePicture();
    if (picture.width == 0) return "there is no picture without OpenGL";
    return SavePng(picture, file) ? "" : "cannot write " + file.string();
}

}  // namespace

int Application::Run(int argumentCount, char** arguments, const Game& game) {
    Log::OpenStreams();
    Options options;
    try {
        options = Options::Read({arguments + 1, arguments + argumentCount}, game.options);
    } catch (const std::exception& error) {
        fprintf(stderr, "%s\n", error.what());
        return 2;
    }
    if (options.help) {
        printf("%s\n\n%s", game.about.c_str(), Options::Help(game.options).c_str());
        return 0;
    }
    EndSignals::Heed();
    setenv("DBUS_FATAL_WARNINGS", "0", 0);  // else D-Bus ends the game where the system hides its id
    try {
        ChooseDataFolder(options, game.name);
        Folders::LockData();
        Open(options, game);
    } catch (const std::exception& error) {
        fprintf(stderr, "%s\n", error.what());
        return 2;
    }
    InputScript::SetShow(game.show);
    std::string problem, pictureProblem;
    if (Guarded("the start of the game", [&] { game.start(options); }))
        Guarded("the game's frames", [&] { problem = Play(options, game); });
    if (!options.screenshot.empty())
        Guarded("the screenshot", [&] { pictureProblem = SavePicture(options.screenshot); });
    Window::Main().Hide();
    Audio::Close();
    Guarded("the end of the game", [&] { Finish(game, [] { return !EndSignals::HaveComeAgain(); }); });
    Scenes::TellQuit();
    Scenes::UnloadAll();
    SavePreferences();
    // Only now: after an exception a game is not saved, and this one is none the worse.
    for (const std::string& text : {problem, pictureProblem})
        if (!text.empty()) LogException("the command line", std::make_exception_ptr(std::runtime_error(text)));
    const int result = Log::ExceptionCount() > 0 ? 1 : 0;
    if (Workers::End(std::chrono::seconds(EndSignals::HaveComeAgain() ? 0 : 5))) return result;
    // A thread that does not stop would find the program taken apart.
    Log::Warning("A thread goes on; the game ends without it");
    std::_Exit(result);
}

void Application::SetFrameRate(int framesPerSecond) { shortestFrame = 1.0 / framesPerSecond; }

}  // namespace engine
