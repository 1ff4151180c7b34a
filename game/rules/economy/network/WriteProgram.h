#pragma once
#include "game/rules/economy/network/EconomyNetwork.h"

namespace game {

class LinearProgram;

/// What the program of a network is to find out.
struct ProgramTask {
    bool withBacklog = false;                // stocks are delivered too
    bool maximizeProductionSurplus = false;  // for time away: producers fill their own stores
    float intervalSeconds = 0;               // the time for which stocks and free space must last
    const EconomyNetwork* withoutBacklog =
        nullptr;  // the same buildings, solved without backlog: most of it is to stay
};

/// Writes a linear program that decides all flows of the network, and its variants.
void WriteProgram(Contexts& contexts, const ProgramTask& task, EconomyNetwork& network, LinearProgram& program);

}  // namespace game
