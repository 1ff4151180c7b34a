#pragma once
#include <optional>
#include <string>
#include <string_view>

#include "backend/service/Store.h"
#include "engine/time/DateTime.h"

namespace backend {

/// What a player shows in place of his secret, as a JSON Web Token: who he is, signed, and for how long. Nothing is
/// kept of it.
struct Ticket {
    enum class Use { Identity, Calls };

    Use use{};
    std::string identity;
    engine::DateTimeOffset end;

    std::string Write(const Store::Tables& tables) const;
    /// None for one that this backend has not written. It may have ended.
    static std::optional<Ticket> Read(const Store::Tables& tables, std::string_view text);
};

}  // namespace backend
