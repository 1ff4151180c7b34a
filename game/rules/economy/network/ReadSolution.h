#pragma once

namespace game {

class EconomyNetwork;
class LinearProgram;

/// Takes the flows of the network from the last solution of its program.
void ReadSolution(const LinearProgram& program, bool withBacklog, EconomyNetwork& network);

}  // namespace game
