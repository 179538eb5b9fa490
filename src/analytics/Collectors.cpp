#include "analytics/Collectors.h"

#include "assets/ServerConfig.h"
#include "runtime/data/Json.h"

namespace hollyfen::collectors {

rt::Value analyticsSettings() { return ServerConfig::settings()["analytics"]; }

std::string toQueryText(const rt::Value& value) { return value.isBoolean() ? rt::json::write(value) : value.text(); }

// Creates a request that sends data to a statistics service. The data becomes a part of the URL. For example, the address
// "https://host/page" and the fields {a: 1, b: 2} result in "https://host/page?a=1&b=2".
rt::HttpRequest createRequest(const std::string& address, const rt::Value& fields) {
    rt::HttpRequest request;
    request.url = address;
    request.neverLogFailures = true; // do not log failures, because the address may contain a key

    // Add the fields to the URL. Leave out fields without a value. A "?" comes before the first field, and a "&" before each
    // other field.
    char separator = address.find('?') == address.npos ? '?' : '&';
    for (const auto& [name, value] : fields.members()) {
        if (!value.exists()) continue;
        request.url += separator + rt::urlEncode(name) + '=' + rt::urlEncode(toQueryText(value));
        separator = '&';
    }
    return request;
}

} // namespace hollyfen::collectors
