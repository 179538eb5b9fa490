#include "analytics/Collectors.h"

#include "assets/ServerConfig.h"
#include "runtime/data/Json.h"

namespace hollyfen::collectors {

rt::Value analyticsSettings() { return ServerConfig::settings()["analytics"]; }

std::string toQueryText(const rt::Value& value) { return value.isBoolean() ? rt::json::write(value) : value.text(); }

rt::HttpRequest createRequest(const std::string& address, const rt::Value& fields) {
    rt::HttpRequest request;
    request.url = address;
    request.neverLogFailures = true; // do not log failures, because the address may contain a key
    char separator = address.find('?') == address.npos ? '?' : '&';
    for (const auto& [name, value] : fields.members()) {
        if (!value.exists()) continue;
        request.url += separator + rt::urlEncode(name) + '=' + rt::urlEncode(toQueryText(value));
        separator = '&';
    }
    return request;
}

} // namespace hollyfen::collectors
