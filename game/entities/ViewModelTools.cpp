#include "game/entities/ViewModelTools.h"

#include "game/entities/GameContext.h"
#include "game/entities/ViewModelContext.h"
#include "game/entities/framework/EntityIndex.h"

namespace game {
namespace {

using Index = PrimaryEntityIndex<ViewModelEntity, EntityRef<GameEntity>>;

constexpr const char* kIndex = "GameEntity";

}  // namespace

void ViewModelTools::CreateIndex(ViewModelContext& context) {
    AddIndex<Index>(context, kIndex, ViewModelComponentsLookup::GameEntityLink,
                    KeyMember<&GameEntityLink::Entity>::Get);
}

ViewModelEntity* ViewModelTools::GetViewModel(const ViewModelContext& context, const GameEntity& cell) {
    return static_cast<const Index&>(context.GetEntityIndex(kIndex)).GetEntity(const_cast<GameEntity*>(&cell));
}

ViewModelEntity& ViewModelTools::EnsureViewModel(ViewModelContext& context, GameEntity& cell) {
    if (ViewModelEntity* known = GetViewModel(context, cell)) return *known;
    ViewModelEntity* viewModel = context.CreateEntity();
    viewModel->AddGameEntityLink(&cell);

    const auto listening = std::make_shared<engine::Subscription>();
    *listening = cell.OnEntityReleased().Subscribe([&context, listening, end = EntityRef(viewModel)](Entity&) {
        if (end) context.DestroyEntity(end.Get());
    });
    return *viewModel;
}

}  // namespace game
