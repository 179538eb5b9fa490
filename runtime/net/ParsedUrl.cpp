#include "runtime/net/ParsedUrl.h"

#include "runtime/data/Value.h"
#include "runtime/net/Http.h"

#include <algorithm>
#include <ranges>

namespace rt {

namespace {

bool isUnreserved(char c) {
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '-' || c == '_' || c == '.' ||
           c == '~';
}

std::string percentEncode(std::string_view text, std::string_view allowedCharacters = {}) {
    constexpr char digits[] = "0123456789ABCDEF";
    std::string result;
    for (const char c : text) {
        if (isUnreserved(c) || allowedCharacters.find(c) != allowedCharacters.npos)
            result += c;
        else
            result += {'%', digits[static_cast<unsigned char>(c) >> 4], digits[c & 15]};
    }
    return result;
}

int hexDigitValue(char c) {
    if (c >= '0' && c <= '9') return c - '0';
    if (c >= 'a' && c <= 'f') return c - 'a' + 10;
    if (c >= 'A' && c <= 'F') return c - 'A' + 10;
    return -1;
}

std::string lowered(std::string_view text) {
    std::string lower(text);
    std::ranges::transform(lower, lower.begin(), [](char c) { return c >= 'A' && c <= 'Z' ? char(c - 'A' + 'a') : c; });
    return lower;
}

// Removes everything from the position `separator` on from `text`, and returns the part after the separator. If `separator` is
// npos, changes nothing and returns an empty text.
std::string cutOffTail(std::string& text, std::size_t separator) {
    if (separator == text.npos) return {};
    const std::string tail = text.substr(separator + 1);
    text.erase(separator);
    return tail;
}

} // namespace

// Example: https://user@example.com:8080/folder/page?a=1#top
ParsedUrl::ParsedUrl(std::string_view url) {
    std::string rest(url); // the part of the URL that is not parsed yet
    fragment = cutOffTail(rest, rest.find('#'));
    query = cutOffTail(rest, rest.find('?'));
    std::ranges::replace(rest, '\\', '/');
    constexpr std::string_view schemeEnd = "://";
    const std::size_t schemeLength = rest.find(schemeEnd);
    if (schemeLength != rest.npos) {
        scheme = lowered(rest.substr(0, schemeLength));
        rest.erase(0, schemeLength + schemeEnd.size());
    }
    const std::size_t pathStart = std::min(rest.find('/'), rest.size());
    path = rest.substr(pathStart);
    rest.erase(pathStart);
    rest.erase(0, rest.rfind('@') + 1);                     // if there is no "@", rfind() + 1 is 0, and nothing is erased
    const std::size_t ipv6AddressEnd = rest.rfind(']') + 1; // an address such as [::1] also contains colons
    port = cutOffTail(rest, rest.find(':', ipv6AddressEnd));
    const std::string_view defaultPort = scheme == "https" ? "443" : "80";
    if (port == defaultPort) port.clear();
    host = lowered(rest);
}

bool ParsedUrl::isWithin(const ParsedUrl& place) const {
    return scheme == place.scheme && host == place.host && port == place.port && path.starts_with(place.path);
}

bool ParsedUrl::isSecure() const {
    const bool isLoopback = host.starts_with("127.") && host.find_first_not_of("0123456789.") == host.npos;
    return (scheme == "https" && !host.empty()) || (scheme == "http" && (isLoopback || host == "localhost" || host == "[::1]"));
}

std::string withQuery(std::string_view url, const Value& variables) {
    std::string result(url);
    bool hasQuery = result.find('?') != result.npos;
    for (const auto& [name, value] : variables.members()) {
        result += hasQuery ? '&' : '?';
        result += urlEncode(name) + "=" + urlEncode(value.text());
        hasQuery = true;
    }
    return result;
}

Value parseQuery(std::string_view query) {
    Value variables = Value::record();
    for (const auto part : std::views::split(query, '&')) {
        const std::string_view variable(part.begin(), part.end()); // for example "a=1"
        const std::size_t nameLength = std::min(variable.find('='), variable.size());
        const std::string_view name = variable.substr(0, nameLength);
        const std::string_view value = nameLength < variable.size() ? variable.substr(nameLength + 1) : "";
        if (!name.empty()) variables.set(urlDecode(name), urlDecode(value));
    }
    return variables;
}

std::string urlEncode(std::string_view text) { return percentEncode(text); }

std::string urlDecode(std::string_view text) {
    std::string result;
    for (std::size_t i = 0; i < text.size(); ++i) {
        const bool isEscaped = // for example "%2F"
            text[i] == '%' && i + 2 < text.size() && hexDigitValue(text[i + 1]) >= 0 && hexDigitValue(text[i + 2]) >= 0;
        if (isEscaped) {
            result += static_cast<char>(hexDigitValue(text[i + 1]) * 16 + hexDigitValue(text[i + 2]));
            i += 2;
        } else {
            result += text[i] == '+' ? ' ' : text[i];
        }
    }
    return result;
}

std::string withoutQuery(std::string_view url) { return std::string(url.substr(0, url.find_first_of("?#"))); }

std::string fileUrl(std::string_view path) { return "file://" + percentEncode(path, "/"); }

} // namespace rt
