#include "game/services/RemoteDebugConsole.h"

#include <algorithm>
#include <atomic>
#include <charconv>
#include <chrono>
#include <future>
#include <optional>

#include "engine/base/Log.h"
#include "engine/device/Window.h"
#include "engine/net/CommandServer.h"
#include "engine/render/Renderer.h"
#include "engine/scene/Scenes.h"
#include "engine/storage/Resources.h"
#include "game/entities/Contexts.h"
#include "game/entities/Systems.h"
#include "game/lib/CompressionUtil.h"
#include "game/lib/MainThreadDispatcher.h"
#include "game/lib/StringExt.h"
#include "game/lib/Text.h"
#include "game/saves/SaveGameTools.h"
#include "game/uplink/OverrideSave.h"
#include "game/uplink/Secret.h"

namespace game {
namespace {

using Lines = std::vector<std::string>;

/// The words behind a command's name.
class Words {
public:
    explicit Words(std::string_view text) {
        while (true) {
            text.remove_prefix(std::min(text.find_first_not_of(" \r\n"), text.size()));
            if (text.empty()) return;
            const size_t end = std::min(text.find_first_of(" \r\n"), text.size());
            words_.push_back(text.substr(0, end));
            text.remove_prefix(end);
        }
    }
    size_t Count() const { return words_.size(); }
    std::string_view operator[](size_t i) const {
        if (i >= words_.size()) throw std::out_of_range("A word is missing");
        return words_[i];
    }

private:
    std::vector<std::string_view> words_;
};

template <class Number>
std::optional<Number> AsNumber(std::string_view text) {
    Number number{};
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    if (error != std::errc() || end != text.data() + text.size()) return std::nullopt;
    return number;
}

float ToFactor(std::string_view text) {
    constexpr float kLargest = 100;
    const auto factor = AsNumber<float>(text);
    if (!factor || !(*factor > 0 && *factor <= kLargest))
        throw std::invalid_argument(std::string(text) + " is no factor");
    return *factor;
}

std::string Lower(std::string text) {
    for (char& c : text)
        if (c >= 'A' && c <= 'Z') c = static_cast<char>(c + 32);
    return text;
}
/// The name is compared in lower case, and the part of it as it was typed.
bool IsNamed(const std::string& name, std::string_view part) { return Lower(name).find(part) != std::string::npos; }

// The systems.

struct Entry {
    IExecuteSystem* system;
    Systems* parent;
    size_t place;  // in the parent
};
std::vector<Entry> systems;

void Map(Systems& parent) {
    const std::vector<IExecuteSystem*>& all = parent.ExecuteSystems();
    for (size_t i = 0; i < all.size(); ++i) {
        systems.push_back({all[i], &parent, i});
        if (auto* const group = dynamic_cast<Systems*>(all[i])) Map(*group);
    }
}

void ListSystems(const Words& words, Lines& reply) {
    for (size_t i = 0; i < systems.size(); ++i) {
        const std::string name = systems[i].system->Name();
        if (words.Count() == 0 || IsNamed(name, words[0])) reply.push_back(Format("system {0}: {1}", i, name));
    }
}

void SetPause(const Words& words, Lines& reply) {
    const bool isOn = words[1] == "on";
    const auto set = [&](const Entry& entry) {
        entry.parent->SystemsPaused()[entry.place] = !isOn;
        reply.push_back(entry.system->Name() + " is now " + (isOn ? "on" : "off"));
    };
    if (words[0] == "all") {
        for (const Entry& entry : systems)
            if (entry.parent->SystemsPaused()[entry.place] == isOn) set(entry);
        return;
    }
    for (const std::string_view target : StringExt::Split(words[0], ",")) {
        if (const auto number = AsNumber<int>(target)) {
            set(systems.at(static_cast<size_t>(*number)));
        } else if (!target.empty()) {
            for (const Entry& entry : systems)
                if (IsNamed(entry.system->Name(), target)) set(entry);
        }
    }
}

// Saves.

void Expect(bool isDone) {
    if (!isDone) throw std::runtime_error("The backend is being asked for the save; try again");
}
void Load(const Words& words, Lines&) { Expect(OverrideSave::Load(Contexts::sharedInstance(), std::string(words[0]))); }
void ForceSave(const Words& words, Lines&) {
    Expect(OverrideSave::Store(Contexts::sharedInstance(), std::string(words[0])));
}
void ExtractSave(const Words&, Lines& reply) {
    reply.push_back(CompressionUtil::CompressToBase64(SaveGameTools::GetSaveGameRaw()));
}

// What is shown.

std::vector<engine::Handle<engine::SceneObject>> hidden;

void CollectNamed(engine::SceneObject& object, std::string_view part, std::vector<engine::SceneObject*>& found) {
    if (!object.IsActive()) return;
    if (IsNamed(object.Name(), part)) found.push_back(&object);
    for (int i = 0; i < object.ChildCount(); ++i) CollectNamed(*object.Child(i), part, found);
}

void SetGoActive(const Words& words, Lines& reply) {
    const std::string_view name = words[0];
    std::erase_if(hidden, [](const auto& object) { return !object; });
    const auto isMeant = [name](const auto& object) { return IsNamed(object->Name(), name); };
    std::vector<engine::SceneObject*> shown;
    engine::Scenes::ForEachRoot([&](engine::SceneObject& root) { CollectNamed(root, name, shown); });
    if (words.Count() == 1) {
        for (const auto& object : hidden)
            if (isMeant(object)) reply.push_back(object->Name());
        for (const engine::SceneObject* object : shown) reply.push_back(object->Name());
    } else if (words[1] == "on") {
        for (const auto& object : hidden)
            if (isMeant(object)) object->SetActive(true);
        std::erase_if(hidden, isMeant);
    } else {
        for (engine::SceneObject* object : shown) {
            object->SetActive(false);
            hidden.emplace_back(object);
        }
    }
}

void SetDpi(const Words& words, Lines& reply) {
    engine::Renderer::SetScale(words[0] == "off" ? 1 : ToFactor(words[0]));
    reply.push_back(Format("dpi is now {0}", engine::Renderer::Scale()));
}

void SetRes(const Words& words, Lines& reply) {
    engine::Window& window = engine::Window::Main();
    static const auto first = std::pair(static_cast<float>(window.Width()), static_cast<float>(window.Height()));
    if (words.Count() > 0) {
        const float factor = ToFactor(words[0]);
        window.Resize(static_cast<int>(first.first * factor), static_cast<int>(first.second * factor));
    }
    reply.push_back(Format("{0} x {1}", window.Width(), window.Height()));
}

void SetAa(const Words& words, Lines& reply) {
    if (words.Count() == 0) return reply.push_back(std::to_string(engine::Renderer::Samples()));
    const auto samples = AsNumber<int>(words[0]);
    if (samples != 0 && samples != 4) throw std::invalid_argument("0 or 4");
    engine::Renderer::SetSamples(*samples);
}

void Help(const Words& words, Lines& reply);

struct Command {
    std::string_view name, help;
    void (*run)(const Words& words, Lines& reply);
    std::string_view usage = {};
};
constexpr std::string_view kLoadUsage = "Use load <base64> to load a save";
constexpr Command kCommands[] = {
    {"help", "list all commands", Help},
    {"system list", "list all systems", ListSystems},
    {"system set", "toggle system", SetPause, "Use system toggle <id> [on/off]"},
    {"load", "load base64 savegame", Load, kLoadUsage},
    {"forcesave", "save base64 savegame", ForceSave, kLoadUsage},
    {"extractsave", "get base64 savegame", ExtractSave, kLoadUsage},
    {"go set", "toggle go", SetGoActive, "Use go set <name> to find objects. go set <name> on/off to toggle"},
    {"dpi", "scaling dpi", SetDpi, "dpi off or value"},
    {"res", "resolution", SetRes},
    {"msaa", "set msaa", SetAa},
};
void Help(const Words&, Lines& reply) {
    for (const Command& command : kCommands) reply.push_back(Format("{0}: {1}", command.name, command.help));
}

/// On a thread of the server. What has begun is waited for: a large save takes its time. A game whose window is
/// minimised plays no frames; it forgets the command.
std::string RunOnMainThread(const std::string& line, const std::stop_token& stop) {
    constexpr auto kLongestWait = std::chrono::seconds(60);
    const auto isTaken = std::make_shared<std::atomic<bool>>(false);
    const auto task = std::make_shared<std::packaged_task<std::string()>>([line, isTaken] {
        std::string text;
        if (isTaken->exchange(true)) return text;
        for (const std::string& reply : RemoteDebugConsole::Run(line)) text += reply + "\n";
        return text;
    });
    std::future<std::string> answer = task->get_future();
    MainThreadDispatcher::Main().Enqueue([task] { (*task)(); });
    const auto latest = std::chrono::steady_clock::now() + kLongestWait;
    while (answer.wait_for(std::chrono::milliseconds(50)) != std::future_status::ready) {
        const bool isLate = stop.stop_requested() || std::chrono::steady_clock::now() > latest;
        if (isLate && !isTaken->exchange(true)) return "The game does not answer. Is its window minimised?\n";
    }
    return answer.get();
}

}  // namespace

void RemoteDebugConsole::Init(Systems& root) {
    systems.clear();
    Map(root);
    static const engine::CommandServer server = engine::CommandServer::Open(
        NewSecret(32), engine::Resources::Text("pages/console.html").value_or("The page is missing"), RunOnMainThread);
    engine::Log::Information("The developers' console answers at " + server.Address());
}

void RemoteDebugConsole::Forget() { systems.clear(); }

std::vector<std::string> RemoteDebugConsole::Run(std::string_view line) {
    line.remove_prefix(std::min(line.find_first_not_of(" \r\n"), line.size()));
    const auto isMeant = [line](const Command& command) {
        const size_t length = command.name.size();
        return line.starts_with(command.name) && (line.size() == length || line[length] == ' ' || line[length] < ' ');
    };
    const auto* const command = std::ranges::find_if(kCommands, isMeant);
    if (command == std::end(kCommands)) return {"There is no such command; help lists all"};
    Lines reply;
    try {
        command->run(Words(line.substr(command->name.size())), reply);
    } catch (const std::exception& exception) {
        if (!command->usage.empty()) reply.emplace_back(command->usage);
        reply.emplace_back(exception.what());
    }
    return reply;
}

}  // namespace game
