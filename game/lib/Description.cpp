#include "game/lib/Description.h"

#include <stdexcept>

namespace game {

Description& Description::Class(std::string_view tag) {
    class_ = tag;
    return *this;
}

Description& Description::Version(std::string_view version) {
    version_ = version;
    return *this;
}

Description::Member& Description::Add(std::string_view key, const void* member, const Codec& codec) {
    const auto offset = static_cast<size_t>(static_cast<const char*>(member) - model_);
    return members_.emplace_back(Member{std::string(key), offset, &codec});
}

void Description::CheckType(const std::type_info& type) const {
    if (*type_ != type) throw std::logic_error(std::string("This describes another class than ") + type.name());
}

}  // namespace game
