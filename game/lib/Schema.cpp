#include "game/lib/Schema.h"

#include <stdexcept>

namespace game {

Schema Schema::OfFlag(std::string_view tag, std::string_view version) {
    Schema schema(typeid(void), nullptr);
    schema.Class(tag).Version(version);
    return schema;
}

Schema& Schema::Class(std::string_view tag) {
    class_ = tag;
    return *this;
}

Schema& Schema::Version(std::string_view version) {
    version_ = version;
    return *this;
}

Schema::Member& Schema::Add(std::string_view key, const void* member, const Codec& codec) {
    const auto offset = static_cast<size_t>(static_cast<const char*>(member) - model_);
    return members_.emplace_back(Member{std::string(key), offset, &codec});
}

void Schema::CheckType(const std::type_info& type) const {
    if (*type_ != type) throw std::logic_error(std::string("This describes another class than ") + type.name());
}

}  // namespace game
