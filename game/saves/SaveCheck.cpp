#include "game/saves/SaveCheck.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>
#include <string>

#include "game/entities/GameContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/saves/SaveGame.h"

namespace game {
namespace {

struct Rule {
    std::string_view className;
    bool (*isMet)(const void* component);
};

/// What a component must hold; all others take any values that their members can have. Carts are no reason to refuse a
/// game: they are mended when they set out.
const Rule kRules[] = {
    {"Code.Features.Position",
     [](const void* c) {
         const engine::Vector3 place = As<Position>(c).Pos;
         return std::abs(place.x) < 1000 && std::abs(place.y) < 1000;
     }},
    {"Code.Features.TerrainData",
     [](const void* c) { return As<TerrainData>(c).Radius > 0 && As<TerrainData>(c).Radius <= 500; }},
    {"Code.Features.MapVersion",
     [](const void* c) { return As<MapVersion>(c).MapId >= -1 && As<MapVersion>(c).MapId < 1000; }},
    {"Code.Features.Level", [](const void* c) { return As<Level>(c).Data >= 0 && As<Level>(c).Data < 10'000'000; }},
    {"Code.Features.TxCp",
     [](const void* c) { return As<TxCp>(c).PuL.empty() || As<TxCp>(c).PuL.size() == 6; }},
};

void Check(const SavedEntity& entity, const ContextInfo& context, const std::string& place) {
    for (const SavedEntity::Component& component : entity.components) {
        const std::string_view className = component.info->className;
        if (context.FindClass(className) < 0) {
            throw std::runtime_error(place + ": Unknown type " + std::string(className));
        }
        for (const Rule& rule : kRules) {
            if (rule.className != className || rule.isMet(component.values.get())) continue;
            throw std::runtime_error(place + ": no game can have such a " + std::string(component.info->name));
        }
    }
}

/// Whatever asks a cell for its building relies on the rest of the cell.
void RequireLandBelowBuilding(const SavedEntity& entity, const std::string& place) {
    const auto has = [&](int index) {
        return std::ranges::find(entity.components, &GameEntity::Info().components[index],
                                 &SavedEntity::Component::info) != entity.components.end();
    };
    using Lookup = GameComponentsLookup;
    if (has(Lookup::Building) && !(has(Lookup::Terrain) && has(Lookup::Position))) {
        throw std::runtime_error(place + ": a building stands on no land");
    }
}

void CheckAll(const std::vector<SavedEntity>& entities, const ContextInfo& context, const std::string& list) {
    for (size_t i = 0; i < entities.size(); ++i) Check(entities[i], context, list + "[" + std::to_string(i) + "]");
}

}  // namespace

void SaveCheck::RequirePlayable(const SaveGame& save) {
    if (save.Data.empty()) throw std::runtime_error("No data in savegame");
    CheckAll(save.Data, GameEntity::Info(), "Data");
    for (size_t i = 0; i < save.Data.size(); ++i) {
        RequireLandBelowBuilding(save.Data[i], "Data[" + std::to_string(i) + "]");
    }
    CheckAll(save.GameMetaState, GameMetaStateEntity::Info(), "GameMetaState");
}

}  // namespace game
