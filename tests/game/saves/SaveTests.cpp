#include <chrono>
#include <fstream>
#include <ranges>

#include "engine/base/Random.h"
#include "engine/device/DeviceModel.h"
#include "engine/scene/Scenes.h"
#include "engine/storage/Encoding.h"
#include "game/entities/ResourceCollectorsContext.h"
#include "game/lib/CompressionUtil.h"
#include "game/rules/building/BuildingPrices.h"
#include "game/rules/devtools/Kingdom.h"
#include "game/rules/governors/GovernorTime.h"
#include "game/rules/governors/GovernorTools.h"
#include "game/rules/prestige/ResetRecords.h"
#include "game/rules/stash/Chests.h"
#include "game/rules/stash/DailyReward.h"
#include "game/rules/stash/Purchases.h"
#include "game/rules/stash/TransactionTools.h"
#include "game/rules/villages/NeutralVillageQuestTools.h"
#include "game/rules/villages/VillageDeliveries.h"
#include "game/rules/villages/VillageOffers.h"
#include "game/rules/villages/VillageTools.h"
#include "game/saves/BootFlags.h"
#include "tests/game/rules/governors/Governors.h"
#include "tests/game/saves/StoredGame.h"

namespace game {
namespace {

using testing::HasSubstr;

/// Without the three clocks, which go on between two saves.
std::string TextWithoutClocks(Contexts& contexts) {
    const auto save = GameSaveSystem::TakeSnapshot(contexts);
    save->WallTime = save->NetTime = {};
    return SaveText::ToJson(*save);
}

/// A log with entries of each kind, and a checkpoint that names everything.
void FillTheLog(GameMetaStateContext& meta) {
    using namespace TransactionTools;
    EnsureInitialCheckpoint(meta);
    TxCp& checkpoint = GetLatestCheckpoint(meta)->txCp();
    checkpoint.PuL = {1, 2, 3, 4, 5, 6};
    checkpoint.Collectibles = {{0, 1}, {2, 3}};
    checkpoint.GovernorSlotOffset = {{1, 2, 3}};
    checkpoint.NextProductSeed["Lc.Green.1"] = -5;
    checkpoint.RollsSinceLastTraitMaxRoll = 7;
    checkpoint.DropRollHistories["Lc.Blue.2"].RollsSinceDrop["Pu.Prd.Mat.2"] = 8;
    BuyItemWithGems(meta, "Misc.2ndGovToolDrop", 0);
    BuyItemWithGems(meta, "Lc.Govtools.Free.1", 1'700'000'000);
    OpenChest(meta, BuyItemWithGems(meta, "Lc.Green.1", 0));
    CreateDailyRewardTxAndItems(meta, {638'000'000'000'000'000, -90});
    CreateCollectibleChest(meta, 4, 5);
    RecordReset(meta, 1'700'000'000, 2);
}

/// One of everything that a running game can hold besides its land.
void AddAllSorts(Contexts& contexts) {
    Kingdom::GiveBelongings(contexts);
    FillTheLog(*contexts.gameMetaState);
    GameContext& game = *contexts.game;
    GameEntity& castle = *GridEntityExt::GetCastleCell(game);
    castle.AddConstruction(BuildingType::Castle, 2, {{ResourceType::Wood, 50}}, {{ResourceType::Wood, 12.25}}, {},
                           ResourceType::Wood, true, false);
    castle.AddTimestamp(1.5f, 0.25f, 77.125f);
    castle.isWaiting(true);
    for (int i = 0; i < 3; ++i) {
        GameEntity* cart = game.CreateEntity();
        cart->AddResourceCollector({0, 0}, i, {{{0, 0}, {1, 0}}, {ResourceType::Wood, ResourceType::Count}, {5, 0}, 3},
                                   {}, 1);
        cart->AddPosition({0.5f, 0.25f, 0});
        cart->AddPath({{0, 0}, {1, 0}}, 1);
        cart->AddResourceTable({{ResourceType::Planks, 1.0 / 3}});
        cart->AddFsmData(FsmData_FsmState::GotoTarget, FsmData_FsmType::ResourceCollector);
    }
    GameEntity& bakery = *GridEntityExt::GetGridEntity(game, {1, 0});
    bakery.ReplaceBuilding(BuildingType::Bakery);
    bakery.ReplaceResourceProducer({{ResourceType::Bread, 2}}, 15);
    bakery.ReplaceResourceConverter({{ResourceType::Grains, 6}}, {});
    bakery.ReplaceResourceTable({{ResourceType::Grains, 11.5}, {ResourceType::Bread, 1}});
    GameEntity* boost = game.CreateEntity();
    boost->AddBoostId("AdProductionBoost1");
    boost->isGlobalBoost(true);
    boost->AddFsmData(FsmData_FsmState::Active, FsmData_FsmType::Boost);
    boost->AddTimestamp(0, 0, 600);
    TechStateTools::StartResearch(contexts, BalanceTools::Data().Techtree.Data.begin()->first);
    for (const int level : {2, 37}) AddGovernor(*contexts.gameMetaState, {{"Trt.FGG.Grower"}}, "Gov.F.Rnd.1", level);
    const auto governors = GovernorTools::GetLivingGovernors(*contexts.gameMetaState);
    for (GameMetaStateEntity* governor : std::views::reverse(governors)) governor->AddGridPosition({0, 0});
}

TEST_F(Saves, AGameComesBackAsItWas) {
    std::string text;
    float time = 0;
    {
        StoredGame game;
        game.Play(60);
        AddAllSorts(game.contexts);
        ASSERT_TRUE(game.Save());
        text = TextWithoutClocks(game.contexts);
        time = game.contexts.game->currentTime().Time;
    }
    Reopen();
    Contexts contexts;
    BalanceTools::InitForContext(contexts);
    const UnpackedSave unpacked = SaveText::Unpack(Stored("save2"));
    EXPECT_FALSE(unpacked.tampered);
    GameLoadSystem::Reload(contexts, *unpacked.game);
    EXPECT_NEAR(contexts.game->currentTime().Time, time, 1e-5);
    EXPECT_EQ(TextWithoutClocks(contexts), text);
    EXPECT_EQ(contexts.game->GetEntitiesWithResourceCollector({0, 0}).size(), 3u);
    EXPECT_EQ(GovernorTools::GetGovernorAt(contexts, {0, 0}, 0)->level().Data, 37) << "they keep their places";

    StoredGame again;
    EXPECT_EQ(again.contexts.gameEvents->GetGroup(GameEventsMatcher::GameLoadedEvent)->count(), 1);
    EXPECT_TRUE(GridEntityExt::IsCastle(GridEntityExt::GetCastleCell(*again.contexts.game)));
    const auto boosters = again.contexts.gameMetaState->GetGroup(GameMetaStateMatcher::ItemLinkRuntime)->GetEntities();
    ASSERT_EQ(boosters.size(), 1u) << "it was to start in the frame of the save";
    EXPECT_TRUE(boosters.front()->itemLinkRuntime().Link->isBoostActive());
}

TEST_F(Saves, SayWhenTheyWereMadeAlsoDecadesLater) {
    StoredGame game;
    engine::Clock::Main().DriveByHand(engine::DateTimeOffset::FromUnixSeconds(4'000'000'000));
    EXPECT_TRUE(game.Save());
    EXPECT_TRUE(SaveGameTools::LastSaved()) << "or another machine's game takes the place of this one for good";
}

TEST_F(Saves, ADamagedOneIsPutAsideForTheOneBefore) {
    {
        StoredGame game;
        game.contexts.gameMetaState->ReplacePrestige(1);
        game.Save();
        game.contexts.gameMetaState->ReplacePrestige(2);
        game.Save();
    }
    std::string damaged = Stored("save2");
    damaged.resize(damaged.size() / 8 * 4);
    Store("save2", damaged);
    SaveGameTools::BackupSave();
    {
        StoredGame game;
        EXPECT_EQ(game.contexts.gameMetaState->prestige().Value, 1);
        EXPECT_EQ(Stored("bak_save5"), Stored("save2")) << "the first whole one is kept for good";
        EXPECT_EQ(Stored("save2_damaged"), damaged);
        game.contexts.gameMetaState->ReplacePrestige(3);
        game.Save();
    }
    EXPECT_EQ(StoredGame().contexts.gameMetaState->prestige().Value, 3);

    Store("save2", "{}");
    Store("save2_old", "{}");
    EXPECT_THROW(StoredGame(), std::runtime_error);
    EXPECT_EQ(Stored("save2"), "{}") << "nothing takes its place unasked";
    SaveGameTools::ReplaceNewest(SaveGameTools::OlderSave());
    EXPECT_EQ(StoredGame().contexts.gameMetaState->prestige().Value, 1) << "of the backup";
    SaveGameTools::ReplaceNewest("");
    EXPECT_FALSE(SaveGameTools::HasSaveGame());
    EXPECT_EQ(SaveGameTools::OlderSave(), Stored("bak_save5"));
    EXPECT_EQ(Stored("save2_damaged"), "{}") << "the newest of what was put aside";

    Store("save2", R"({"APV":348,"Data":[[]]})");
    EXPECT_THAT([] { StoredGame(); }, testing::ThrowsMessage<std::runtime_error>("Can't load savegame."));
}

TEST_F(Saves, AreTakenFromDamagedPreferences) {
    {
        StoredGame game;
        for (const int prestige : {6, 7}) {
            game.contexts.gameMetaState->ReplacePrestige(prestige);
            game.Save();
        }
    }
    const std::string whole = *engine::Files::Read(file), old = file.string() + ".old";
    const size_t newest = whole.rfind('\n', whole.find(" save2=")) + 1;
    for (const std::string& onlyFile : {file.string(), old}) {
        for (const auto& [damaged, prestige] : {std::pair{0u, 7}, {9u, 6}}) {  // in the entry's checksum, and its kind
            for (const std::string& name : {file.string(), old}) engine::Files::Delete(name);
            std::string bytes = whole;
            bytes[newest + damaged] ^= 1;
            engine::Files::Write(onlyFile, bytes);
            engine::Preferences::Main().Open(file);  // by a start that ended at once
            engine::Preferences::Main().Open(file);
            ASSERT_FALSE(SaveGameTools::HasSaveGame());
            SaveGameTools::TakeFromDamagedPreferences();
            SaveGameTools::TakeFromDamagedPreferences();  // a save that is there stays
            EXPECT_EQ(StoredGame().contexts.gameMetaState->prestige().Value, prestige) << onlyFile << ' ' << damaged;
        }
    }
}

TEST_F(Saves, TheChecksumTellsWhetherTheyWereChanged) {
    StoredGame game;
    game.Save();
    std::string text = SaveGameTools::GetSaveGameRaw();
    EXPECT_THAT(text, HasSubstr("!###!"));
    text.replace(text.find("\"HasNetTime\":false"), 18, "\"HasNetTime\":true ");
    EXPECT_TRUE(SaveText::Unpack(CompressionUtil::CompressToBase64(text)).tampered);
    EXPECT_TRUE(SaveText::Unpack(text).tampered) << "plain, as very old saves are";
    EXPECT_FALSE(SaveText::Unpack(text.substr(0, text.find("!###!"))).tampered) << "none to match";

    Store("save2", text);
    EXPECT_TRUE(StoredGame().contexts.gameMetaState->saveGameInfo().Dirty);
}

TEST_F(Saves, HostileOnesNameThePlace) {
    const auto problem = [](std::string_view text) -> std::string {
        try {
            SaveText::Unpack(text);
        } catch (const std::exception& error) {
            return error.what();
        }
        return "none";
    };
    const auto withComponent = [](std::string_view component) {
        return R"({"Data":[[],[)" + std::string(component) + "]]}";
    };
    const struct {
        std::string text, problem;
    } cases[] = {
        {"{}", "No data in savegame"},
        {R"({"APV":348,"Data":[[]]})", "ClientTooOldForSaveGameException"},
        {withComponent(R"({"$type":"System.Diagnostics.Process"})"),
         "Data[1][0]: Unknown type System.Diagnostics.Process"},
        {withComponent(R"({"$type":"Code.Features.PrestigeComponent"})"),
         "Data[1]: Unknown type Code.Features.PrestigeComponent"},
        {withComponent(R"({"$type":"Code.Features.Building","Data":9999})"),
         "Data[1][0].Data: unknown number of an enumeration"},
        {withComponent(R"({"$type":"Code.Features.TerrainData","Radius":2000000000})"),
         "Data[1]: no game can have such a TerrainData"},
        {withComponent(R"({"$type":"Code.Features.Building"},{"$type":"Code.Features.Position"})"),
         "Data[1]: a building stands on no land"},
        {withComponent(R"({"$type":"Code.Features.Position","Pos":{"x":NaN}})"),
         "Data[1]: no game can have such a Position"},
        {std::string(1000, '['), "line 1, column 129: nested too deeply"},
    };
    for (const auto& [text, expected] : cases) EXPECT_EQ(problem(text), expected) << text;

    const std::string bomb = engine::ToBase64(engine::Gzip(std::string(size_t{65} << 20, '[')));
    EXPECT_EQ(problem(bomb), "The text unpacks to more than is allowed");
}

TEST_F(Saves, AnotherGameTakesThePlaceOfTheRunningOneOnlyWhole) {
    StoredGame game;
    game.contexts.gameMetaState->ReplacePrestige(7);
    game.Save();
    const std::string save = Stored("save2");
    game.contexts.gameMetaState->ReplacePrestige(8);
    const std::string id = game.contexts.gameMetaState->saveGameRuntimeId().Id;
    const int cells = game.Cells();

    const auto load = [&](const std::string& text, std::shared_ptr<UnpackedSave> read = nullptr) {
        game.contexts.gameEvents->CreateEntity()->AddLoadCustomGameEvent(text, "v1", engine::Clock::Main().Now(), {},
                                                                         std::move(read));
    };
    Group<GameEventsEntity>* const requests =
        game.contexts.gameEvents->GetGroup(GameEventsMatcher::LoadCustomGameEvent);
    load("{}");
    EXPECT_EQ(game.contexts.gameMetaState->prestige().Value, 8) << "the running game stays";
    EXPECT_EQ(requests->count(), 0);
    EXPECT_THROW(load(R"({"APV":348,"Data":[[]]})"), ClientTooOldForSaveGameException);
    game.contexts.gameEvents->DestroyEntity(requests->GetSingleEntity());

    const HexCoord land{-1, 0};
    game.contexts.gameEvents->CreateEntity()->AddBuildEvent(BuildingType::Settlement, land, 1, false);
    game.contexts.input->CreateEntity()->AddBuildInputCommand(land, BuildingType::Settlement, 0, true, 2);
    load(save);
    EXPECT_EQ(requests->count(), 0) << "a reset may follow at once";
    EXPECT_EQ(game.contexts.gameMetaState->prestige().Value, 7);
    EXPECT_EQ(game.Cells(), cells);
    EXPECT_EQ(game.contexts.gameMetaState->saveGameInfo().VersionId, "v1");
    EXPECT_EQ(game.contexts.gameMetaState->saveGameInfo().CloudSaveHistory.size(), 1u);
    EXPECT_NE(game.contexts.gameMetaState->saveGameRuntimeId().Id, id);

    game.contexts.gameMetaState->ReplacePrestige(8);
    load("{}", SaveText::TryUnpack(save).save);
    EXPECT_EQ(game.contexts.gameMetaState->prestige().Value, 7) << "what has been read is not read again";
    game.Play(100);
    EXPECT_FALSE(GridEntityExt::GetGridEntity(*game.contexts.game, land)->isPlayerOwned())
        << "what was being claimed in the one before";
}

TEST_F(Saves, AreTakenWhenTheyAreDue) {
    StoredGame game;
    GameEventsContext& events = *game.contexts.gameEvents;
    const auto saves = [&] { return events.GetGroup(GameEventsMatcher::GameSavedEvent)->count(); };
    const auto wait = [&](double seconds) {
        game.Tick(seconds);
        // The thread hands its text to the next frames.
        for (int i = 0; i < 2000 && game.contexts.appState->freezeSimForSaving().Value > 0; ++i) {
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
            MainThreadDispatcher::Main().ProcessQueue();
        }
        for (int i = 0; i < 2000 && Stored("save2").empty(); ++i) {
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
            MainThreadDispatcher::Main().ProcessQueue();
        }
    };
    engine::Clock::Main().Advance(40);
    game.contexts.game->CreateEntity()->isPlayerOwned(true);
    game.Tick(1);
    EXPECT_EQ(game.contexts.appState->freezeSimForSaving().Value, 0) << "two seconds after a claim";
    wait(1.5);
    EXPECT_FALSE(Stored("save2").empty());
    EXPECT_EQ(saves(), 1);
}

TEST_F(Saves, AreRefusedWhileSomebodyForbidsThem) {
    StoredGame game;
    for (const char* reason : {"Resetting", "CastleBuildEve"}) {
        game.contexts.appState->CreateEntity()->AddSaveSuppressed(reason);
    }
    EXPECT_FALSE(game.Save());
    game.contexts.gameEvents->isManualSaveRequestEvent(true);
    const auto& answer = game.contexts.gameEvents->GetGroup(GameEventsMatcher::ManualSaveResultEvent)
                             ->GetSingleEntity()
                             ->manualSaveResultEvent();
    EXPECT_FALSE(answer.Ok);
    EXPECT_EQ(answer.Result, "Resetting, CastleBuildEve");
    EXPECT_TRUE(Stored("save2").empty());

    game.contexts.gameEvents->isManualSaveRequestEvent(false);
    for (AppStateEntity* entity : game.contexts.appState->GetGroup(AppStateMatcher::SaveSuppressed)->GetEntities()) {
        game.contexts.appState->DestroyEntity(entity);
    }
    game.contexts.gameEvents->isManualSaveRequestEvent(true);
    EXPECT_TRUE(game.contexts.gameEvents->manualSaveRequestEventEntity()->hasGameSavedEvent());
}

TEST_F(Saves, AWipedGameStaysWiped) {
    StoredGame game;
    game.Save();
    EXPECT_TRUE(SaveGameTools::HasSaveGame());
    engine::Clock::Main().Advance(200);
    game.Tick();  // begins a save on another thread
    SaveGameTools::WipeSave(false);
    for (int i = 0; i < 2000 && game.contexts.appState->freezeSimForSaving().Value > 0; ++i) {
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
        MainThreadDispatcher::Main().ProcessQueue();
    }
    game.systems.reset();  // waits for the thread
    MainThreadDispatcher::Main().ProcessQueue();
    EXPECT_FALSE(SaveGameTools::HasSaveGame());
    EXPECT_FALSE(engine::Preferences::Main().Has("save2_old"));
    game.systems = SystemTree::Create(game.contexts, {.simulationOnly = true, .loadSaveEnabled = false});
}

TEST_F(Saves, WhatCannotBeWrittenIsTold) {
    StoredGame game;
    game.Save();
    std::filesystem::remove_all(file.parent_path());
    std::ofstream(file.parent_path()) << "no folder";
    EXPECT_FALSE(game.Save());
    EXPECT_TRUE(BootFlags::DidFinishSavingLastTime());
    engine::Scenes::TellQuit();
    EXPECT_THROW(game.Save(), std::runtime_error) << "which ends in the exit code";
    EXPECT_FALSE(BootFlags::DidFinishSavingLastTime());
    BootFlags::ClearUnfinishedSaveFlag();
    EXPECT_TRUE(BootFlags::DidFinishSavingLastTime());
    engine::Scenes::UnloadAll();
    std::filesystem::remove(file.parent_path());
    EXPECT_TRUE(game.Save()) << "as soon as the device takes it again";
}

TEST_F(Saves, OneThatCouldNotBeLoadedIsNotStored) {
    StoredGame game;
    game.Save();
    const std::string good = Stored("save2");
    GameEntity* strayed = game.contexts.game->CreateEntity();
    strayed->AddPosition({1e9f, 0, 0});
    EXPECT_FALSE(game.Save());
    EXPECT_EQ(Stored("save2"), good);
    game.contexts.game->DestroyEntity(strayed);
    EXPECT_TRUE(game.Save());
}

TEST_F(Saves, KeepTheFirstOneOfThisVersion) {
    StoredGame game;
    game.Save();
    const std::string first = Stored("save2");
    Store("bak_save3", "x");
    SaveGameTools::BackupSave();
    game.contexts.gameMetaState->ReplacePrestige(5);
    game.Save();
    SaveGameTools::BackupSave();
    EXPECT_EQ(Stored("bak_save5"), first);
    EXPECT_FALSE(engine::Preferences::Main().Has("bak_save3"));
}

/// A frame passes between the payment and the building, and between a won village and its event.
TEST_F(Saves, LoseNothingOfWhatIsAboutToStand) {
    using namespace NeutralVillageQuestTools;
    const HexCoord land{-1, 0}, village = GetPositionFromSlotId(0, 2);
    const auto cell = [](StoredGame& game, HexCoord place) -> GameEntity& {
        return *GridEntityExt::GetGridEntity(*game.contexts.game, place);
    };
    StoredGame game;
    game.contexts.input->CreateEntity()->AddBuildInputCommand(land, BuildingType::Settlement, 1, false, 0);
    for (int frame = 0; frame < 300 && !cell(game, land).isPlayerOwned(); ++frame) {
        ASSERT_TRUE(game.Save());
        game.Play(1);
    }
    StoredGame claimed;
    EXPECT_TRUE(cell(claimed, land).isPlayerOwned());

    GovernorTime::SetGovernorGameTimeAnchor(*game.contexts.gameMetaState, 1'700'000'000);
    ASSERT_TRUE(StartQuest(game.contexts, cell(game, village)));
    cell(game, village).ReplaceResourceTable(GetQuestDemand(game.contexts, cell(game, village)));
    ASSERT_TRUE(ClaimReward(game.contexts, cell(game, village)));
    ASSERT_TRUE(game.Save());
    StoredGame won;
    EXPECT_EQ(VillageTools::VillageTilesUsed(won.contexts, cell(won, village)), 4) << "all its buildings";
}

TEST_F(Saves, ACopiedFolderIsAnotherDeviceOnAnotherMachine) {
    const std::string id = SaveGameTools::GetDeviceId();
    EXPECT_EQ(id.size(), 5u);
    EXPECT_EQ(SaveGameTools::GetDeviceId(), id);
    Store("SaveSystem.DeviceModel", engine::DeviceModel());
    const std::string ofItsOwn = SaveGameTools::GetDeviceId();
    EXPECT_EQ(ofItsOwn != id, !engine::MachineMark().empty()) << "machines of one model, too";
    Store("SaveSystem.DeviceModel", "another");
    EXPECT_NE(SaveGameTools::GetDeviceId(), ofItsOwn);
    EXPECT_EQ(engine::MachineMark(testing::TempDir()), "") << "what cannot be read, as a folder, ends no game";
}

}  // namespace
}  // namespace game
