#pragma once
#include "game/lib/HexCoord.h"
#include "game/lib/OrderedMap.h"
#include "game/lib/ResourceList.h"

namespace game {

class Contexts;
struct FastforwardResultEvent;

/// What a time away has brought, in food, wood and science, by what it is for.
struct IdleProgress {
    ResourceList storage, research;
    OrderedMap<HexCoord, ResourceList> academies, villages;  // by their places

    static IdleProgress Of(Contexts& contexts, const FastforwardResultEvent& result, bool doubled);
};

}  // namespace game
