#pragma once
#include <string_view>

namespace game::SendMail {

/// Begins a mail in the player's own program.
void SendMailCrossplatform(std::string_view email, std::string_view subject, std::string_view body);

}  // namespace game::SendMail
