/*
 * Builds views from their templates, resizes the window through several shapes and expects
 * Misplaced to find nothing in any of them. The first test takes the views alone with the texts of
 * their templates; the second opens them over a running kingdom. Both end up in
 * ExpectSoundAtAllSizes, which plays a few frames at each size before it measures.
 */
#include <cstdlib>
#include <filesystem>
#include <functional>

#include "engine/render/Renderer.h"
#include "engine/storage/Files.h"
#include "game/app/GameController.h"
#include "game/rules/devtools/Kingdom.h"
#include "game/widgets/UiController.h"
#include "tests/engine/ui/InterfaceFixture.h"
#include "tests/engine/ui/Misplaced.h"
#include "tests/game/Realm.h"

namespace game {
namespace {

using namespace engine;

struct Size {
    int width, height;
};
// The widths must differ, because the picture files are told apart by width alone.
constexpr Size kSizes[] = {{720, 1280}, {1280, 720}, {540, 1200}, {1024, 768}};

/// Views as their templates show them, in windows of all shapes.
class Views : public InterfaceFixture {
protected:
    void SetUp() override {
        InterfaceFixture::SetUp();
        Template::Read("test.ui", Files::Read("tests/game/screens/panels.ui").value());
        interface = Template::Instantiate("Window");
    }
    /// With WAINWRIGHT_PICTURES=FOLDER the pictures are kept, for the eye.
    static void ExpectSoundAtAllSizes(
        const SceneObject& view, const std::string& name, const std::function<void()>& play = [] {}) {
        const char* folder = std::getenv("WAINWRIGHT_PICTURES");
        for (const auto& [width, height] : kSizes) {
            Window::Main().Resize(width, height);
            for (int i = 0; i < 4; ++i) {
                // What the caller passes runs ahead of each interface frame, so a game behind the
                // view can move on first.
                play();
                RunFrame();
            }
            EXPECT_THAT(Misplaced(view), testing::ElementsAre()) << name << " at " << width << "x" << height;
            const std::string file = name + "-" + std::to_string(width) + ".png";
            if (folder) SavePng(Renderer::TakePicture(), std::filesystem::path(folder) / file);
        }
    }
    void ExpectSound(const std::string& name) {
        SceneObject* view = Template::Instantiate(name, interface);
        view->SetActive(true);
        ExpectSoundAtAllSizes(*view, name);
        view->Destroy();
    }

    SceneObject* interface = nullptr;
};

TEST_F(Views, KeepTheirButtonsInTheWindowAndTheirTextsInTheirBoxes) {
    SceneObject::Create("Game")->Add<GameController>();
    for (const std::string& name : Template::Names()) {
        if (name == "Loader" || name == "Scene3D" || name == "Interface") continue;  // no views
        // Built once just to learn whether it is a view, and gone before a frame runs. ExpectSound
        // then builds a fresh one inside the window.
        SceneObject* built = Template::Instantiate(name, canvas);
        const bool isView = built->Get<UiViewBehaviour>();
        built->DestroyNow();
        if (isView) ExpectSound(name);
    }
    EXPECT_THAT(errors, testing::ElementsAre());
}

/// What a game writes into the views is longer than what their templates say, and lists fill with rows.
TEST_F(Views, KeepThemWhenTheyShowAKingdom) {
    Realm realm(4);
    Contexts& contexts = realm.contexts;
    Contexts::SetSharedInstance({std::shared_ptr<void>(), &contexts});
    contexts.appState->isForceImmediateSystemExecution(true);
    contexts.gameMetaState->ReplaceQuestCompletedState({"NQ_END"});
    Kingdom::Found(contexts, 60);
    realm.Play(2, 0.2f);

    Template::Instantiate("CameraRig");
    SceneObject* screen = Template::Instantiate("Interface");
    RunFrame();
    // EmptyLandView gets a cell of the player's with a Settlement on it, other views one with any
    // other building. If there is no such cell, the castle is selected.
    const auto selected = [&](std::string_view view) {
        for (GameEntity* cell : contexts.game->GetGroup(GameMatcher::Building)->GetEntities()) {
            const bool isLand = cell->building().Data == BuildingType::Settlement;
            if (cell->isPlayerOwned() && isLand == (view == "EmptyLandView")) return cell;
        }
        return &realm.Castle();
    };
    for (const std::string& name : Template::Names()) {
        // Templates that have no object of their name below "views" are not opened here.
        if (!screen->Find("views/" + name)) continue;
        // The cell is selected and the game plays on before the view opens, so the view finds its
        // data ready.
        contexts.input->ReplaceSelectedGridCell(GridEntityExt::GetCellPosition(*selected(name)));
        realm.PlayFrames(2);
        UiController::Instance()->ShowByName(name);
        ExpectSoundAtAllSizes(*screen, name + "-kingdom", [&] {
            realm.PlayFrames(1);
            // Four such frames at each size make 1.2 seconds.
            RunFrame(0.3);  // what slides in arrives
        });
    }
    // The views go while the contexts are still there; the shared instance is cleared next, before
    // the realm ends with this function.
    Scenes::UnloadAll();
    Contexts::SetSharedInstance(nullptr);
    EXPECT_THAT(errors, testing::ElementsAre());
}

}  // namespace
}  // namespace game
