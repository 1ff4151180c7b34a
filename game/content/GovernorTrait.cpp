#include "game/content/GovernorTrait.h"

#include <algorithm>

#include "game/lib/MathTools.h"
#include "game/lib/Schema.h"

namespace game {

float GovernorTrait::GetMin() const { return static_cast<float>(std::max(MathTools::Round(Min, 0.1), 1.1)); }
float GovernorTrait::GetMax() const { return static_cast<float>(MathTools::Round(Max, 0.1)); }

void GovernorTrait::Describe(Schema& d) {
    d("Min", Min);
    d("Median", Median);
    d("Max", Max);
    d("MapTier", MapTier);
    d("Effect", Effect);
    d("Tf", TerrainFilter);
    d("Bf", BuildingFilter);
}

}  // namespace game
