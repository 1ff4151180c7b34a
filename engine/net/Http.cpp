#include "engine/net/Http.h"

#include <curl/curl.h>
#include <ifaddrs.h>
#include <memory>
#include <net/if.h>
#include <string_view>

namespace engine {
namespace {

constexpr size_t kLargestReply = size_t{64} << 20;
constexpr long kConnectSeconds = 15;

struct Free {
    void operator()(CURL* call) const { curl_easy_cleanup(call); }
    void operator()(CURLU* address) const { curl_url_cleanup(address); }
    void operator()(curl_slist* list) const { curl_slist_free_all(list); }
};

struct Place {
    std::string scheme, host;
};

/// Read by the library that calls it, so that both mean the same host. Empty for what is no address.
Place PlaceOf(const std::string& address) {
    const std::unique_ptr<CURLU, Free> parsed(curl_url());
    if (!parsed || curl_url_set(parsed.get(), CURLUPART_URL, address.c_str(), 0) != CURLUE_OK) return {};
    const auto part = [&](CURLUPart which) {
        char* text = nullptr;
        if (curl_url_get(parsed.get(), which, &text, 0) != CURLUE_OK) return std::string();
        std::string copy = text;
        curl_free(text);
        return copy;
    };
    if (!part(CURLUPART_USER).empty() || part(CURLUPART_PATH) != "/" || !part(CURLUPART_QUERY).empty()) return {};
    return {part(CURLUPART_SCHEME), part(CURLUPART_HOST)};
}

bool IsThisMachine(std::string_view host) { return host == "localhost" || host == "127.0.0.1" || host == "[::1]"; }

size_t Receive(char* bytes, size_t, size_t count, void* target) {
    std::string& body = *static_cast<std::string*>(target);
    if (body.size() + count > kLargestReply) return 0;
    body.append(bytes, count);
    return count;
}

int GoOnUnlessStopped(void* stop, curl_off_t, curl_off_t, curl_off_t, curl_off_t) {
    return static_cast<const std::stop_token*>(stop)->stop_requested();
}

}  // namespace

bool Http::IsSafe(const Server& server) {
    const Place place = PlaceOf(server.address);
    return place.scheme == "https" || (place.scheme == "http" && IsThisMachine(place.host));
}

bool Http::IsReachable(const Server& server) {
    if (IsThisMachine(PlaceOf(server.address).host)) return true;
    ifaddrs* all = nullptr;
    if (getifaddrs(&all) != 0) return true;
    bool found = false;
    for (const ifaddrs* one = all; one && !found; one = one->ifa_next) {
        constexpr unsigned kWorks = IFF_UP | IFF_RUNNING;
        const int family = one->ifa_addr ? one->ifa_addr->sa_family : AF_UNSPEC;
        found = (family == AF_INET || family == AF_INET6) && (one->ifa_flags & (kWorks | IFF_LOOPBACK)) == kWorks;
    }
    freeifaddrs(all);
    return found;
}

Http::Reply Http::Call(const Server& server, const Request& request, const std::stop_token& stop) {
    static const CURLcode ready = curl_global_init(CURL_GLOBAL_DEFAULT);
    const std::unique_ptr<CURL, Free> call(ready == CURLE_OK ? curl_easy_init() : nullptr);
    if (!call) return {0, "No call can be made"};
    if (!IsSafe(server)) return {0, "Others could read what is sent to " + server.address};

    Reply reply;
    char problem[CURL_ERROR_SIZE] = "";
    const auto set = [&](CURLoption option, auto value) { curl_easy_setopt(call.get(), option, value); };
    const std::string address = server.address + request.path, pin = "sha256//" + server.pin;
    set(CURLOPT_URL, address.c_str());
    set(CURLOPT_PROTOCOLS_STR, "http,https");
    if (PlaceOf(server.address).scheme == "http") set(CURLOPT_PROXY, "");  // it would read all
    set(CURLOPT_NOSIGNAL, 1L);
    set(CURLOPT_CONNECTTIMEOUT, kConnectSeconds);
    set(CURLOPT_TIMEOUT_MS, static_cast<long>(request.longestSeconds * 1000));
    set(CURLOPT_ERRORBUFFER, &problem[0]);
    if (!server.pin.empty()) {  // the key says who it is, whatever its certificate says
        set(CURLOPT_PINNEDPUBLICKEY, pin.c_str());
        set(CURLOPT_SSL_VERIFYPEER, 0L);
        set(CURLOPT_SSL_VERIFYHOST, 0L);
    }
    set(CURLOPT_NOPROGRESS, 0L);
    set(CURLOPT_XFERINFOFUNCTION, &GoOnUnlessStopped);
    set(CURLOPT_XFERINFODATA, &stop);
    set(CURLOPT_WRITEFUNCTION, &Receive);
    set(CURLOPT_WRITEDATA, &reply.body);

    std::unique_ptr<curl_slist, Free> headers;
    const auto add = [&](const std::string& line) {
        headers.reset(curl_slist_append(headers.release(), line.c_str()));
    };
    add("Expect:");  // else a large body waits a second for leave
    if (request.method != "GET") {
        add("Content-Type: application/json");
        set(CURLOPT_POSTFIELDSIZE_LARGE, static_cast<curl_off_t>(request.body.size()));
        set(CURLOPT_POSTFIELDS, request.body.data());
        set(CURLOPT_CUSTOMREQUEST, request.method.c_str());
    }
    if (!request.authorization.empty()) add("Authorization: " + request.authorization);
    set(CURLOPT_HTTPHEADER, headers.get());

    const CURLcode result = curl_easy_perform(call.get());
    if (result != CURLE_OK) return {0, *problem ? problem : curl_easy_strerror(result)};
    long status = 0;
    curl_easy_getinfo(call.get(), CURLINFO_RESPONSE_CODE, &status);
    reply.status = static_cast<int>(status);
    return reply;
}

}  // namespace engine
