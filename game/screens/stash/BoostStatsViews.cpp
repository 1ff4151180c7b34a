// The page of the stash that tells which multipliers the player has.

#include <algorithm>
#include <functional>

#include "engine/ui/Label.h"
#include "engine/ui/Registered.h"
#include "game/content/Advancement.h"
#include "game/content/BalanceTools.h"
#include "game/content/TxProductIdExt.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/lib/NumberExt.h"
#include "game/lib/ResourceTools.h"
#include "game/lib/Text.h"
#include "game/rules/boosts/RunningBoosts.h"
#include "game/rules/prestige/RunPrestige.h"
#include "game/rules/stash/Items.h"
#include "game/widgets/Res.h"

namespace game {

using TimedBoosts::TimedBoostInfo;

namespace {

using Boosters = std::vector<const TimedBoostInfo*>;

constexpr ResourceType kCategories[] = {ResourceType::Food, ResourceType::Wood, ResourceType::Science};

std::string NameWithIcon(ResourceType type) {
    return ResourceTypeTools::GetName(type) + " " + Res::ResTypeToRichText(type) + "\n";
}
std::string Headline(std::string_view term) { return "<size=+2>" + T(term) + "</size>\n\n"; }

ProductIdType TypeOf(const GameMetaStateEntity& item) {
    return item.hasTxProductId() ? TxProductIdExt::GetIdType(item.txProductId().Data) : ProductIdType::Unknown;
}

}  // namespace

/// Two columns of text that are written anew each time they are opened.
class BoostStatsView : public engine::View {
public:
    void OnEnabled() override {
        left.clear();
        right.clear();
        Write(Contexts::sharedInstance());
        left_->SetText(left);
        right_->SetText(right);
    }

protected:
    virtual void Write(Contexts& contexts) = 0;
    std::string left, right;

private:
    engine::Ref<engine::Label> left_{this, "left"}, right_{this, "right"};
};

/// Boosters from the stash that run now. Those of one kind add up.
class ActiveBoostsStatsView final : public BoostStatsView {
private:
    void Write(Contexts& contexts) override {
        Boosters running;
        for (const GameMetaStateEntity* item :
             contexts.gameMetaState->GetGroup(GameMetaStateMatcher::ItemLinkRuntime)->GetEntities()) {
            if (TypeOf(*item) != ProductIdType::TimedBooster) continue;
            if (const TimedBoostInfo* info = TimedBoosts::GetBoostInfoFromItem(*item)) running.push_back(info);
        }
        std::ranges::stable_sort(running, std::greater(), &TimedBoostInfo::Multiplier);
        left = Column("Label/Production", running, ResourceUpgradeType::AP);
        right = Column("Label/Transport", running, ResourceUpgradeType::AT);
    }

    /// `forAll` comes before the types for food, material and science, two apart.
    static std::string Column(std::string_view term, const Boosters& running, ResourceUpgradeType forAll) {
        std::string text = Headline(term);
        int type = static_cast<int>(forAll);
        for (const ResourceType category : kCategories) {
            type += 2;
            Boosters counting = running;
            std::erase_if(counting, [&](const TimedBoostInfo* info) {
                return info->Type != forAll && static_cast<int>(info->Type) != type;
            });
            text += NameWithIcon(category) + BuildMultiplierString(counting);
            if (category != ResourceType::Science) text += "\n\n";
        }
        return text;
    }

    static std::string BuildMultiplierString(const Boosters& boosters) {
        if (boosters.empty()) return "<color=#cccccc><size=-2>" + T("Shop/Stats/NoActiveBoost") + "</size></color>";
        std::string text = "<color=#cccccc>";
        double sum = 0;
        for (const TimedBoostInfo* booster : boosters) {
            text += Format(sum == 0 ? "x{0}" : " + x{0}", booster->Multiplier);
            sum += booster->Multiplier;
        }
        return text + (boosters.size() > 1 ? Format(" = x{0}", sum) : "") + "</color>";
    }
};
const engine::Registered<ActiveBoostsStatsView> kActiveBoostsStatsView{"ActiveBoostsStatsView"};

/// Levels of the upgrades that last for ever, with what some more would bring.
class PermanentEconomyUpgradeStatsView final : public BoostStatsView {
private:
    void Write(Contexts& contexts) override {
        const auto levels = TransactionTools::GetCurrentPermaUpgradeLevels(*contexts.gameMetaState, false);
        left = Headline("Label/Production");
        right = Headline("Label/Transport");
        for (size_t i = 0; i < 3; ++i) {
            left += NameWithIcon(kCategories[i]) + Upgrade(levels[i]);
            right += NameWithIcon(kCategories[i]) + Upgrade(levels[i + 3]);
        }
    }

    static std::string Factor(int level) {
        return "x" + NumberExt::ToIdleNumShort(BalanceTools::PermanentUpgradeEconomyBoostFactor(level));
    }
    static std::string Upgrade(int level) {
        return "<color=#dddddd><nobr>" + Factor(level) + " (" + T("Label/Level") + " " + std::to_string(level) +
               ")</nobr></color>\n<color=#aaaaaa><size=-5><indent=5%>" + BuildLevelList(level) +
               "\n</indent></size></color>\n";
    }
    static std::string BuildLevelList(int startLevel) {
        std::string text;
        for (const int step : {1, 5, 20})
            text += "<nobr>" + Factor(startLevel + step) + " (" + T("Label/Lvl") + " " +
                    std::to_string(startLevel + step) + ")</nobr> ";
        return text;
    }
};
const engine::Registered<PermanentEconomyUpgradeStatsView> kPermanentEconomyUpgradeStatsView{
    "PermanentEconomyUpgradeStatsView"};

/// The bonus for the land that was owned on each map.
class PermanentEconomyUpgradeFromMapProgressStatsView final : public BoostStatsView {
private:
    void Write(Contexts& contexts) override {
        if (!contexts.gameMetaState->hasMapCampaignState()) return;
        double product = 1;
        const std::vector<int> reached = contexts.gameMetaState->mapCampaignState().Data;
        for (int map = 0; map < static_cast<int>(reached.size()); ++map) {
            const MapCampaign::Entry* const entry = BalanceTools::Data().GetMap(map);
            if (!entry) continue;
            const int tiles = reached[static_cast<size_t>(map)];
            left += T("Map/MapName", map + 1, entry->Name) +
                    Format(" ({0}/{1} <sprite name=land>)\n", tiles, entry->BuildableTiles);
            const double bonus = BalanceTools::MapBonus(contexts, map);
            const int next = BalanceTools::MapBonusTileCountNext(map, tiles);
            if (bonus == 1) {
                right += "<style=missingresource>" + T("Label/RequiresSingle") + " " + std::to_string(next) +
                         " <sprite name=land></style>\n";
                continue;
            }
            right += Format("x{0}   <size=-2>{1} <sprite name=land> ➜ x{2}</size>\n", bonus, next,
                            BalanceTools::MapBonusNext(map, tiles));
            product *= bonus;
        }
        if (product <= 1) return;
        left += T("Label/Total") + ":";
        right += " x" + NumberExt::ToIdleNum(product);
    }
};
const engine::Registered<PermanentEconomyUpgradeFromMapProgressStatsView> kMapProgressStatsView{
    "PermanentEconomyUpgradeFromMapProgressStatsView"};

/// Appears anew with each booster or upgrade that is used while the stash is open.
class StatsUpdatedInStashBadge final : public engine::View {
public:
    void OnStarted() override {
        auto& meta = *Contexts::sharedInstance().gameMetaState;
        const auto used = [this](const GameMetaStateEntity& item, int, void*) {
            const ProductIdType type = TypeOf(item);
            if (!Object().IsActive() || (type != ProductIdType::PermaUpgrade && type != ProductIdType::TimedBooster))
                return;
            badge_->SetActive(false);
            badge_->SetActive(true);
        };
        Listen(meta.GetGroup(GameMetaStateMatcher::ItemConsumed)->OnEntityAdded, used);
        Listen(meta.GetGroup(GameMetaStateMatcher::ItemLinkRuntime)->OnEntityAdded, used);
    }
    void OnEnabled() override { badge_->SetActive(false); }

private:
    engine::Ref<engine::SceneObject> badge_{this, "badge"};
};
const engine::Registered<StatsUpdatedInStashBadge> kStatsUpdatedInStashBadge{"StatsUpdatedInStashBadge"};

}  // namespace game
