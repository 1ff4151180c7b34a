#include <gtest/gtest.h>

#include "game/lib/Localisation.h"
#include "game/widgets/DateText.h"

namespace game {
namespace {

TEST(DateTextTests, FollowThePlayersLanguage) {
    Localisation& texts = Localisation::Main();
    for (const char* code : {"fr", "ja", "eo"}) texts.AddLanguage({code, code}, "");
    constexpr std::pair<const char*, const char*> kCases[] = {{"en", "12/2/2026 6:05 PM"},
                                                              {"de", "2.12.2026 18:05"},
                                                              {"fr", "2/12/2026 18:05"},
                                                              {"ja", "2026/12/2 18:05"},
                                                              {"eo", "2.12.2026 18:05"}};
    const auto time = engine::DateTimeOffset::FromUnixSeconds(1796234700);
    for (const auto& [language, expected] : kCases) {
        EXPECT_TRUE(texts.SetCurrent(language));
        EXPECT_EQ(DateText(time), expected) << language;
    }
    texts.SetCurrent("en");
}

}  // namespace
}  // namespace game
