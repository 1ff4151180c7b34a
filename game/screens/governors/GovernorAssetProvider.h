#pragma once
#include <array>
#include <string>
#include <vector>

#include "engine/base/Math.h"
#include "game/lib/Enums.h"
#include "game/lib/SceneSingleton.h"

namespace game {

class GameMetaStateEntity;

/// How governors look. A scene may bring its own.
class GovernorAssetProvider final : public SceneSingleton<GovernorAssetProvider> {
public:
    /// Pictures. A seed chooses by the place in the list, so a new face goes to its end.
    std::vector<std::string> Faces{"Face1", "Face2", "Face3", "Face4",  "Face5",  "Face6",
                                   "Face7", "Face8", "Face9", "Face10", "Face11", "Face12"};
    std::string GovernorSilhoutte = "noGovernor";
    /// Of texts about a trait, by its degree. Its ring has the same colour: the skin "trait" in the degree's variant.
    std::array<engine::Color, 5> TraitColors{engine::Color::Hex(0xDCC9B6), engine::Color::Hex(0x8CE63A),
                                             engine::Color::Hex(0x45BDDE), engine::Color::Hex(0xC79BFF),
                                             engine::Color::Hex(0xFFC93C)};

    /// Empty for a name that no face has.
    const std::string& GetFace(const std::string& name) const;
    /// The same face for a seed each time.
    const std::string& GetNewFace(int seed) const;
    /// His own face, or the one that goes with his seed.
    const std::string& FaceOf(const GameMetaStateEntity& governor) const;

    /// New governors get one of these faces.
    void OnCreated() override;
};

/// The variant in which skins show the colours of a class: "food".
std::string_view ClassVariant(GovernorClass governorClass);

}  // namespace game
