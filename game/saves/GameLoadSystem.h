#pragma once
#include "engine/base/Event.h"
#include "game/entities/Systems.h"
#include "game/saves/SaveText.h"

namespace game {

class Contexts;
class FreezableFeature;
class GameEventsEntity;
class GameMetaStateContext;
struct LoadCustomGameEvent;
struct SystemPlace;

/// Loads the stored game when the simulation begins, and puts another one in the place of the running game when a
/// LoadCustomGameEvent asks for it. What is loaded has been read and checked as a whole before: the running game stays
/// when anything is wrong with the new one.
class GameLoadSystem final : public IInitializeSystem, public ITearDownSystem {
public:
    explicit GameLoadSystem(const SystemPlace& place);

    void Initialize() override;
    void TearDown() override;

    /// Begins to read the stored game on another thread.
    static void PreloadMainSaveGame();
    static bool WillLoadAnySaveGame();

    /// Fills empty contexts with the game, brought up to the present version.
    static void Reload(Contexts& contexts, SaveGame& save);
    static void LoadMetaStateToContext(GameMetaStateContext& meta, const SaveGame& save);
    /// Tells the answers to this game from those to one that was loaded before.
    static void EnsureRuntimeSaveId(Contexts& contexts);

private:
    void Answer(GameEventsEntity& event);
    bool Accept(LoadCustomGameEvent& event);
    void Replace();
    void DestroyGame();
    void LoadStored();
    void LoadRequested(LoadCustomGameEvent& event);

    Contexts& contexts_;
    FreezableFeature& simulation_;
    engine::Subscription requests_;
};

}  // namespace game
