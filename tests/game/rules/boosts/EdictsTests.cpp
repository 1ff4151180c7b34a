#include "game/content/TimedBoosts.h"
#include "game/rules/boosts/BoostActivation.h"
#include "game/rules/boosts/BoostIds.h"
#include "game/rules/frame/GameClock.h"
#include "tests/game/Realm.h"

namespace game {
namespace {

using State = FsmData_FsmState;
using testing::ElementsAre;
using testing::IsEmpty;

constexpr const char* kLong = "ProductionBoostLong1";    // from castle level 5 on: 6 hours
constexpr const char* kShort = "ProductionBoostShort1";  // from 16 on

class Edicts : public testing::Test {
protected:
    static constexpr HexCoord kFarm{1, 0}, kOther{3, 0};

    /// Waits end to the frame.
    Edicts() { realm.contexts.appState->isForceImmediateSystemExecution(true); }

    void Build(HexCoord place, BuildingType type, int level) {
        realm.Shape(place, TerrainType::Grassland);
        realm.contexts.gameEvents->CreateEntity()->AddBuildEvent(type, place, level, true);
        realm.PlayFrames(2);
    }
    void RaiseCastle(int level) {
        realm.Castle().ReplaceLevel(level);
        realm.PlayFrames(2);
    }
    std::vector<GameEntity*> At(HexCoord place) {
        std::vector<GameEntity*> edicts;
        for (GameEntity* boost : realm.contexts.game->GetEntitiesWithGridPosition(place))
            if (boost->hasBoostId() && BoostIds::IsRoyalEdict(boost->boostId().Data)) edicts.push_back(boost);
        return edicts;
    }
    std::vector<std::string> Ids(HexCoord place) {
        std::vector<std::string> ids;
        for (const GameEntity* edict : At(place)) ids.push_back(edict->boostId().Data);
        return ids;
    }
    GameEntity& Find(const std::string& id, HexCoord place = HexCoord::Invalid) {
        for (GameEntity* boost : realm.contexts.game->GetGroup(GameMatcher::BoostId)->GetEntities()) {
            const bool isThere =
                place == HexCoord::Invalid || (boost->hasGridPosition() && boost->gridPosition().Data == place);
            if (boost->boostId().Data == id && isThere) return *boost;
        }
        throw std::runtime_error("no " + id);
    }
    void Start(GameEntity& boost) {
        BoostActivation::Request(realm.contexts, boost);
        realm.PlayFrames(1);
    }
    static State StateOf(const GameEntity& boost) { return boost.fsmData().State; }

    Realm realm;
};

TEST_F(Edicts, AreOfferedByWhatABuildingIs) {
    RaiseCastle(8);
    Build(kFarm, BuildingType::Farm, 4);
    EXPECT_THAT(Ids(kFarm), IsEmpty());
    GameEntity& farm = realm.Cell(kFarm);
    farm.isResourceProducerAutoStart(false);
    farm.ReplaceLevel(5);
    realm.PlayFrames(2);
    EXPECT_THAT(Ids(kFarm), IsEmpty());
    farm.isResourceProducerAutoStart(true);
    realm.PlayFrames(2);
    EXPECT_THAT(Ids(kFarm), ElementsAre("ProductionBoostMid1", kLong));
    RaiseCastle(16);
    EXPECT_EQ(At(kFarm).size(), 3u);

    // What goes in the frame in which the castle rises is seen too, and lets its place go.
    Start(Find(kShort, kFarm));
    farm.isPlayerOwned(false);
    RaiseCastle(17);
    realm.Play(1);
    EXPECT_THAT(Ids(kFarm), IsEmpty());
    Build(kOther, BuildingType::Settlement, 9);
    EXPECT_THAT(Ids(kOther), IsEmpty());
}

TEST_F(Edicts, RunAndRestAndComeBack) {
    RaiseCastle(5);
    Build(kFarm, BuildingType::Farm, 5);
    Build(kOther, BuildingType::Farm, 5);
    GameEntity &first = Find(kLong, kFarm), &second = Find(kLong, kOther);
    const double before = realm.Cell(kFarm).resourceProducer().AmountPerSecond.Sum();
    Start(first);
    realm.PlayFrames(1);
    EXPECT_EQ(StateOf(first), State::Active);
    EXPECT_EQ(StateOf(second), State::AtLimit) << "one at a time";
    EXPECT_DOUBLE_EQ(realm.Cell(kFarm).resourceProducer().AmountPerSecond.Sum(), before * 1.5);
    Start(second);
    EXPECT_EQ(StateOf(second), State::AtLimit);

    RaiseCastle(6);
    EXPECT_EQ(StateOf(second), State::Ready) << "now two";
    realm.Play(21500, 100);
    EXPECT_TRUE(first.isBoostActive());
    realm.Play(200, 100);
    realm.PlayFrames(2);
    EXPECT_EQ(StateOf(first), State::Ready);
    EXPECT_FALSE(first.isBoostActive());
    EXPECT_DOUBLE_EQ(realm.Cell(kFarm).resourceProducer().AmountPerSecond.Sum(), before);
}

TEST_F(Edicts, OneOfAKindRunsOnACell) {
    RaiseCastle(20);
    Build(kFarm, BuildingType::Farm, 5);
    Build(kOther, BuildingType::Stockpile, 5);
    Start(Find(kShort, kFarm));
    EXPECT_EQ(StateOf(Find(kLong, kFarm)), State::Blocked);
    EXPECT_EQ(StateOf(Find("TransportBoostAuto1", kOther)), State::Ready);
    Find(kShort, kFarm).isDestroy(true);
    EXPECT_EQ(StateOf(Find(kLong, kFarm)), State::Ready) << "on its way out it blocks nobody";
}

TEST_F(Edicts, AnActivationMeansTheBoostThatItSaw) {
    RaiseCastle(20);
    Build(kFarm, BuildingType::Farm, 5);
    GameEntity& old = Find(kShort, kFarm);
    BoostActivation::Request(realm.contexts, old);
    realm.contexts.game->DestroyEntity(&old);
    GameEntity& taken = *realm.contexts.game->CreateEntity();
    taken.AddBoostId("AdCartSpeedBoost1");
    taken.AddFsmData(State::Ready, FsmData_FsmType::Boost);
    realm.PlayFrames(1);
    EXPECT_EQ(StateOf(taken), State::Ready);
}

TEST_F(Edicts, ItemsStartWithTheirBoost) {
    GameContext& game = *realm.contexts.game;
    for (const State created : {State::Init, State::Ready}) {
        GameEntity& boost = *game.CreateEntity();
        boost.AddFsmTransition(State::Active);
        boost.AddFsmData(created, FsmData_FsmType::Boost);
        boost.isGlobalBoost(true);
        boost.AddBoostId("AdProductionBoost1");  // any that runs for a while
        realm.PlayFrames(1);
        EXPECT_EQ(StateOf(boost), State::Active) << NameOf(created);
        game.DestroyEntity(&boost);
    }
}

TEST_F(Edicts, FilmsAddUpToTwelveHours) {
    GameEntity& boost = Find("AdCartSpeedBoost1");
    const auto left = [&] { return GameClock::TimeLeft(boost.timestamp(), realm.contexts.game->currentTime()); };
    Start(boost);
    EXPECT_NEAR(left(), 4 * 3600, 1);
    EXPECT_NEAR(GameClock::Progress(boost.timestamp(), realm.contexts.game->currentTime()), 2.0 / 3, 1e-3);
    const struct {
        float before, after;
        bool isOffered;
    } cases[] = {{14400, 28800, true}, {40000, 43200, true}, {43100, 43200, true}, {43150, 43200, false}};
    for (const auto& [before, after, isOffered] : cases) {
        const float now = realm.contexts.game->currentTime().Time;
        boost.ReplaceTimestamp(now, 0, now + before);
        EXPECT_EQ(BoostActivation::IsPossible(realm.contexts, boost), isOffered) << before;
        Start(boost);
        EXPECT_NEAR(left(), after, 1) << before;
    }
    EXPECT_NEAR(AdBoostHelper::GetNextAdBoostFinishedTimeSeconds(realm.contexts), 43200, 1);

    // One that rests is not started, and its rest does not change.
    boost.ReplaceFsmData(State::Cooldown, FsmData_FsmType::Boost);
    const float now = realm.contexts.game->currentTime().Time;
    boost.ReplaceTimestamp(now, 0, now + 100);
    Start(boost);
    EXPECT_NEAR(left(), 100, 1);
}

}  // namespace
}  // namespace game
