#pragma once
#include <string>

#include "engine/text/TextLayout.h"
#include "game/map/signs/MapSign.h"

namespace game {

struct ActionableCellInfo;

/// Hangs at the south corner of the player's land: a building's level, a line that grows towards the next one, and what
/// else there is to say of the place. Empty land shows no level, and nothing at all as long as there is nothing to say.
class CellLevelView final : public MapSign {
public:
    engine::Color UpgradeArrowColorNormal, UpgradeArrowColorNextTier;

    /// Answers whether the text is another than before.
    bool SetLevel(std::string_view level);
    enum class Kind { EmptyLand, Building, Castle };
    void SetKind(Kind kind);
    void SetAffectedByVillage(bool isAffected);
    /// None when nothing can be done with the cell.
    void SetInfo(const ActionableCellInfo* info);
    enum class Boost { None, Ready, Running };
    void SetBoost(Boost boost);

protected:
    float AlphaFor(const engine::Camera& camera) const override;
    void Paint(engine::Painter& painter) override;

private:
    enum class Arrow { None, Normal, NextTier };
    struct Signs {
        Kind kind = Kind::Building;
        Boost boost = Boost::None;
        Arrow arrow = Arrow::None;
        bool village = false, addToVillage = false, remoteVillage = false;
        int payable = 0;  // steps of the line
        friend bool operator==(const Signs&, const Signs&) = default;
    };

    void Show(const Signs& signs);

    engine::TextLayout level_;
    Signs signs_;
};

}  // namespace game
