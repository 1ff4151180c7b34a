#pragma once
#include <memory>

#include "game/entities/Systems.h"

namespace game {

class Contexts;
class FreezableFeature;

/// The tree that all of the game's logic runs as.
namespace SystemTree {

struct Options {
    bool simulationOnly = false;   // without whatever only serves the presentation
    bool loadSaveEnabled = true;   // else every tree begins a new world
    bool useDebugSystems = false;  // every group measures how long its systems take
};

/// Filled, not yet initialised.
std::unique_ptr<Feature> Create(Contexts& contexts, const Options& options = {});

/// The systems that the solver's thread runs over its own contexts.
std::unique_ptr<FreezableFeature> CreateForSolver(Contexts& contexts);

}  // namespace SystemTree
}  // namespace game
