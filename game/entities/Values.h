#pragma once
// What the members of components are made of.
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <tuple>
#include <utility>
#include <variant>
#include <vector>

#include "engine/base/Handle.h"
#include "engine/base/Math.h"
#include "engine/time/DateTime.h"
#include "engine/time/Routine.h"
#include "game/entities/framework/Entity.h"
#include "game/lib/Enums.h"
#include "game/lib/Grid2.h"
#include "game/lib/HexCoord.h"
#include "game/lib/OrderedMap.h"
#include "game/lib/ResourceList.h"

namespace engine {
class SceneObject;
}

namespace game {

class MyGridMap;
class Schema;
template <class E>
class Group;

using AnyValue = std::variant<bool, int32_t, int64_t, float, double, std::string>;

}  // namespace game
