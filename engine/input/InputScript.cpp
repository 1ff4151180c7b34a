#include "engine/input/InputScript.h"

#include <SDL2/SDL.h>
#include <algorithm>
#include <charconv>
#include <sstream>
#include <stdexcept>

#include "engine/device/Image.h"
#include "engine/device/Window.h"
#include "engine/input/Input.h"
#include "engine/render/Camera.h"
#include "engine/render/Renderer.h"
#include "engine/scene/Scenes.h"
#include "engine/time/Clock.h"

namespace engine {
namespace {

constexpr float kTouchTime = 0.05f;
constexpr float kPatience = 10;  // seconds for an object to appear

std::function<bool(std::string_view name)> show;

std::string_view Trimmed(std::string_view text) {
    const size_t begin = text.find_first_not_of(" \t\r");
    return begin == text.npos ? "" : text.substr(begin, text.find_last_not_of(" \t\r") - begin + 1);
}

std::optional<float> AsNumber(std::string_view word) {
    float number = 0;
    const auto [end, error] = std::from_chars(word.data(), word.data() + word.size(), number);
    if (error != std::errc{} || end != word.data() + word.size()) return {};
    return number;
}

void PushFinger(uint32_t type, int finger, Vector2 pixel) {
    SDL_Event event{};
    event.type = type;
    event.tfinger.fingerId = finger;
    event.tfinger.x = pixel.x / static_cast<float>(Window::Main().Width());
    event.tfinger.y = 1 - pixel.y / static_cast<float>(Window::Main().Height());
    SDL_PushEvent(&event);
}

void PushMouse(uint32_t type, Vector2 pixel) {
    SDL_Event event{};
    event.type = type;
    const int x = static_cast<int>(pixel.x), y = Window::Main().Height() - 1 - static_cast<int>(pixel.y);
    if (type == SDL_MOUSEMOTION) {
        event.motion.x = x;
        event.motion.y = y;
    } else {
        event.button.button = SDL_BUTTON_LEFT;
        event.button.x = x;
        event.button.y = y;
    }
    SDL_PushEvent(&event);
}

std::optional<Key> KeyNamed(std::string_view name) {
    static constexpr std::pair<std::string_view, Key> kNames[] = {
        {"Back", Key::Back},           {"Enter", Key::Enter},   {"Tab", Key::Tab},
        {"Backspace", Key::Backspace}, {"Delete", Key::Delete}, {"Left", Key::Left},
        {"Right", Key::Right},         {"Up", Key::Up},         {"Down", Key::Down}};
    for (const auto& [known, key] : kNames)
        if (name == known) return key;
    return name.size() == 1 ? std::optional(Key{name[0]}) : std::nullopt;
}

/// Where an active object is on the screen.
std::optional<Vector2> PlaceOf(std::string_view path) {
    const SceneObject* object = Scenes::Find(path);
    if (!object) return {};
    if (Input::Receiver())
        if (const auto place = Input::Receiver()->ScreenPlaceOf(*object)) return place;
    const Camera* camera = Camera::Main();
    const Vector3 place = camera ? camera->WorldToScreen(object->Position()) : Vector3{};
    return Vector2{place.x, place.y};
}

/// Cuts the last word off.
std::string_view TakeLastWord(std::string_view& text) {
    const size_t space = text.find_last_of(' ');
    const size_t begin = space == text.npos ? 0 : space + 1;
    const std::string_view word = text.substr(begin);
    text = Trimmed(text.substr(0, begin));
    return word;
}

Vector2 FromUpperLeft(float x, float y) { return {x, static_cast<float>(Window::Main().Height()) - y}; }

}  // namespace

struct InputScript::Verb {
    enum class Takes { Place, Text, ObjectOrSeconds, View, Nothing };
    std::string_view name;
    Takes takes;
    size_t numbers;  // that follow
    bool lasts;      // for as many seconds as the last number says
    void (*play)(const Order& order, Phase phase, float share);

    static void Touch(const Order& order, Phase phase, float) {
        if (phase == Phase::Begin) PushFinger(SDL_FINGERDOWN, 0, *order.place);
        if (phase == Phase::End) PushFinger(SDL_FINGERUP, 0, *order.place);
    }
    static void Drag(const Order& order, Phase phase, float share) {
        const Vector2 place = Lerp(*order.place, FromUpperLeft(order.numbers[0], order.numbers[1]), share);
        PushFinger(phase == Phase::Begin ? SDL_FINGERDOWN : SDL_FINGERMOTION, 0, place);
        if (phase == Phase::End) PushFinger(SDL_FINGERUP, 0, place);
    }
    static void Pinch(const Order& order, Phase phase, float share) {
        const Vector2 half{Lerp(order.numbers[0], order.numbers[1], share) / 2, 0};
        const Vector2 places[] = {*order.place - half, *order.place + half};
        const uint32_t change = phase == Phase::Begin ? SDL_FINGERDOWN : SDL_FINGERMOTION;
        for (const int finger : {0, 1}) PushFinger(change, finger, places[finger]);
        if (phase != Phase::End) return;
        for (const int finger : {0, 1}) PushFinger(SDL_FINGERUP, finger, places[finger]);
    }
    static void Click(const Order& order, Phase phase, float) {
        Point(order, phase, 0);
        if (phase != Phase::Between)
            PushMouse(phase == Phase::Begin ? SDL_MOUSEBUTTONDOWN : SDL_MOUSEBUTTONUP, *order.place);
    }
    static void Point(const Order& order, Phase phase, float) {
        if (phase == Phase::Begin) PushMouse(SDL_MOUSEMOTION, *order.place);
    }
    static void Wheel(const Order& order, Phase phase, float) {
        if (phase != Phase::Begin) return;
        SDL_Event event{};
        event.type = SDL_MOUSEWHEEL;
        event.wheel.preciseY = order.numbers[0];
        SDL_PushEvent(&event);
    }
    static void PressKey(const Order& order, Phase phase, float) {
        if (phase == Phase::Between) return;
        SDL_Event event{};
        event.type = phase == Phase::Begin ? SDL_KEYDOWN : SDL_KEYUP;
        event.key.keysym.sym = static_cast<SDL_Keycode>(*KeyNamed(order.text));
        SDL_PushEvent(&event);
    }
    static void Type(const Order& order, Phase phase, float) {
        if (phase != Phase::Begin) return;
        for (size_t begin = 0, end; begin < order.text.size(); begin = end) {
            end = std::min(begin + SDL_TEXTINPUTEVENT_TEXT_SIZE - 1, order.text.size());
            while (end < order.text.size() && (order.text[end] & 0xc0) == 0x80) --end;  // no character is cut
            SDL_Event event{};
            event.type = SDL_TEXTINPUT;
            order.text.copy(event.text.text, end - begin, begin);
            SDL_PushEvent(&event);
        }
    }
    static void SavePicture(const Order& order, Phase phase, float) {
        if (phase == Phase::Begin && !SavePng(Renderer::TakePicture(), order.text))
            throw std::runtime_error("cannot write " + order.text);
    }
    static void Sleep(const Order& order, Phase phase, float) {
        if (phase == Phase::Begin) Clock::Main().Skip(order.numbers[0]);
    }
    static void Wait(const Order&, Phase, float) {}
};

constexpr InputScript::Verb InputScript::kVerbs[] = {
    {"tap", Verb::Takes::Place, 0, false, Verb::Touch},
    {"hold", Verb::Takes::Place, 1, true, Verb::Touch},
    {"drag", Verb::Takes::Place, 3, true, Verb::Drag},
    {"pinch", Verb::Takes::Place, 3, true, Verb::Pinch},
    {"click", Verb::Takes::Place, 0, false, Verb::Click},
    {"point", Verb::Takes::Place, 0, false, Verb::Point},
    {"wheel", Verb::Takes::Nothing, 1, false, Verb::Wheel},
    {"key", Verb::Takes::Text, 0, false, Verb::PressKey},
    {"type", Verb::Takes::Text, 0, false, Verb::Type},
    {"wait", Verb::Takes::ObjectOrSeconds, 0, false, Verb::Wait},
    {"sleep", Verb::Takes::Nothing, 1, false, Verb::Sleep},
    {"picture", Verb::Takes::Text, 0, false, Verb::SavePicture},
    {"show", Verb::Takes::View, 0, false, Verb::Wait},
};

InputScript::Order InputScript::Parse(std::string_view text) {
    const std::string_view name = text.substr(0, text.find(' '));
    const auto verb = std::find_if(std::begin(kVerbs), std::end(kVerbs), [&](const Verb& v) { return v.name == name; });
    if (verb == std::end(kVerbs)) throw std::runtime_error("there is no order '" + std::string(name) + "'");

    Order order;
    order.play = verb->play;
    order.length = kTouchTime;
    std::string_view rest = Trimmed(text.substr(name.size()));
    for (size_t i = 0; i < verb->numbers; ++i) {
        const std::optional<float> number = AsNumber(TakeLastWord(rest));
        if (!number) throw std::runtime_error("'" + std::string(name) + "' needs more numbers");
        order.numbers.insert(order.numbers.begin(), *number);
    }
    if (verb->lasts) order.length = order.numbers.back();

    std::string_view left = rest;
    const std::optional<float> last = AsNumber(TakeLastWord(left));
    const std::optional<float> first = AsNumber(left);
    if (verb->takes == Verb::Takes::Text) {
        order.text = rest;
    } else if (verb->takes == Verb::Takes::View) {
        order.view = rest;
    } else if (verb->takes == Verb::Takes::Place && first && last) {
        order.place = FromUpperLeft(*first, *last);
    } else if (verb->takes == Verb::Takes::ObjectOrSeconds && last && left.empty()) {
        order.length = *last;
    } else {
        order.object = rest;
    }
    if (rest.empty() != (verb->takes == Verb::Takes::Nothing))
        throw std::runtime_error("'" + std::string(name) + "' of what?");
    if (verb->play == Verb::PressKey && !KeyNamed(order.text))
        throw std::runtime_error("there is no key '" + order.text + "'");
    return order;
}

void InputScript::SetShow(std::function<bool(std::string_view name)> game) { show = std::move(game); }

InputScript::InputScript(std::string_view text, std::string_view view) {
    SDL_InitSubSystem(SDL_INIT_EVENTS);
    if (!view.empty()) orders_.push_back(Parse("show " + std::string(view)));
    for (int line = 1; !text.empty(); ++line) {
        const std::string_view whole = text.substr(0, text.find('\n'));
        text.remove_prefix(std::min(whole.size() + 1, text.size()));
        const std::string_view order = Trimmed(whole);
        if (order.empty() || order[0] == '#') continue;
        try {
            orders_.push_back(Parse(order));
        } catch (const std::runtime_error& error) {
            throw std::runtime_error("line " + std::to_string(line) + ": " + error.what());
        }
        orders_.back().line = line;
    }
}

std::string InputScript::Missing() const {
    if (IsDone() || hasBegun_) return "";
    const Order& order = orders_[next_];
    const std::string name = order.object + order.view;
    if (name.empty()) return "";
    return (order.line > 0 ? "line " + std::to_string(order.line) + ": " : "") + "there is no " + name;
}

void InputScript::Step(float seconds) {
    if (IsDone()) return;
    Order& order = orders_[next_];
    const auto play = [&](Phase phase, float share) {
        try {
            order.play(order, phase, share);
        } catch (const std::runtime_error& error) {
            problem_ = "line " + std::to_string(order.line) + ": " + error.what();
        }
    };
    time_ += seconds;
    if (!hasBegun_) {
        const std::optional<Vector2> place = order.object.empty() ? order.place : PlaceOf(order.object);
        const bool isShown = order.view.empty() || (show && show(order.view));
        if ((!place && !order.object.empty()) || !isShown) {
            if (time_ > kPatience) problem_ = Missing();
            return;
        }
        order.place = place;
        hasBegun_ = true;
        time_ = 0;
        return play(Phase::Begin, 0);
    }
    if (time_ < order.length) return play(Phase::Between, time_ / order.length);
    play(Phase::End, 1);
    ++next_;
    hasBegun_ = false;
    time_ = 0;
}

}  // namespace engine
