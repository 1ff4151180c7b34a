#include "game/entities/ViewModelTools.h"

#include "game/entities/GameContext.h"
#include "game/entities/ViewModelContext.h"
#include "game/entities/framework/EntityIndex.h"

namespace game {
namespace {

using Index = PrimaryEntityIndex<ViewModelEntity, EntityRef<GameEntity>>;

ViewModelContext* context = nullptr;
const Index* viewModels = nullptr;

}  // namespace

void ViewModelTools::CreateIndex(ViewModelContext& viewModelContext) {
    context = &viewModelContext;
    auto index = std::make_unique<Index>("GameEntity", viewModelContext, ViewModelComponentsLookup::GameEntityLink,
                                         KeyMember<&GameEntityLink::Entity>::Get);
    viewModels = index.get();
    context->AddEntityIndex(std::move(index));
}

ViewModelEntity* ViewModelTools::GetViewModel(const GameEntity& cell) {
    return viewModels->GetEntity(const_cast<GameEntity*>(&cell));
}

ViewModelEntity& ViewModelTools::EnsureViewModel(GameEntity& cell) {
    if (ViewModelEntity* known = GetViewModel(cell)) return *known;
    ViewModelEntity* viewModel = context->CreateEntity();
    viewModel->AddGameEntityLink(&cell);

    const auto listening = std::make_shared<engine::Subscription>();
    *listening = cell.OnEntityReleased().Subscribe([listening, end = EntityRef(viewModel)](Entity&) {
        if (end) context->DestroyEntity(end.Get());
    });
    return *viewModel;
}

}  // namespace game
