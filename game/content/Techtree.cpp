/*
 * Gives research entries the name shown to the player and lists the fields of the research data
 * for the schema. Each Describe pairs a key with a reference to the field, so a field left out
 * there is unknown to the schema.
 */
#include "game/content/Techtree.h"

#include "game/lib/BuildingTypeTools.h"
#include "game/lib/Schema.h"
#include "game/lib/StringExt.h"
#include "game/lib/Text.h"

namespace game {

std::string TechtreeEntry::Name(const std::string& techId) const {
    const bool isBuilding = Type == TechType::Generator || Type == TechType::Transport || Type == TechType::Refinery ||
                            Type == TechType::Infrastructure;
    // These two take their name from the tech id, like research that is not about a building.
    if (isBuilding && Building != BuildingType::Castle && Building != BuildingType::TradingPost) {
        return BuildingTypeTools::GetName(Building);
    }
    // The text key is the id with slashes for dots: "a.b" is looked up as "a/b".
    return T(StringExt::ReplaceAll(techId, ".", "/"));
}

void TechtreeEntry::Describe(Schema& d) {
    d.Version("1");
    d("Type", Type);
    d("Subtree", Subtree);
    d("Building", Building);
    d("Terrain", Terrain);
    d("Cost", Cost);
    d("AmountUnlock", AmountUnlock);
    d("LevelUnlock", LevelUnlock);
    d("Prereq", Prereq);
    d("PrereqLvl", PrereqLvl);
    d("Tier", Tier);
}

void Techtree::Describe(Schema& d) {
    d.Version("1");
    d("Data", Data);
}

void TechtreeBasicUpgradeData::Entry::Describe(Schema& d) {
    d.Version("1");
    d("Cost", Cost);
    d("Multiplier", Multiplier);
}

void TechtreeBasicUpgradeData::Describe(Schema& d) {
    d.Version("1");
    d("Data", Data);
}

}  // namespace game
