#pragma once
#include <functional>
#include <memory>
#include <string>

namespace game {

/// Signs the player in and tells the code that proves who he is. Used by the main thread alone.
class SignInService {
public:
    using Result = std::function<void(bool success, const std::string& error)>;
    virtual ~SignInService() = default;

    /// A silent one asks the player nothing. An error that contains "canceled" means that he does not want to.
    virtual void Authenticate(bool silent, Result result) = 0;
    /// Until the next Authenticate.
    virtual void SignOut() = 0;
    /// The player does not want to be signed in any more.
    virtual void Forget() = 0;
    virtual bool IsSignedIn() const = 0;
    virtual std::string UserId() const = 0;
    /// Empty without one.
    virtual std::string ServerAuthCode() const = 0;
    /// The code does not work: the service is to get another one, and calls back from any thread.
    virtual void RenewServerAuthCode(std::function<void()> done) = 0;

    /// With the player's key (KeySignIn), unless a test has put another one in its place.
    static std::unique_ptr<SignInService>& Current();
};

}  // namespace game
