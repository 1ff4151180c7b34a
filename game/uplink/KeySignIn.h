#pragma once
#include <string>
#include <string_view>

#include "game/uplink/SignInService.h"

namespace game {

/// The player signs in with a key: the secret of one of his machines. One line holds it and the server that keeps his
/// games, "KEY@https://host:port#PIN", and is all that another machine needs. Without a key nobody is signed in, and
/// nobody is asked.
class KeySignIn final : public SignInService {
public:
    /// This machine's line, for the others; empty without a server, since nobody else reaches the backend in the game.
    static std::string Line();
    static bool IsLine(std::string_view text);
    /// The next sign-in uses this line. Answers whether it is one.
    static bool Offer(std::string_view line);

    void Authenticate(bool silent, Result result) override;
    void SignOut() override { signedIn_ = false; }
    /// The backend that was used before the sign-in comes back, too.
    void Forget() override;
    bool IsSignedIn() const override { return signedIn_; }
    std::string UserId() const override;
    std::string ServerAuthCode() const override;
    void RenewServerAuthCode(std::function<void()> done) override { done(); }

private:
    bool signedIn_ = false;
};

}  // namespace game
