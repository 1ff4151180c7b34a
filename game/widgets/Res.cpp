/*
 * Maps enum values to picture names and to the tags that show them in a text. Each of the four
 * lookups by type keeps its own static Cache, so a name is built and checked against the atlas
 * once it is first needed. The remaining getters read MiscAssetProvider on every call and need its
 * instance to exist.
 */
#include "game/widgets/Res.h"

#include <array>

#include "engine/paint/Atlas.h"
#include "engine/ui/Interface.h"
#include "game/lib/EnumNames.h"
#include "game/lib/Logger.h"
#include "game/rules/building/GameRules.h"
#include "game/widgets/MiscAssetProvider.h"

namespace game {
namespace {

/// One text for each value below Count, made when it is first asked for. An empty one is asked for again.
template <class Enum>
class Cache {
public:
    // Throws std::out_of_range for Count and anything above it, since the array ends just before.
    template <class Make>
    const std::string& At(Enum value, Make make) {
        std::string& text = texts_.at(static_cast<size_t>(value));
        // An empty text means "not found yet". A missing picture is therefore looked up on each
        // call, and through Load it is logged each time.
        if (text.empty()) text = make();
        return text;
    }

private:
    std::array<std::string, static_cast<size_t>(Enum::Count)> texts_;
};

/// The name, if there is a picture of that name.
std::string Existing(std::string name) {
    return engine::Interface::Atlas().HasPicture(name) ? std::move(name) : std::string();
}

// The folder appears only in the message; the atlas is asked for the bare name.
std::string Load(std::string_view folder, std::string_view name) {
    std::string sprite = Existing(std::string(name));
    if (sprite.empty()) Logger::Error("Missing resource " + std::string(folder) + std::string(name));
    return sprite;
}

}  // namespace

const std::string& Res::ResTypeToSprite(ResourceType type) {
    static Cache<ResourceType> cache;
    return cache.At(type, [type] { return Load(RESSPRITES, NameOf(type)); });
}

const std::string& Res::TerrainTypeToSprite(TerrainType type) {
    static Cache<TerrainType> cache;
    return cache.At(type, [type] { return Load(TILESPRITES, NameOf(type)); });
}

const std::string& Res::BuildingTypeToSprite(BuildingType type) {
    static Cache<BuildingType> cache;
    // Uses Existing instead of Load, so a building without a picture of its own gives an empty
    // name and no error. The name joins terrain and building with an underscore.
    return cache.At(
        type, [type] { return Existing(ToString(GameRules::GetTerrainForBuilding(type)) + "_" + ToString(type)); });
}

const std::string& Res::ResTypeToRichText(ResourceType type) {
    static const std::string count = "[COUNT]";
    static Cache<ResourceType> cache;
    // Has to come before the cache, which has no slot for Count.
    if (type == ResourceType::Count) return count;
    return cache.At(type, [type] {
        const std::string& sprite = ResTypeToSprite(type);
        // The fallback in brackets is not empty, so it is kept: a picture that turns up later no
        // longer changes this text.
        return sprite.empty() ? "[" + ToString(type) + "]" : "<sprite name=\"" + sprite + "\">";
    });
}

const std::string& Res::GetCartSprite() { return MiscAssetProvider::Instance()->CartSprite; }
const std::string& Res::GetAllClassCartSprite() { return MiscAssetProvider::Instance()->AllClassCartSprite; }
const std::string& Res::GetPlusIconSprite() { return MiscAssetProvider::Instance()->PlusIconSprite; }
const std::string& Res::GetProductionSprite() { return MiscAssetProvider::Instance()->ProductionSprite; }
const std::string& Res::GetAllClassProductionSprite() {
    return MiscAssetProvider::Instance()->AllClassProductionSprite;
}
const std::string& Res::GetRefinementSprite() { return MiscAssetProvider::Instance()->RefinementSprite; }
const std::string& Res::GetAllClassRefinementSprite() {
    return MiscAssetProvider::Instance()->AllClassRefinementSprite;
}

}  // namespace game
