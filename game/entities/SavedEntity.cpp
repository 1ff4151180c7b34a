#include "game/entities/SavedEntity.h"

#include "game/entities/GameContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/entities/framework/Errors.h"
#include "game/lib/Logger.h"
#include "game/lib/Schema.h"

namespace game {
namespace {

using Component = SavedEntity::Component;

const ComponentInfo* FindClass(std::string_view className) {
    for (const ContextInfo* context : {&GameEntity::Info(), &GameMetaStateEntity::Info()}) {
        if (const int index = context->FindClass(className); index >= 0) return &context->components[index];
    }
    return nullptr;
}

Component New(const ComponentInfo& info) {
    return {&info, info.make ? std::shared_ptr<void>(info.make(), info.destroy) : nullptr};
}
template <class T>
void Add(SavedEntity& entity, int index, T values) {
    Component& component = entity.components.emplace_back(New(GameEntity::Info().components[index]));
    *static_cast<T*>(component.values.get()) = std::move(values);
}
void AddGlobalBoost(SavedEntity& entity) {
    entity.components.push_back(New(GameEntity::Info().components[GameComponentsLookup::GlobalBoost]));
}

// What the components of very old saves have become.
void AddPresent(SavedEntity& entity, const GlobalCartCapacityBoost& old) {
    AddGlobalBoost(entity);
    Add(entity, GameComponentsLookup::CartCapacityBoost,
        CartCapacityBoost{old.Multiplier, {old.BuildingType}, ResourceType::Count});
}
void AddPresent(SavedEntity& entity, const GlobalPrestigeBoost& old) {
    AddGlobalBoost(entity);
    Add(entity, GameComponentsLookup::PrestigeBoost, PrestigeBoost{old.Multiplier});
}
void AddPresent(SavedEntity& entity, const GlobalProductionBoost& old) {
    AddGlobalBoost(entity);
    Add(entity, GameComponentsLookup::ProductionBoost,
        ProductionBoost{old.Multiplier, {old.BuildingType}, old.ResourceType});
}
void AddPresent(SavedEntity& entity, const AdditionalLandBuyCost& old) {
    Add(entity, GameComponentsLookup::ResourceCost, ResourceCost{old.Amount});
}

template <class Retired>
bool ReadRetired(RecordReader& reader, engine::JsonValue from, SavedEntity& entity) {
    if (RecordReader::ClassOf(from) != SchemaOf<Retired>().Class()) return false;
    Retired old;
    reader.Read(from, old);
    AddPresent(entity, old);
    return true;
}

}  // namespace

std::optional<SavedEntity> SavedEntity::Of(const Entity& entity, const ContextInfo& context) {
    SavedEntity saved;
    return saved.Take(entity, context) ? std::optional(std::move(saved)) : std::nullopt;
}

bool SavedEntity::Take(const Entity& entity, const ContextInfo& context) {
    const ComponentMask& indices = entity.GetComponentIndices();
    components.reserve(static_cast<size_t>(indices.Count()));
    size_t count = 0;
    for (int index : indices) {
        const ComponentInfo& info = context.components[index];
        if (info.keepsEntityOutOfSaves) return false;
        if (!info.schema) continue;
        if (count == components.size()) components.push_back(New(info));
        Component& component = components[count++];
        const bool isOurs = component.info == &info && component.values.use_count() <= 1;
        if (!isOurs) component = New(info);
        if (info.copy) info.copy(entity.GetComponent(index), component.values.get());
    }
    components.resize(count);
    return true;
}

int SavedEntity::IndexIn(const ContextInfo& context, const Component& component) {
    const int index = context.FindClass(component.info->className);
    if (index < 0) throw std::runtime_error("Unknown type " + std::string(component.info->className));
    return index;
}

void SavedEntity::AddTo(Entity& entity, int index, const Component& component, bool isTaken) {
    const auto report = [&] {
        Logger::Error("The save holds a second " + std::string(component.info->name) + ", left out of " +
                      entity.ToString());
    };
    if (isTaken || entity.HasComponent(index)) return report();
    void* values = component.values ? entity.CreateComponent(index) : nullptr;
    if (values) component.info->copy(component.values.get(), values);
    try {
        entity.AddComponent(index, values);
    } catch (const EntityIndexException&) {
        if (entity.HasComponent(index)) throw;  // it was added, and one of those who were told failed
        report();
    }
}

void Form<SavedEntity>::Write(RecordWriter& writer, const SavedEntity& entity) {
    writer.Count();
    writer.json.BeginArray();
    for (const Component& component : entity.components) {
        if (component.values) {
            writer.WriteRecord(component.info->schema(), component.values.get(), true);
        } else if (writer.BeginShared(component.info)) {
            writer.WriteRecord(component.info->schema(), nullptr, true);
            writer.EndShared(component.info);
        }
    }
    writer.json.EndArray();
}

void Form<SavedEntity>::Read(RecordReader& reader, engine::JsonValue from, SavedEntity& entity) {
    entity.components.clear();
    const engine::JsonValue list = reader.FollowList(from);
    reader.Claim(list, list.Count(), 256);
    for (const engine::JsonValue element : list.Elements()) {
        const engine::JsonValue object = reader.Follow(element);
        if (ReadRetired<GlobalCartCapacityBoost>(reader, object, entity) ||
            ReadRetired<GlobalPrestigeBoost>(reader, object, entity) ||
            ReadRetired<GlobalProductionBoost>(reader, object, entity) ||
            ReadRetired<AdditionalLandBuyCost>(reader, object, entity)) {
            continue;
        }
        const std::string_view className = RecordReader::ClassOf(object);
        const ComponentInfo* info = FindClass(className);
        if (!info) object.Fail("Unknown type " + std::string(className));
        if (!info->schema) continue;  // a view, from a time when they were saved
        const Component& component = entity.components.emplace_back(New(*info));
        if (component.values) reader.ReadRecord(object, info->schema(), component.values.get());
    }
}

}  // namespace game
