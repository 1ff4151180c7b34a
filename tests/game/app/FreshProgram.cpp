// Each test finds the program as if it had just been started, whatever the tests before it have left.
#include <gtest/gtest.h>

#include "engine/base/Workers.h"
#include "engine/scene/Scenes.h"
#include "engine/storage/Files.h"
#include "engine/storage/Preferences.h"
#include "engine/time/Clock.h"
#include "game/entities/Contexts.h"
#include "game/lib/Localisation.h"
#include "game/lib/MainThreadDispatcher.h"
#include "game/lib/NumberExt.h"
#include "game/rules/analytics/FrameRateReport.h"
#include "game/rules/devtools/Kingdom.h"
#include "game/saves/SaveGameTools.h"
#include "game/uplink/BackendChoice.h"
#include "game/uplink/Background.h"

namespace game {
namespace {

class FreshProgram final : public testing::EmptyTestEventListener {
    void OnTestStart(const testing::TestInfo&) override {
        engine::Scenes::UnloadAll();
        EXPECT_TRUE(engine::Workers::End(std::chrono::seconds(30)));
        std::construct_at(&engine::Clock::Main());  // begins at 0 again
        SaveGameTools::ResetLastSaveTime();
        MainThreadDispatcher::Main().ProcessQueue();
        Contexts::SetSharedInstance(nullptr);
        BackendChoice::SetBuiltIn({});
        Background::AnswersInTheNextFrame() = true;
        Kingdom::Wanted() = {};
        isLoadTimeTold = false;
        NumberExt::SetScientificNotation(true);
        Localisation::Main().SetCurrent("en");
        engine::Preferences::Main().Open({});
        engine::Preferences::Secrets().Open({});
        for (const auto& file : std::filesystem::directory_iterator(engine::Files::DataFolder()))
            std::filesystem::remove_all(file);
    }
};
const bool kIsHeard = (testing::UnitTest::GetInstance()->listeners().Append(new FreshProgram), true);

}  // namespace
}  // namespace game
