// What components can do, as their tables declare it. What needs the rules or the world stands with these instead.
#include <charconv>
#include <limits>

#include "game/entities/GameMetaStateComponents.h"

namespace game {

int GovernorTraits::GetTier() const { return static_cast<int>(Roll.size()) - 2; }

bool TxCp::IsNoop() const { return TxStartId == std::numeric_limits<int>::max(); }

int TxContentVersion::GetContentIdValue() const {
    int value = -1;
    const char* const end = ContentId.data() + ContentId.size();
    const auto [stop, error] = std::from_chars(ContentId.data(), end, value);
    return error == std::errc() && stop == end ? value : -1;
}

}  // namespace game
