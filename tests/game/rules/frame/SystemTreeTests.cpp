/*
 * Covers the machinery that runs the game's systems: freezing, pausing, measuring and naming
 * groups, the table of systems, the cleanup of events and the ending of waits. Most tests put tiny
 * systems into a group and read what these leave behind. The table is checked differently, by
 * searching the source files for its rows and for the systems. The Waits tests run
 * ProcessWaitingSystem against a clock set by hand.
 */
#include <chrono>
#include <filesystem>
#include <fstream>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <regex>
#include <set>
#include <thread>

#include "game/content/BalanceTools.h"
#include "game/entities/AppStateContext.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameEventsContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/rules/frame/FreezableFeature.h"
#include "game/rules/frame/GameClock.h"
#include "game/rules/frame/ProcessWaitingSystem.h"
#include "game/rules/frame/SystemTree.h"

namespace game {
namespace {

// Appends one letter for each phase to a string shared with the test, so that the string shows
// both which phases ran and in what order.
struct Counter : IExecuteSystem, ICleanupSystem, ITearDownSystem {
    explicit Counter(std::string& calls) : calls_(calls) {}
    void Execute() override { calls_ += 'e'; }
    void Cleanup() override { calls_ += 'c'; }
    void TearDown() override { calls_ += 't'; }
    std::string& calls_;
};

TEST(FreezableFeature, StandsStillWhileASaveIsWritten) {
    Contexts contexts;
    std::string calls;
    FreezableFeature group("Simulation", contexts);
    group.Add(std::make_unique<Counter>(calls));
    contexts.appState->ReplaceFreezeSimForSaving(1);
    group.Initialize();
    // Clearing first also drops the letter that a TearDown before the frame has left.
    const auto frame = [&] {
        calls.clear();
        group.Execute();
        group.Cleanup();
        return calls;
    };
    EXPECT_EQ(frame(), "ec") << "the freeze is learned from a change only";
    contexts.appState->ReplaceFreezeSimForSaving(2);
    // A frozen group skips the cleanup as well as the execution, unlike a paused system.
    EXPECT_EQ(frame(), "");
    contexts.appState->ReplaceFreezeSimForSaving(0);
    EXPECT_EQ(frame(), "ec");
    // Removing the component must thaw the group just as the value 0 does.
    contexts.appState->ReplaceFreezeSimForSaving(1);
    contexts.appState->RemoveFreezeSimForSaving();
    EXPECT_EQ(frame(), "ec");

    // The group is frozen when it is torn down. The tear-down has to reset that, as the component
    // stays and a new Initialize does not look at it.
    contexts.appState->ReplaceFreezeSimForSaving(1);
    group.TearDown();
    group.Initialize();
    EXPECT_EQ(frame(), "ec") << "a save of the game before";
    group.TearDown();
    contexts.appState->ReplaceFreezeSimForSaving(0);
    contexts.appState->ReplaceFreezeSimForSaving(1);
    EXPECT_EQ(frame(), "ec") << "nothing is heard after the tear-down";
}

TEST(Systems, PausedOnesSkipOnlyTheirExecution) {
    std::string calls;
    Systems inner, outer;
    inner.Add(std::make_unique<Counter>(calls)).Add(std::make_unique<Counter>(calls));
    inner.SystemsPaused()[1] = true;
    inner.Execute();
    inner.Cleanup();
    inner.TearDown();
    // One e from the first system, then two c and two t, because the paused second one still
    // cleans up and tears down.
    EXPECT_EQ(calls, "ecctt");
}

/// All names that a pattern finds in a file.
std::set<std::string> Names(const std::filesystem::path& file, const std::regex& pattern) {
    // A file that cannot be opened yields an empty set rather than an error. The paths are
    // relative, so the tests must run in the directory that holds game.
    std::ifstream source(file);
    const std::string text{std::istreambuf_iterator<char>(source), {}};
    std::set<std::string> names;
    for (std::sregex_iterator found(text.begin(), text.end(), pattern), end; found != end; ++found) {
        // Takes the first capture group, so a pattern must have one around the name.
        names.insert((*found)[1]);
    }
    return names;
}

TEST(SystemTree, HasAPlaceForEverySystem) {
    // The two sets are compared in both directions: a system without a row and a row without a
    // system each fail. A new system therefore needs both its SYSTEM line and its ROW.
    std::set<std::string> rows = Names("game/rules/frame/SystemTree.cpp", std::regex(R"(\bROW\((\w+))"));
    rows.erase("Name");  // of the macro itself
    std::set<std::string> systems;
    for (const auto& file : std::filesystem::recursive_directory_iterator("game")) {
        if (file.path().extension() != ".cpp") continue;
        // The pattern wants a line break before the macro, so a SYSTEM that is indented or on the
        // very first line of a file is not found.
        for (const std::string& name : Names(file, std::regex(R"(\nSYSTEM\((\w+)\))"))) {
            EXPECT_TRUE(rows.contains(name)) << name << " in " << file.path() << " has no row";
            systems.insert(name);
        }
    }
    for (const std::string& name : rows) EXPECT_TRUE(systems.contains(name)) << "Nothing stands behind the row of " << name;
    // Keeps the test from passing when the search finds next to nothing.
    EXPECT_GT(systems.size(), 20);
}

struct Idle : IExecuteSystem {
    void Execute() override {}
};
struct Slow : IExecuteSystem {
    // The sleep makes this system, and with it the group around it, reliably slower than the idle
    // ones, so the order of the report is known.
    void Execute() override { std::this_thread::sleep_for(std::chrono::milliseconds(2)); }
};

TEST(Systems, TellHowLongTheyTakeWhenAsked) {
    for (const bool measures : {false, true}) {
        Feature outer("Outer", measures);
        auto inner = std::make_unique<Feature>("Inner", measures);
        inner->Add(std::make_unique<Idle>()).Add(std::make_unique<Slow>());
        // Seven idle systems and the inner group make eight entries, two more than the report
        // shows for one group.
        for (int i = 0; i < 7; ++i) outer.Add(std::make_unique<Idle>());
        outer.Add(std::move(inner));
        for (int i = 0; i < 3; ++i) outer.Execute();
        const std::string text = outer.GetTimingData();
        if (!measures) {
            EXPECT_EQ(text, "");
            continue;
        }
        // The slowest come first, the systems of a group are indented below it, and #3 is the
        // number of runs.
        EXPECT_THAT(text, testing::MatchesRegex("Inner: [^\n]+ / #3\n\tSlow: [^\n]+ / #3\n\tIdle: [^\n]+ / #3\n"
                                                "(Idle: [^\n]+ / #3\n)+"));
        // Inner and five of the idle systems make six lines for the outer group, and the inner one
        // adds its two.
        EXPECT_EQ(std::ranges::count(text, '\n'), 8) << "six of each group";
        outer.ResetTimingData();
        EXPECT_THAT(outer.GetTimingData(), testing::Not(testing::HasSubstr("#3")));
    }
}

TEST(Systems, HaveNames) {
    EXPECT_EQ(Feature("Simulation").Name(), "Simulation");
    Contexts contexts;
    EXPECT_EQ(FreezableFeature("", contexts).Name(), "");
    EXPECT_EQ(FreezableFeature("", contexts, true).Name(), "Freezable Feature");
    // The call goes through the interface, so this also checks that the plain group overrides the
    // name there.
    EXPECT_EQ(static_cast<const ISystem&>(Systems()).Name(), "Systems");
}

TEST(GameEventsCleanup, EndsEventsAtTheSecondTick) {
    // The tree is created from the active content, so an empty set of it must be in place first.
    const BalanceTools::Using empty(std::make_shared<const BalanceData>());
    Contexts contexts;
    const auto tree = SystemTree::Create(contexts, {.simulationOnly = true, .loadSaveEnabled = false});
    GameEventsContext& events = *contexts.gameEvents;
    const auto tick = [&] {
        events.CreateEntity()->AddTickEvent(1);
        tree->Execute();
    };
    const EntityRef<GameEventsEntity> stored = events.CreateEntity(), result = events.CreateEntity();
    result->AddFastforwardResultEvent({}, {}, 10, false, false);
    // Of the three runs that follow, the middle one has no tick event and must not age the stored
    // event. It survives the first tick and goes with the second.
    tick();
    tree->Execute();
    EXPECT_TRUE(stored) << "only ticks count";
    tick();
    EXPECT_FALSE(stored);
    EXPECT_TRUE(result) << "the player ends it";
}

class Waits : public testing::Test {
protected:
    // The time must be set before the first wait, which takes its start from it.
    Waits() { game.SetCurrentTime(0); }
    GameEntity* Wait(float seconds) {
        GameEntity* entity = game.CreateEntity();
        GridEntityExt::AddWaitWithTimestampHandleOvershoot(*entity, game, seconds);
        return entity;
    }
    int Waiting() { return game.GetGroup(GameMatcher::Waiting)->count(); }

    Contexts contexts;
    GameContext& game = *contexts.game;
    ProcessWaitingSystem system{contexts};
};

TEST_F(Waits, AFifthOfThemIsLookedAtInEachFrame) {
    for (int i = 0; i < 20; ++i) Wait(1);
    game.ReplaceCurrentTime(1.5f);
    // All 20 waits are over at 1.5, but a frame handles a fifth of them, that is 4, so the last
    // ones end in the fifth frame.
    for (int left : {16, 12, 8, 4, 0}) {
        system.Execute();
        EXPECT_EQ(Waiting(), left);
    }
    Wait(0);
    system.Execute();
    EXPECT_EQ(Waiting(), 1) << "the walk ends here; the next one begins after 0.2 seconds";
    // A quarter of a second has passed since the walk at 1.5, more than the pause of 0.2, so a new
    // walk finds the entity.
    game.ReplaceCurrentTime(1.75f);
    system.Execute();
    EXPECT_EQ(Waiting(), 0);
}

TEST_F(Waits, WhatTookTooLongShortensTheNextWait) {
    GameEntity* entity = Wait(10);
    ProcessWaitingSystem::ProcessEntity(*entity, 9.9f);
    EXPECT_TRUE(entity->isWaiting());
    ProcessWaitingSystem::ProcessEntity(*entity, 10.5f);
    EXPECT_FALSE(entity->isWaiting());
    EXPECT_EQ(entity->waitTimeOvershoot().Amount, 0.5f);

    game.ReplaceCurrentTime(10.5f);
    // The overshoot of 0.5 is taken off the 3 seconds, so the wait that starts at 10.5 ends at 13
    // and not at 13.5. Ending exactly on time leaves no new overshoot.
    GridEntityExt::AddWaitWithTimestampHandleOvershoot(*entity, game, 3);
    ProcessWaitingSystem::ProcessEntity(*entity, 12.9f);
    EXPECT_TRUE(entity->isWaiting());
    ProcessWaitingSystem::ProcessEntity(*entity, 13);
    EXPECT_FALSE(entity->isWaiting());
    EXPECT_FALSE(entity->hasWaitTimeOvershoot());
}

TEST_F(Waits, KeepTheirRemainingTimeWhenTheClockIsRewound) {
    game.ReplaceCurrentTime(500);
    GameEntity* entity = Wait(40);
    game.ReplaceCurrentTime(510);
    // The timestamps have to move back along with the clock. 10 of 40 seconds had passed before,
    // so 30 are left and the progress stays at a quarter.
    GameClock::RewindTo0(contexts);
    EXPECT_EQ(game.currentTime().Time, 0);
    EXPECT_EQ(GameClock::TimeLeft(entity->timestamp(), game.currentTime()), 30);
    EXPECT_EQ(GameClock::Progress(entity->timestamp(), game.currentTime()), 0.25f);
    system.Execute();
    EXPECT_TRUE(entity->isWaiting());
}

}  // namespace
}  // namespace game
