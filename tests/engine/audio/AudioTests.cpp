#include <fcntl.h>
#include <gmock/gmock.h>
#include <sys/stat.h>

#include "engine/Frame.h"
#include "engine/audio/Audio.h"
#include "engine/audio/Mixer.h"
#include "engine/base/Log.h"
#include "engine/base/Workers.h"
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

TEST(AudioTests, EveryEffectCanBePlayedAndNobodyWaitsForASoundServerThatHangs) {
    const auto server = std::filesystem::temp_directory_path() / ("sound-" + std::to_string(getpid()));
    ASSERT_EQ(mkfifo(server.c_str(), 0600), 0);
    const int pipe = open(server.c_str(), O_RDWR | O_NONBLOCK);
    std::vector<char> sound(1 << 12);
    while (write(pipe, sound.data(), sound.size()) > 0) {
    }
    setenv("SDL_AUDIODRIVER", "disk", 1);
    setenv("SDL_DISKAUDIOFILE", server.c_str(), 1);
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

    Audio::Close();
    EXPECT_FALSE(Workers::End(std::chrono::seconds(0))) << "it hangs";
    while (!Workers::End(std::chrono::milliseconds(1))) std::ignore = read(pipe, sound.data(), sound.size());
    close(pipe);
    std::filesystem::remove(server);
}

}  // namespace
}  // namespace engine
