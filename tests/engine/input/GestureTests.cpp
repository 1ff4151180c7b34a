#include <SDL.h>
#include <gmock/gmock.h>

#include "engine/Frame.h"
#include "engine/device/Window.h"
#include "engine/input/Gestures.h"
#include "engine/input/InputScript.h"
#include "engine/scene/Scenes.h"
#include "engine/ui/EventSystem.h"

namespace engine {
namespace {

using testing::ElementsAre;
using testing::FloatNear;
using testing::IsEmpty;

/// An interface that covers the right half of the window with a button.
class Interface : public InputReceiver {
public:
    SceneObject* panel = SceneObject::Create("Panel");
    SceneObject* button = SceneObject::Create("Button", panel);
    std::vector<std::string> heard;

    SceneObject* OnPointerDown(const Pointer& pointer) override { return IsMine(pointer.position) ? button : nullptr; }
    void OnPointerMoved(const Pointer&) override {}
    void OnPointerUp(const Pointer& pointer, bool cancelled) override {
        if (pointer.target) heard.push_back(cancelled ? "cancelled" : "released");
    }
    bool OnWheel(Vector2 position, Vector2) override { return IsMine(position); }
    void OnText(std::string_view text) override { heard.emplace_back(text); }
    void OnKey(Key key, bool, bool) override { heard.push_back("key " + std::to_string(static_cast<int>(key))); }
    std::optional<Vector2> ScreenPlaceOf(const SceneObject& object) const override {
        return &object == button ? std::optional(Vector2{540, 640}) : std::nullopt;
    }

private:
    static bool IsMine(Vector2 place) { return place.x > 360; }
};

/// All gestures on one object; tells what they told.
struct Recorder {
    Recorder(SceneObject* object, Gesture::Surface surface) {
        auto* tap = object->Add<TapGesture>(surface);
        auto* press = object->Add<LongPressGesture>(surface);
        auto* flick = object->Add<FlickGesture>(surface);
        transform = object->Add<TransformGesture>(surface);
        flick->direction = FlickGesture::Direction::Horizontal;
        listening.push_back(tap->tapped.Subscribe([this](auto&) { told.push_back("tap"); }));
        listening.push_back(press->pressed.Subscribe([this](Vector2) { told.push_back("press"); }));
        listening.push_back(
            flick->flicked.Subscribe([this](Vector2 way) { told.push_back(way.x > 0 ? "right" : "left"); }));
        listening.push_back(transform->transformed.Subscribe([this](const TransformGesture::Change& change) {
            dragged += change.position;
            scaled *= change.scale;
        }));
    }

    TransformGesture* transform;
    std::vector<std::string> told;
    Vector3 dragged;  // centimetres
    float scaled = 1;
    std::vector<Subscription> listening;
};

class GestureTests : public testing::Test {
protected:
    GestureTests() {
        Window::Main().Resize(720, 1280);
        Input::SetReceiver(&interface);
    }
    ~GestureTests() override {
        Input::SetReceiver(&EventSystem::Main());
        Scenes::UnloadAll();
    }

    std::string Play(std::string_view orders) {
        InputScript script(orders);
        while (!script.IsDone()) {
            script.Step(1 / 60.0f);
            RunFrame();
        }
        for (int i = 0; i < 60; ++i) RunFrame();  // the wheel runs out
        return script.Problem();
    }

    Interface interface;
    Recorder map{SceneObject::Create("Map"), Gesture::Surface::Map};
    Recorder panel{interface.panel, Gesture::Surface::Object};
};

TEST_F(GestureTests, AreToldOnTheMap) {
    const float centimetre = Window::Main().Dpi() / 2.54f;
    struct Row {
        const char* orders;
        std::vector<std::string> told;
        float right = 0;  // pixels
        float scaled = 1;
    };
    const Row rows[] = {
        {"tap 100 100", {"tap"}},
        {"click 100 100", {"tap"}},
        {"hold 100 100 0.8", {"press"}},
        {"drag 100 100 130 100 0.2", {}, 30},
        {"drag 100 100 111 100 0.2", {}, 11},
        {"drag 100 100 108 100 0.2", {"tap"}},
        {"drag 300 100 100 140 0.1", {"left"}, -200},
        {"drag 100 100 300 100 0.1", {"right"}, 200},
        {"drag 100 100 100 400 0.1", {}},
        {"drag 100 100 300 100 2", {}, 200},
        {"pinch 200 640 100 300 0.5", {}, 0, 3},
        {"point 100 100\nwheel 2", {}, 0, 1.35f},
        {"drag 600 100 100 100 0.2\nwheel 2\npoint 600 100\nwheel 1", {}, 0, 1.35f},
    };
    for (const Row& row : rows) {
        SCOPED_TRACE(row.orders);
        map.told.clear();
        map.dragged = {};
        map.scaled = 1;
        EXPECT_EQ(Play(row.orders), "");
        EXPECT_EQ(map.told, row.told);
        EXPECT_NEAR(map.dragged.x * centimetre, row.right, 0.1f);
        EXPECT_NEAR(map.scaled, row.scaled, 0.02f);
        EXPECT_TRUE(map.transform->IsResting());
    }
}

TEST_F(GestureTests, StayWithTheObjectThatTookThePointer) {
    EXPECT_EQ(Play("tap Panel/Button\ndrag 500 100 700 100 0.1\nclick 500 100"), "");
    EXPECT_THAT(panel.told, ElementsAre("tap", "right", "tap"));
    EXPECT_THAT(map.told, IsEmpty());
    EXPECT_THAT(interface.heard, ElementsAre("released", "released", "released"));
}

TEST_F(GestureTests, EndWhenTheirObjectGoes) {
    const auto down = Input::PointerDown().Subscribe([&](const Pointer&) { interface.button->Destroy(); });
    EXPECT_EQ(Play("hold 500 100 0.6"), "");
    EXPECT_THAT(map.told, IsEmpty()) << "a touch that began on the interface never becomes one on the map";
}

TEST_F(GestureTests, KeysAndTextReachTheInterface) {
    int frames = 0;
    InputScript script("key Back\ntype Grüße an alle, die hier spielen!");
    while (!script.IsDone()) {
        script.Step(1 / 60.0f);
        RunFrame();
        frames += Input::WasPressed(Key::Back);
    }
    EXPECT_EQ(frames, 1);
    EXPECT_THAT(interface.heard, ElementsAre("key 27", "Grüße an alle, die hier spiel", "en!"));

    SDL_Event controlV{.key = {.type = SDL_KEYDOWN, .keysym = {SDL_SCANCODE_V, 0x43c, KMOD_LCTRL}}};
    SDL_Event itsText{.text = {.type = SDL_TEXTINPUT, .text = "м"}};
    SDL_PushEvent(&controlV);
    SDL_PushEvent(&itsText);
    RunFrame();
    EXPECT_EQ(interface.heard.back(), "key " + std::to_string('v')) << "on a Russian keyboard";
}

TEST_F(GestureTests, AWindowWithoutFocusIsInUseForAMomentAfterEachEvent) {
    EXPECT_EQ(Play("point 100 100\nwheel 2"), "");
    EXPECT_TRUE(Input::IsInUse());
    for (int i = 0; i < 120; ++i) RunFrame();
    EXPECT_FALSE(Input::IsInUse());
}

TEST_F(GestureTests, AScriptSaysWhatIsWrongWithIt) {
    const auto problemOf = [](const char* text) -> std::string {
        try {
            InputScript script(text);
        } catch (const std::runtime_error& error) {
            return error.what();
        }
        return "";
    };
    EXPECT_EQ(problemOf("# a comment\ntap 1 2\nhop 3"), "line 3: there is no order 'hop'");
    EXPECT_EQ(problemOf("drag 1 2 3"), "line 1: 'drag' of what?");
    EXPECT_EQ(problemOf("pinch 1 2 x 3 1"), "line 1: 'pinch' needs more numbers");
    EXPECT_EQ(problemOf("key Hyper"), "line 1: there is no key 'Hyper'");
    EXPECT_EQ(Play("wait 0.1\ntap Nobody"), "line 2: there is no Nobody");
}

}  // namespace
}  // namespace engine
