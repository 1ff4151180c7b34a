#include "game/services/SendMail.h"

#include "engine/device/OpenLink.h"

namespace game {

void SendMail::SendMailCrossplatform(std::string_view email, std::string_view subject, std::string_view body) {
    engine::OpenLink("mailto:" + std::string(email) + "?subject=" + engine::EscapeForLink(subject) +
                     "&body=" + engine::EscapeForLink(body));
}

}  // namespace game
