#pragma once
#include <stop_token>
#include <string>

namespace engine::Http {

struct Server {
    std::string address;  // "https://host:port"
    std::string pin;      // the SHA-256 of its public key in Base64; empty: a certificate that the system trusts
};

struct Request {
    std::string method = "PUT";
    std::string path;
    std::string authorization;  // the header of that name
    std::string body;           // JSON
    double longestSeconds = 30;
};

struct Reply {
    int status = 0;    // 0: there was no answer, and the body says why
    std::string body;  // at most 64 MB
};

/// Whether texts sent there can be read by that server alone: HTTPS, or a server on this machine.
bool IsSafe(const Server& server);
/// Whether the machine has any network that could lead there.
bool IsReachable(const Server& server);

/// Waits for the answer. Any thread may call, several at once; asked to stop, the call ends at once. Follows no
/// redirection, and tells a server that is not safe nothing.
Reply Call(const Server& server, const Request& request, const std::stop_token& stop = {});

}  // namespace engine::Http
