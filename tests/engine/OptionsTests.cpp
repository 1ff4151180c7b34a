#include <gtest/gtest.h>

#include "engine/Options.h"
#include "engine/device/Window.h"

namespace engine {
namespace {

TEST(OptionsTests, AreRead) {
    const Options options =
        Options::Read(std::array{"--headless", "--frames", "60", "--seed", "4294967295", "--size", "1280x720"});
    EXPECT_TRUE(options.headless);
    EXPECT_EQ(options.frames, 60);
    EXPECT_EQ(options.seed, 4294967295u);
    EXPECT_EQ(std::pair(options.width, options.height), std::pair(1280, 720));
}

TEST(OptionsTests, WithoutASizeTheWindowFitsTheDisplay) {
    EXPECT_EQ(Window::SizeWithin(2560, 1400), std::pair(720, 1280));
    EXPECT_EQ(Window::SizeWithin(1366, 640), std::pair(360, 640));
    EXPECT_EQ(Window::SizeWithin(540, 2000), std::pair(540, 960));
}

TEST(OptionsTests, ABadOneSaysWhatIsWrong) {
    const std::pair<std::vector<const char*>, std::string> cases[] = {
        {{"--fast"}, "There is no option --fast; --help lists them"},
        {{"--headless", "60"}, "There is no option 60; --help lists them"},
        {{"--seed"}, "--seed needs a value: N"},
        {{"--show", ""}, "--show needs a value: VIEW"},
        {{"--frames", "0"}, R"(--frames needs a whole number from 1 to 1000000000, not "0")"},
        {{"--frames", "6 0"}, R"(--frames needs a whole number from 1 to 1000000000, not "6 0")"},
        {{"--size", "720"}, R"(--size needs a size such as 720x1280, not "720")"},
        {{"--size", "720x"}, R"(--size needs a whole number from 64 to 8192, not "720x")"},
        {{"--screenshot", "/none/such/x.png"},
         R"(--screenshot needs a file in a folder that exists, not "/none/such/x.png")"},
    };
    for (const auto& [arguments, message] : cases) {
        try {
            Options::Read(arguments);
            ADD_FAILURE() << "no error for " << arguments.front();
        } catch (const std::invalid_argument& error) {
            EXPECT_EQ(error.what(), message);
        }
    }
}

}  // namespace
}  // namespace engine
