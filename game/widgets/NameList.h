#pragma once
#include <string>
#include <string_view>
#include <vector>

namespace game {

/// Names in a template, one after another: `RandomImage("carrot, bread")`.
struct NameList {
    std::vector<std::string> names;
};
bool FromText(std::string_view text, NameList& list);

}  // namespace game
