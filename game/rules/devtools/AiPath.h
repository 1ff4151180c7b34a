#pragma once
#include <string>
#include <vector>

#include "engine/base/Math.h"

namespace game {

class Schema;

/// What a scripted player of the designers goes for, one shrine after another.
struct AiTarget {
    int ShrineId = 0;
    engine::Vector2 Position;

    void Describe(Schema& d);
};

struct AiPath {
    std::string Note;
    double MinPrestige = 0;  // below that he takes another path
    std::vector<AiTarget> Path;

    void Describe(Schema& d);
};

/// The designers' file, for programs that run in the project's folder.
namespace AiPathExt {

std::vector<AiPath> LoadPathData();
/// Answers whether it could be written.
bool SavePathData(const std::vector<AiPath>& paths);

}  // namespace AiPathExt
}  // namespace game
