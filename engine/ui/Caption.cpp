#include "engine/ui/Caption.h"

#include <stdexcept>

#include "engine/base/Guard.h"

namespace engine {
namespace {

Caption::Source& TheSource() {
    static Caption::Source source;
    return source;
}

std::string& Home() {
    static std::string home;
    return home;
}

}  // namespace

void Caption::SetSource(Source source, std::string home) {
    TheSource() = std::move(source);
    Home() = std::move(home);
}

std::optional<std::string> Caption::Find(std::string_view term) {
    std::optional<std::string> found;
    // Without its texts a scene still stands, and can say what is wrong.
    if (TheSource()) Guarded("a text", [&] { found = TheSource()(term); });
    return found;
}

Event<>& Caption::Changed() {
    static Event<> changed;
    return changed;
}

bool FromText(std::string_view text, Caption& caption) {
    if (!text.starts_with('@')) {
        caption.text = text;
        return true;
    }
    caption.term = text.substr(1);
    std::optional<std::string> found = Caption::Find(caption.term);
    if (!found) throw std::invalid_argument("it has no line in " + Home());
    caption.text = std::move(*found);
    return true;
}

}  // namespace engine
