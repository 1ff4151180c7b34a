#include <gmock/gmock.h>

#include "engine/tween/Tween.h"
#include "tests/Allocations.h"

namespace engine {
namespace {

using testing::ElementsAre;
using testing::FloatNear;

struct Thing : Tracked {
    float value = 0;
    Color color;
    float Value() const { return value; }
    void SetValue(float to) { value = to; }
};

Tween To(Thing& thing, float end, float duration) {
    return Tween::To(&thing, &Thing::Value, &Thing::SetValue, end, duration).Ease(Ease::Linear);
}

struct TweenTests : testing::Test {
    Thing thing, other;
    ~TweenTests() override { Tween::KillAll(); }

    /// The thing's value after each of the steps.
    std::vector<float> After(std::initializer_list<float> steps) {
        Tween::Step(0);  // ends the frame in which they were started
        std::vector<float> values;
        for (float seconds : steps) {
            Tween::Step(seconds);
            values.push_back(thing.value);
        }
        return values;
    }
};

TEST(EaseTests, PassesItsPoints) {
    struct Row {
        Ease ease;
        float atQuarter, atHalf;
    };
    const Row rows[] = {
        {Ease::Linear, 0.25f, 0.5f},          {Ease::Flash, 0.75f, 0.5f},
        {Ease::InQuad, 0.0625f, 0.25f},       {Ease::OutQuad, 0.4375f, 0.75f},
        {Ease::InOutQuad, 0.125f, 0.5f},      {Ease::InCubic, 0.0156f, 0.125f},
        {Ease::OutCubic, 0.5781f, 0.875f},    {Ease::InOutCubic, 0.0625f, 0.5f},
        {Ease::InQuint, 0.00098f, 0.0313f},   {Ease::OutQuint, 0.7627f, 0.9688f},
        {Ease::InOutQuint, 0.0156f, 0.5f},    {Ease::InCirc, 0.0318f, 0.1340f},
        {Ease::OutCirc, 0.6614f, 0.8660f},    {Ease::InOutCirc, 0.0670f, 0.5f},
        {Ease::InBack, -0.0641f, -0.0877f},   {Ease::OutBack, 0.8174f, 1.0877f},
        {Ease::InOutBack, -0.0438f, 0.5f},    {Ease::InElastic, -0.0055f, -0.0156f},
        {Ease::OutElastic, 0.9116f, 1.0156f}, {Ease::InOutElastic, -0.0078f, 0.5f},
        {Ease::InBounce, 0.0273f, 0.2344f},   {Ease::OutBounce, 0.4727f, 0.7656f},
        {Ease::InOutBounce, 0.1172f, 0.5f},
    };
    for (const auto [ease, atQuarter, atHalf] : rows) {
        SCOPED_TRACE(static_cast<int>(ease));
        EXPECT_EQ(Evaluate(ease, 0), 0);
        EXPECT_NEAR(Evaluate(ease, 0.25f), atQuarter, 0.0001f);
        EXPECT_NEAR(Evaluate(ease, 0.5f), atHalf, 0.0001f);
        EXPECT_EQ(Evaluate(ease, 1), 1);
        for (float t = 0; t < 1; t += 0.001f)
            EXPECT_LT(std::abs(Evaluate(ease, t + 0.001f) - Evaluate(ease, t)), 0.05f) << t;
    }
}

TEST_F(TweenTests, Loops) {
    To(thing, 4, 1).Loops(2);
    EXPECT_THAT(After({0.25f, 0.5f, 0.5f, 0.5f, 0.5f}), ElementsAre(1, 3, 1, 3, 4));
    thing.value = 0;
    To(thing, 4, 1).Loops(2, Loop::Yoyo);
    EXPECT_THAT(After({0.25f, 0.5f, 0.5f, 0.5f, 0.5f}), ElementsAre(1, 3, 3, 1, 0));
    To(thing, 4, 1).Loops(-1, Loop::Incremental);
    EXPECT_THAT(After({0.25f, 0.5f, 0.5f, 0.5f, 97.25f}), ElementsAre(1, 3, 5, 7, 396));
}

TEST_F(TweenTests, ReadsItsStartWhenItsDelayEnds) {
    To(thing, 10, 1).Delay(1);
    After({0.5f});
    thing.value = 8;
    EXPECT_THAT(After({0.25f, 0.75f, 0.5f}), ElementsAre(8, 9, 10));

    To(thing, 2, 1).Delay(1).Relative();
    thing.value = 20;
    EXPECT_THAT(After({1.5f, 0.5f}), ElementsAre(21, 22));
}

TEST_F(TweenTests, ComesFromAValue) {
    thing.value = 4;
    To(thing, 0, 1).From();
    EXPECT_EQ(thing.value, 0);
    EXPECT_THAT(After({0.25f, 1}), ElementsAre(1, 4));
}

TEST_F(TweenTests, ChangesStructsLaneByLane) {
    Tween::To(
        &thing, [](Thing& t) { return t.color; }, [](Thing& t, Color color) { t.color = color; }, {0, 0.5f, 1, 0}, 1)
        .Ease(Ease::Linear);
    After({0.5f});
    EXPECT_EQ(thing.color, (Color{0.5f, 0.75f, 1, 0.5f}));
}

TEST_F(TweenTests, IsFinishedInsideItsOwnCallback) {
    std::vector<std::string> told;
    Tween tween = To(thing, 1, 1);
    tween.OnComplete([&] {
        told.push_back(tween.IsPlaying() ? "playing" : "finished");
        EXPECT_EQ(Tween::Count(&thing), 0);
        To(thing, 5, 1);
    });
    EXPECT_TRUE(tween.IsPlaying());
    EXPECT_THAT(After({1, 0.5f, 0.5f}), ElementsAre(1, 3, 5));
    EXPECT_THAT(told, ElementsAre("finished"));
}

TEST_F(TweenTests, EndsByTargetOrId) {
    int completed = 0;
    const auto count = [&] { ++completed; };
    To(thing, 1, 1).OnComplete(count);
    To(other, 2, 1).Id(&thing).Delay(3).OnComplete(count);
    To(other, 3, 1).Loops(-1);
    EXPECT_EQ(Tween::Count(&thing), 2);
    EXPECT_EQ(Tween::Count(&other), 2);

    EXPECT_EQ(Tween::Kill(&thing, Tween::Leave::AtItsEnd), 2);
    EXPECT_EQ(thing.value, 1);
    EXPECT_EQ(other.value, 2);
    EXPECT_EQ(completed, 2);

    After({0.5f});
    EXPECT_EQ(Tween::Kill(&other, Tween::Leave::AtItsEnd), 1) << "it loops for ever, so it only stops";
    EXPECT_EQ(other.value, 2.5f);
    To(thing, 9, 1).OnComplete(count);
    EXPECT_EQ(Tween::Kill(&thing), 1);
    EXPECT_THAT(After({1}), ElementsAre(1));
    EXPECT_EQ(completed, 2);
}

TEST_F(TweenTests, TheLatestOfTwoOnOneValueWins) {
    To(thing, 10, 1);
    To(thing, -10, 0.5f);
    EXPECT_THAT(After({0.25f, 0.25f, 0.25f}), ElementsAre(-3.75f, -10, 7.5f));
}

TEST_F(TweenTests, EndsWithTheObjectsItNames) {
    int completed = 0;
    auto target = std::make_unique<Thing>();
    auto id = std::make_unique<Thing>();
    To(*target, 1, 1).OnComplete([&] { ++completed; });
    To(thing, 1, 1).Id(id.get()).OnComplete([&] { ++completed; });
    Sequence(&other).Append(To(*target, 1, 1)).Append(To(thing, 7, 1));
    After({0.5f});
    target.reset();
    id.reset();
    EXPECT_THAT(After({0.75f, 0.75f}), ElementsAre(FloatNear(0.5f + 0.25f * 6.5f, 1e-5f), 7));
    EXPECT_EQ(completed, 0);
    EXPECT_EQ(Tween::CountAll(), 0);
}

TEST_F(TweenTests, ACallbackMayEndAnything) {
    Tween endless = To(other, 1, 1).Loops(-1);
    Sequence sequence(&thing);
    sequence
        .Append(To(thing, 1, 1).OnComplete([&] {
            endless.Kill();
            sequence.Kill();
        }))
        .Append(To(thing, 9, 1));
    EXPECT_THAT(After({1.5f, 1}), ElementsAre(1, 1));
    EXPECT_EQ(Tween::CountAll(), 0);

    To(thing, 2, 1).OnComplete([] { throw std::runtime_error("lost"); });
    To(other, 2, 1);
    After({1});
    EXPECT_EQ(other.value, 2) << "the frame goes on after a callback that throws";
}

TEST_F(TweenTests, APunchAndAShakeComeToRestWhereTheyBegan) {
    thing.value = 5;
    Tween::To(&thing, &Thing::Value, &Thing::SetValue, 2, 0.4f).Punch(10, 0.5f);
    const std::vector<float> punch = After({0.05f, 0.05f, 0.05f, 0.05f, 0.05f, 0.1f, 0.1f});
    EXPECT_THAT(punch, ElementsAre(FloatNear(7, 1e-4f), FloatNear(5, 1e-4f), FloatNear(4.25f, 1e-4f),
                                   FloatNear(5, 1e-4f), FloatNear(6, 1e-4f), FloatNear(4.75f, 1e-4f), 5));

    Tween::To(&thing, &Thing::Value, &Thing::SetValue, 2, 1).Shake(20);
    float furthest = 0;
    for (int i = 0; i < 99; ++i) {
        const float before = thing.value;
        After({0.01f});
        furthest = std::max(furthest, std::abs(thing.value - 5));
        EXPECT_LT(std::abs(thing.value - before), 1.5f);
    }
    EXPECT_GT(furthest, 0.8f);
    EXPECT_LE(furthest, 2);
    EXPECT_THAT(After({0.02f}), ElementsAre(5));
}

TEST_F(TweenTests, RunWithoutAllocating) {
    for (int i = 0; i < 100; ++i) {
        To(thing, 1, 1).Loops(-1, Loop::Yoyo);
        Sequence(&other).Append(To(other, 1, 0.5f)).Append(To(other, 0, 0.5f)).Loops(-1);
    }
    After({0.1f, 0.1f});
    EXPECT_EQ(CountAllocations([] {
                  for (int i = 0; i < 100; ++i) Tween::Step(0.1f);
              }),
              0);
}

TEST_F(TweenTests, ASequencePlaysItsPartsInOrder) {
    std::vector<std::string> told;
    const auto tell = [&](std::string what) { return [&told, what] { told.push_back(what); }; };
    Sequence(&thing)
        .Append(To(thing, 4, 1).OnComplete(tell("up")))
        .Join(To(other, 1, 2))
        .Wait(1)
        .Call(tell("waited"))
        .Append(To(thing, 0, 1))
        .Delay(1)
        .OnComplete(tell("all"));
    EXPECT_THAT(After({1.5f, 1, 1.25f, 0.5f, 0.75f}), ElementsAre(2, 4, 4, 3, 0));
    EXPECT_EQ(other.value, 1);
    EXPECT_THAT(told, ElementsAre("up", "waited", "all"));
}

TEST_F(TweenTests, ASequenceReachesTheEndOfItsLastPart) {
    int completed = 0;
    thing.value = 1;
    Sequence(&thing)
        .Append(To(thing, 2, 0.15f))
        .Append(To(thing, 1, 0.15f))
        .Append(To(thing, 0.3f, 0.35f).Punch().OnComplete([&] { ++completed; }))
        .Delay(0.07f);
    for (int i = 0; i < 60; ++i) After({1 / 60.0f});
    EXPECT_EQ(thing.value, 1);
    EXPECT_EQ(completed, 1);
}

TEST_F(TweenTests, ASequenceRepeatsAndTurnsBack) {
    const auto upAndDown = [&] { return Sequence(&thing).Append(To(thing, 4, 1)).Append(To(thing, 2, 1)); };
    upAndDown().Loops(2);
    EXPECT_THAT(After({0.5f, 1, 1, 1, 0.5f}), ElementsAre(2, 3, 2, 3, 2));
    thing.value = 0;
    upAndDown().Loops(2, Loop::Yoyo);
    EXPECT_THAT(After({0.5f, 1, 1, 1, 0.5f}), ElementsAre(2, 3, 3, 2, 0));
    thing.value = 0;
    upAndDown();
    EXPECT_EQ(Tween::Kill(&thing, Tween::Leave::AtItsEnd), 1);
    EXPECT_EQ(thing.value, 2);
}

}  // namespace
}  // namespace engine
