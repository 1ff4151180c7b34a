#pragma once
#include <functional>
#include <memory>
#include <stop_token>
#include <string>
#include <string_view>

namespace engine {

/// Takes commands from a browser on this machine, for developers. Only who knows the token is answered, and no page of
/// another origin can speak through the browser of somebody who does.
class CommandServer {
public:
    /// Answers a line with lines. Threads of the server call it; when the program ends it should come back soon.
    using Command = std::function<std::string(const std::string& line, const std::stop_token& stop)>;

    /// Serves until the program ends, at any port that is free. Throws when there is none.
    static CommandServer Open(const std::string& token, std::string page, Command command);

    /// Where the page is, with the token.
    const std::string& Address() const { return address_; }
    int Port() const { return port_; }

private:
    CommandServer(int port, std::string address) : port_(port), address_(std::move(address)) {}
    int port_;
    std::string address_;
};

}  // namespace engine
