#include "engine/ui/Animation.h"

#include <algorithm>
#include <map>
#include <string>

#include "engine/base/Log.h"
#include "engine/base/Math.h"
#include "engine/ui/TemplateText.h"
#include "engine/ui/Values.h"

namespace engine {
namespace {

std::map<std::string, Animation, std::less<>> animations;

constexpr std::string_view kProperties[] = {"x", "y", "scale", "turn", "alpha"};

Animation::Track ReadTrack(const TemplateLine& line) {
    const auto property = std::ranges::find(kProperties, line.name);
    if (property == std::end(kProperties)) throw TemplateError(line.place, "\"" + line.name + "\" cannot be animated");
    Animation::Track track{static_cast<Animation::Property>(property - std::begin(kProperties)), {}};
    for (const TemplateSetting& setting : line.object.settings) {
        Animation::Key key{};
        if (!FromText(setting.name, key.time) || !FromText(setting.value, key.value)) {
            throw TemplateError(line.place,
                                "\"" + setting.name + "=" + setting.value + "\" is no moment with its value");
        }
        track.keys.push_back(key);
    }
    if (track.keys.empty()) throw TemplateError(line.place, "the track has no values");
    return track;
}

Animation Make(const TemplateLine& line) {
    Animation animation;
    for (const TemplateSetting& setting : line.object.settings) {
        if (setting.name != "loop")
            throw TemplateError(line.place, "an animation has no attribute \"" + setting.name + "\"");
        animation.loops = true;
    }
    for (const TemplateLine& track : line.children) {
        animation.tracks.push_back(ReadTrack(track));
        animation.length = std::max(animation.length, animation.tracks.back().keys.back().time);
    }
    return animation;
}

}  // namespace

float Animation::Track::At(float time) const {
    const auto next = std::ranges::find_if(keys, [&](const Key& key) { return key.time > time; });
    if (next == keys.begin()) return keys.front().value;
    if (next == keys.end()) return keys.back().value;
    const Key& before = *(next - 1);
    const float share = (time - before.time) / (next->time - before.time);
    return Lerp(before.value, next->value, share * share * (3 - 2 * share));
}

const Animation* Animation::Find(std::string_view name) {
    const auto found = animations.find(name);
    return found == animations.end() ? nullptr : &found->second;
}

void Animation::Define(const TemplateText& text) {
    for (const auto& [name, line] : text.animations) {
        try {
            animations[name] = Make(line);  // an animator may hold the old one's place
        } catch (const TemplateError& error) {
            Log::Error(error.what());
        }
    }
}

}  // namespace engine
