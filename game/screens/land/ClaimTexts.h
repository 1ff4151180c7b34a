#pragma once
#include <string>

#include "game/lib/ResourceList.h"

namespace game {

class Contexts;
class GameEntity;

/// What a tile costs and what still keeps the player from it, as its panel and its sign on the map say it.
namespace ClaimTexts {

/// Seconds until the claim can be paid, at the rates of now: 0 when it can be, -1 when nobody knows, NaN or infinite
/// when never.
double Eta(Contexts& contexts, const ResourceList& cost);

/// "1.2K[Food]  300[Science]", with what is missing marked; empty when there is nothing to pay.
std::string Cost(const ResourceList& cost, const ResourceList& available);

/// All lines of the panel. `allowed` is what the rules say of a settlement there.
std::string Describe(Contexts& contexts, const GameEntity& cell, const ResourceList& cost);

}  // namespace ClaimTexts
}  // namespace game
