#include <chrono>
#include <gmock/gmock.h>
#include <thread>

#include "engine/Frame.h"
#include "engine/base/Log.h"
#include "engine/scene/Scenes.h"
#include "engine/time/Clock.h"
#include "engine/time/Routines.h"
#include "tests/Allocations.h"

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

/// Does something in a hook.
class Doer : public Component {
public:
    explicit Doer(std::function<void()> act) : act_(std::move(act)) {}
    void OnFrame() override { act_(); }

private:
    std::function<void()> act_;
};
class EarlyDoer : public Doer {
    using Doer::Doer;
};

TEST_F(SceneTests, AFrameGoesOnWhateverAHookDoes) {
    SceneObject* parent = SceneObject::Create("parent");
    const int exceptions = Log::ExceptionCount();
    std::vector<std::string> done;
    Scenes::SetFrameOrder<EarlyDoer>(-10);
    for (const char* name : {"first", "second"}) {
        SceneObject* object = SceneObject::Create(name, parent);
        object->Add<Doer>([=, &done] {
            done.push_back(name);
            SceneObject::Create("new", parent)->Add<Doer>([&] { done.push_back("new"); });
            object->DestroyNow();
            throw std::runtime_error("after the end of its object");
        });
    }
    parent->Add<EarlyDoer>([&] { done.push_back("early"); });
    RunFrame();
    EXPECT_THAT(std::exchange(done, {}), ElementsAre("early", "first", "second"));
    EXPECT_EQ(Log::ExceptionCount(), exceptions + 2);
    RunFrame();
    EXPECT_THAT(done, ElementsAre("early", "new", "new"));
}

/// Remembers when it heard of the return from the background.
class Returner : public Component {
public:
    double returned = 0;
    void OnPaused(bool paused) override {
        if (!paused) returned = Clock::Main().RealTimeSinceStart();
    }
};

TEST_F(SceneTests, WhoHearsOfTheReturnKnowsHowLongItTook) {
    const auto* returner = SceneObject::Create("returner")->Add<Returner>();
    RunFrame();
    Scenes::TellPaused(true);
    const double left = Clock::Main().RealTimeSinceStart();
    std::this_thread::sleep_for(std::chrono::milliseconds(20));
    Scenes::TellPaused(false);
    EXPECT_GE(returner->returned - left, 0.019);
    EXPECT_LT(Clock::Main().SecondsSinceFrameBegan(), 0.019) << "it does not count twice";
}

TEST_F(SceneTests, AnotherParentKeepsEitherPlacement) {
    SceneObject* turned = SceneObject::Create("turned");
    turned->SetLocalPosition({10, 0, 0});
    turned->SetLocalRotation(Quaternion::AroundAxis({0, 1, 0}, 90));
    turned->SetLocalScale({2, 2, 2});
    SceneObject* object = SceneObject::Create("object");
    object->SetLocalPosition({1, 2, 3});
    const uint32_t version = object->PlacementVersion();

    object->SetParent(turned);
    EXPECT_NE(object->PlacementVersion(), version);
    EXPECT_NEAR((object->Position() - Vector3{1, 2, 3}).Length(), 0, 1e-5);
    EXPECT_NEAR((object->LocalToWorld().TransformDirection({1, 0, 0}) - Vector3{1, 0, 0}).Length(), 0, 1e-5);

    object->SetParent(nullptr);
    object->SetLocalPosition({1, 2, 3});
    object->SetParent(turned, SceneObject::Keep::LocalPlacement);
    EXPECT_EQ(object->LocalPosition(), (Vector3{1, 2, 3}));
    EXPECT_NEAR((object->Position() - Vector3{16, 4, -2}).Length(), 0, 1e-5);
    turned->SetLocalPosition({});
    EXPECT_NEAR((object->Position() - Vector3{6, 4, -2}).Length(), 0, 1e-5);

    turned->SetParent(object);  // refused
    EXPECT_EQ(object->Parent(), turned);
}

TEST_F(SceneTests, ChildrenAreOrderedAndFound) {
    SceneObject* row = SceneObject::Create("row");
    for (const char* name : {"a", "b", "c", "d"}) SceneObject::Create(name, row);
    const auto order = [row] {
        std::string names;
        for (int i = 0; i < row->ChildCount(); ++i) names += row->Child(i)->Name();
        return names;
    };
    row->Find("d")->SetAsFirstSibling();
    EXPECT_EQ(order(), "dabc");
    row->Find("a")->SetSiblingIndex(2);
    EXPECT_EQ(order(), "dbac");
    row->Find("d")->SetAsLastSibling();
    EXPECT_EQ(order(), "bacd");
    row->Find("a")->Destroy();
    EXPECT_EQ(order(), "bcd");

    SceneObject* deep = SceneObject::Create("deep", row->Find("c"));
    EXPECT_EQ(Scenes::Find("deep"), deep);
    EXPECT_EQ(Scenes::Find("row/c/deep"), deep);
    EXPECT_EQ(Scenes::Find("c/deep"), deep);
    deep->Add<Listener>("deep");
    EXPECT_EQ(Scenes::FindFirst<Listener>(), deep->Get<Component>());
    EXPECT_EQ(deep->GetInParents<Listener>(), row->GetInChildren<Listener>());
    row->SetActive(false);
    EXPECT_EQ(Scenes::Find("deep"), nullptr);
    EXPECT_EQ(Scenes::FindFirst<Listener>(), nullptr);
    EXPECT_EQ(row->Find("c/deep"), deep);
}

TEST_F(SceneTests, ScenesReplaceOneAnother) {
    Scenes::Register("menu", [](SceneObject& root) {
        SceneObject::Create("menu button", &root)->Add<Listener>("menu");
        SceneObject::Create("music", &root);
    });
    Scenes::Register("map", [](SceneObject& root) { SceneObject::Create("cell", &root)->Add<Listener>("map"); });

    Scenes::Load("menu");
    EXPECT_THAT(Heard(), ElementsAre("menu.created", "menu.enabled"));
    Scenes::Keep(*Scenes::Find("music"));
    RunFrame();
    heard.clear();

    const Handle<SceneObject> button = Scenes::Find("menu button");
    button->Add<Doer>([] { Scenes::Load("map"); });
    RunFrame();
    EXPECT_THAT(Heard(), ElementsAre("menu.frame", "menu.late", "menu.disabled", "menu.destroyed", "map.created",
                                     "map.enabled"));
    EXPECT_FALSE(button);
    EXPECT_TRUE(Scenes::Find("music"));

    const RoutineId load = Scenes::LoadOverFrames("menu", Scenes::Mode::OnTop);
    for (int frame = 0; frame < 5 && Routines::IsRunning(load); ++frame) RunFrame();
    EXPECT_TRUE(Scenes::Find("menu button"));
    EXPECT_TRUE(Scenes::Find("cell"));
    EXPECT_EQ(SceneObject::Create("new")->Path(), "map/new");
}

TEST_F(SceneTests, ASteadyFrameAllocatesNothing) {
    const auto blink = [](SceneObject* object) -> Routine {
        for (;;) {
            co_await Seconds(0.01f);
            object->SetActive(!object->IsActiveSelf());
        }
    };
    for (int i = 0; i < 100; ++i) {
        SceneObject* object = SceneObject::Create("object");
        object->Add<Doer>([object] { object->SetLocalPosition(object->Position()); });
        SceneObject* child = SceneObject::Create("child", object);
        child->Add<Doer>([] {});
        Component* caller = object->Add<Component>();
        caller->StartRoutine(blink(child));
        caller->CallRepeatedly(0, 0, [] {});
    }
    for (int i = 0; i < 10; ++i) RunFrame();
    EXPECT_EQ(CountAllocations([] {
                  for (int i = 0; i < 10; ++i) RunFrame();
              }),
              0);
}

}  // namespace
}  // namespace engine
