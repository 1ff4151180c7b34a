#pragma once
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <string>
#include <vector>

#include "engine/Frame.h"
#include "engine/base/Log.h"
#include "engine/device/Window.h"
#include "engine/input/Input.h"
#include "engine/input/InputScript.h"
#include "engine/scene/Scenes.h"
#include "engine/ui/EventSystem.h"
#include "engine/ui/Interface.h"
#include "engine/ui/Template.h"

namespace engine {

/// A canvas of one unit a pixel, 720 x 1280, on which templates are tried out.
class InterfaceFixture : public testing::Test {
protected:
    void SetUp() override {
        Window::Main().Open({.title = "Test", .width = 720, .height = 1280, .headless = true});
        hook_ = Log::Hook([this](const Log::Entry& entry) {
            if (entry.level >= LogLevel::Error) errors.push_back(entry.text);
        });
        EventSystem::Main() = {};  // nobody has tapped yet
        canvas = SceneObject::Create("Canvas");
        canvas->Add<RectTransform>();
        canvas->Add<Canvas>();
        RunFrame();
    }
    void TearDown() override { Scenes::UnloadAll(); }

    /// Reads templates from a text and builds the one called "Test" on the canvas.
    SceneObject* Build(std::string_view text) {
        Template::Read("test.ui", text);
        SceneObject* built = Template::Instantiate("Test", canvas);
        RunFrame();
        return built;
    }
    template <class T>
    static T* Find(SceneObject* object, std::string_view path) {
        SceneObject* found = object->Find(path);
        return found ? found->Get<T>() : nullptr;
    }

    /// Plays an input script to its end, and a moment longer.
    static void Play(std::string_view text) {
        InputScript script(text);
        for (int after = 0; after < 12; after += script.IsDone()) {
            script.Step(1.0f / 60);
            RunFrame();
        }
        EXPECT_EQ(script.Problem(), "");
    }

    SceneObject* canvas = nullptr;
    std::vector<std::string> errors;

private:
    Subscription hook_;
};

}  // namespace engine
