#include "game/screens/governors/GovernorAssetProvider.h"

#include <algorithm>

#include "engine/ui/Registered.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/lib/Random.h"
#include "game/rules/governors/GovernorGeneration.h"

namespace game {
namespace {

const std::string kNoFace;

}  // namespace

void GovernorAssetProvider::OnCreated() {
    SceneSingleton::OnCreated();
    GovernorTools::Faces() = Faces;
}

const std::string& GovernorAssetProvider::GetFace(const std::string& name) const {
    const auto found = std::ranges::find(Faces, name);
    return found == Faces.end() ? kNoFace : *found;
}

const std::string& GovernorAssetProvider::GetNewFace(int seed) const {
    return Faces.empty() ? kNoFace : Faces[static_cast<size_t>(MersenneTwister(seed).Next()) % Faces.size()];
}

const std::string& GovernorAssetProvider::FaceOf(const GameMetaStateEntity& governor) const {
    const std::string& own = GetFace(governor.hasAssetId() ? governor.assetId().Id : "");
    return own.empty() ? GetNewFace(governor.txSeed().Seed) : own;
}

std::string_view ClassVariant(GovernorClass governorClass) {
    if (governorClass == GovernorClass::Food) return "food";
    return governorClass == GovernorClass::Material ? "material" : "science";
}

const engine::Registered<GovernorAssetProvider> kGovernorAssetProvider{"GovernorAssetProvider"};

}  // namespace game
