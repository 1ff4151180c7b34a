#pragma once

namespace game {

class QuestEntity;

/// The order in which goals are listed: by the bytes of their ids. What has no id comes first.
struct QuestIdComparer {
    bool operator()(const QuestEntity* first, const QuestEntity* second) const;
};

}  // namespace game
