#pragma once
#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "engine/base/Event.h"

namespace engine {

/// A text in a template: as it stands there, or "@Button/Collect", which names a text of the game in the player's
/// language.
struct Caption {
    std::string text;
    std::string term;  // without the "@"; empty for a text that stands there itself

    /// Who knows the texts; answers none for an unknown term.
    using Source = std::function<std::optional<std::string>(std::string_view term)>;
    /// `home` tells whoever named an unknown term where the texts stand.
    static void SetSource(Source source, std::string home);
    static std::optional<std::string> Find(std::string_view term);
    /// Raised when the same terms have other texts.
    static Event<>& Changed();
};
/// Throws a std::invalid_argument for an unknown term.
bool FromText(std::string_view text, Caption& caption);

}  // namespace engine
