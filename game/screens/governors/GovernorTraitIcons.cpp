#include "game/screens/governors/GovernorTraitIcons.h"

#include <algorithm>

#include "engine/ui/Layout.h"
#include "engine/ui/Registered.h"
#include "game/content/BalanceTools.h"
#include "game/content/Production.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/rules/governors/PossibleGovernorActions.h"
#include "game/widgets/Res.h"

namespace game {
namespace {

constexpr engine::Color kCanGrow{1, 0.43f, 0.0198f, 1};

/// Signs of traits that stand for many buildings.
const std::string* GroupSign(std::string_view traitId) {
    struct Sign {
        std::string_view id;
        const std::string& (*sprite)();
    };
    static constexpr Sign signs[] = {
        {"Trt.FGG.FoodRef", Res::GetRefinementSprite},         {"Trt.MGG.MatRef", Res::GetRefinementSprite},
        {"Trt.SGG.SciRef", Res::GetRefinementSprite},          {"Trt.FGG.FoodProd", Res::GetProductionSprite},
        {"Trt.MGG.MatProd", Res::GetProductionSprite},         {"Trt.SGG.SciProd", Res::GetProductionSprite},
        {"Trt.AGG.AllTrans", Res::GetAllClassCartSprite},      {"Trt.AGG.AllRef", Res::GetAllClassRefinementSprite},
        {"Trt.AGG.AllProd", Res::GetAllClassProductionSprite},
    };
    const auto* found = std::ranges::find(signs, traitId, &Sign::id);
    return found == std::end(signs) ? nullptr : &found->sprite();
}

/// Its product, or a cart for a store; none for other buildings.
const std::string* BuildingSign(BuildingType type) {
    const ResourceType product = BalanceTools::ProducedResource(type);
    if (product != ResourceType::Count) return &Res::ResTypeToSprite(product);
    using enum BuildingType;
    return type == FoodStore || type == Stockpile || type == Library ? &Res::GetCartSprite() : nullptr;
}

}  // namespace

std::vector<std::pair<std::string, int>> TraitsByDegree(const GovernorTraits& traits) {
    std::vector<std::pair<std::string, int>> sorted(traits.Degree.begin(), traits.Degree.end());
    std::ranges::stable_sort(sorted, std::ranges::greater{}, &std::pair<std::string, int>::second);
    return sorted;
}

void GovernorTraitIconView::SetIcon(const Icon& icon) {
    sign_->Object().SetActive(!icon.sprite.empty());
    sign_->SetSprite(icon.sprite);
    sign_->SetTint(icon.color.value_or(engine::Color{}));
    ring_->SetVariant(std::to_string(icon.degree));
}

void GovernorTraitIconsView::SetData(const GovernorTraits* traits) {
    Icons icons;
    if (traits) {
        for (const auto& [id, degree] : TraitsByDegree(*traits)) AddTrait(icons, id, degree);
    }
    Show(icons);
}

void GovernorTraitIconsView::SetData(GameMetaStateEntity& governor, const std::string& traitId, int degree) {
    Icons icons;
    if (!traitId.empty()) {
        AddTrait(icons, traitId, degree);
    } else if (PossibleGovernorActionsCacheExt::IsGovernorUpgradable(Contexts::sharedInstance(), governor)) {
        icons.push_back({Res::GetPlusIconSprite(), 0, kCanGrow});
    } else {
        icons.push_back({});
    }
    Show(icons);
}

void GovernorTraitIconsView::AddTrait(Icons& icons, const std::string& traitId, int degree) {
    const auto& traits = BalanceTools::Data().GovernorTraits;
    if (traits.empty()) return;
    const GovernorTrait& trait = traits.at(traitId);
    const auto add = [&](const std::string& sprite) { icons.push_back({sprite, degree, {}}); };
    if (const std::string* const sign = GroupSign(traitId)) return add(*sign);
    if (!trait.TerrainFilter.empty()) return add(Res::TerrainTypeToSprite(trait.TerrainFilter.front()));
    if (trait.BuildingFilter.empty()) return add(Res::BuildingTypeToSprite(BuildingType::BridgeSouthEastNorthWest));
    for (const BuildingType type : trait.BuildingFilter) {
        if (const std::string* const sign = BuildingSign(type)) add(*sign);
    }
}

void GovernorTraitIconsView::Show(const Icons& icons) {
    constexpr size_t kInRow = 6;
    Icons below, sides[2];
    for (size_t i = 0; i < icons.size(); ++i) {
        (i < kInRow || !left_ || !right_ ? below : sides[(i - kInRow) % 2]).push_back(icons[i]);
    }
    bottom_->Show(below);
    if (left_) left_->Show(sides[0]);
    if (right_) right_->Show(sides[1]);
}

void GovernorTraitIconSubgroupView::Show(const std::vector<GovernorTraitIconView::Icon>& icons) {
    Object().SetActive(!icons.empty());
    icons_.Show(icons, [](GovernorTraitIconView& view, const auto& icon) { view.SetIcon(icon); });
    room_ = 0;
    Fit();
}

void GovernorTraitIconSubgroupView::Fit() {
    const float room = share * Transform().Parent()->Width();
    if (std::exchange(room_, room) == room || icons_.Count() == 0) return;
    // By what the template says: an icon that is hidden, as before its panel opens, has no size yet.
    const float gap = Object().Get<engine::LayoutGroup>()->Gap();
    const float one = icons_.At(0).Object().Get<engine::LayoutElement>()->Preferred().x + gap;
    const float scale = std::min(1.0f, room / (one * static_cast<float>(icons_.Count()) - gap));
    Object().SetLocalScale({scale, scale, 1});
}

const engine::Registered<GovernorTraitIconView> kGovernorTraitIconView{"GovernorTraitIconView"};
const engine::Registered<GovernorTraitIconSubgroupView> kGovernorTraitIconSubgroupView{
    "GovernorTraitIconSubgroupView", {{"share", &GovernorTraitIconSubgroupView::share}}};
const engine::Registered<GovernorTraitIconsView> kGovernorTraitIconsView{"GovernorTraitIconsView"};

}  // namespace game
