#pragma once
#include <string>
#include <string_view>

#include "engine/base/Event.h"
#include "engine/ui/Label.h"
#include "engine/ui/View.h"

namespace game {

/// Shows a page of assets/pages, in its own words and in ours: headings, paragraphs, lists and links.
class PageView : public engine::View {
public:
    /// In one of the next frames. A load that begins before the last one has ended takes its place.
    void Load(std::string_view file);
    /// Whether there was such a page.
    engine::Event<bool>& Loaded() { return loaded_; }

    /// Over everything else, until the player closes it.
    static void Open(std::string_view page, std::string_view title);
    /// Opens the page outside of the game.
    static void OpenInBrowser(std::string_view file);
    /// In the player's language, or in English where that has none: "privacy" is "privacy_en.html".
    static std::string FileOf(std::string_view page);
    /// A page as a text with tags.
    static std::string ToRichText(std::string_view html);

private:
    engine::Routine Read(std::string file);

    engine::Ref<engine::Label> text_{this, "text"};
    engine::Event<bool> loaded_;
    engine::RoutineId reading_;
};

}  // namespace game
