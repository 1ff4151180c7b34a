#include <gmock/gmock.h>

#include "engine/Frame.h"
#include "engine/base/Log.h"
#include "engine/scene/Scenes.h"

namespace engine {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

std::vector<std::string> heard;
std::vector<std::string> Heard() { return std::exchange(heard, {}); }

/// Writes down what it hears, as "name.hook".
class Listener : public Component {
public:
    explicit Listener(std::string name) : name_(std::move(name)) {}

    void OnCreated() override { Hear("created"); }
    void OnEnabled() override { Hear("enabled"); }
    void OnStarted() override { Hear("started"); }
    void OnFrame() override { Hear("frame"); }
    void OnLateFrame() override { Hear("late"); }
    void OnDisabled() override { Hear("disabled"); }
    void OnDestroyed() override { Hear("destroyed"); }

private:
    void Hear(const char* hook) { heard.push_back(name_ + "." + hook); }
    std::string name_;
};

class SceneTests : public testing::Test {
protected:
    ~SceneTests() override {
        Scenes::UnloadAll();
        heard.clear();
    }
};

TEST_F(SceneTests, HooksComeInOrder) {
    SceneObject* object = SceneObject::Create("object");
    object->Add<Listener>("a");
    EXPECT_THAT(Heard(), ElementsAre("a.created", "a.enabled"));
    RunFrame();
    EXPECT_THAT(Heard(), ElementsAre("a.started", "a.frame", "a.late"));
    object->SetActive(false);
    object->SetActive(true);
    EXPECT_THAT(Heard(), ElementsAre("a.disabled", "a.enabled"));
    const Handle<SceneObject> handle = object;
    object->Destroy();
    EXPECT_FALSE(handle);
    EXPECT_THAT(Heard(), ElementsAre("a.disabled"));
    RunFrame();
    EXPECT_THAT(Heard(), ElementsAre("a.destroyed"));
}

TEST_F(SceneTests, WhatIsInactiveIsCreatedAtItsFirstActivation) {
    SceneObject* parent = SceneObject::Create("parent");
    parent->SetActive(false);
    SceneObject* child = SceneObject::Create("child", parent);
    child->Add<Listener>("child");
    parent->Add<Listener>("parent");
    SceneObject* never = SceneObject::Create("never", parent);
    never->SetActive(false);
    never->Add<Listener>("never");
    RunFrame();
    EXPECT_THAT(Heard(), IsEmpty());

    parent->SetActive(true);
    EXPECT_THAT(Heard(), ElementsAre("parent.created", "child.created", "parent.enabled", "child.enabled"));
    parent->DestroyNow();
    EXPECT_THAT(Heard(), ElementsAre("parent.disabled", "child.disabled", "parent.destroyed", "child.destroyed"));
}

}  // namespace
}  // namespace engine
