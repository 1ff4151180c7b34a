#include <gmock/gmock.h>

#include "engine/Frame.h"
#include "engine/audio/Audio.h"
#include "engine/audio/Mixer.h"
#include "engine/base/Log.h"
#include "engine/storage/Resources.h"

namespace engine {
namespace {

using testing::Each;
using testing::ElementsAre;

TEST(AudioTests, SoundsAddUpAndEnd) {
    const std::vector<float> low(3, 0.125f), lower(5, 0.0625f), loud(100, 0.9f);
    Mixer mixer;
    mixer.Start(low, 1);
    mixer.Start(lower, 2);
    std::vector<float> output(4, 9);
    mixer.Mix(output);
    EXPECT_THAT(output, ElementsAre(0.25f, 0.25f, 0.25f, 0.125f));
    mixer.Mix(output);
    EXPECT_THAT(output, ElementsAre(0.125f, 0, 0, 0));

    for (int i = 0; i < 40; ++i) mixer.Start(loud, 1);
    mixer.Mix(output);
    EXPECT_THAT(output, Each(testing::AllOf(testing::Gt(0.9f), testing::Le(1.0f))));
}

TEST(AudioTests, EveryEffectCanBePlayed) {
    setenv("SDL_AUDIODRIVER", "dummy", 1);
    std::vector<std::string> errors;
    const Subscription hook = Log::Hook([&](const Log::Entry& entry) { errors.push_back(entry.text); });
    Audio::Open();
    int effects = 0;
    for (const auto& file : std::filesystem::directory_iterator(Resources::Folder() / "sounds")) {
        Audio::Play(file.path().stem().string());
        ++effects;
    }
    EXPECT_GT(effects, 0);
    EXPECT_THAT(errors, ElementsAre());
    Audio::Play("no_such_effect");
    Audio::Play("no_such_effect");
    EXPECT_THAT(errors, ElementsAre("No sound in sounds/no_such_effect.wav"));
}

}  // namespace
}  // namespace engine
