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

std::string percentEncode(std::string_view text, std::string_view kept) {
    constexpr char digits[] = "0123456789ABCDEF";
    std::string result;
    for (const char c : text) {
        if (isUnreserved(c) || kept.find(c) != kept.npos)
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

// Shortens `text` to the part before the position `mark`. Returns the part after the character at this position.
std::string cutOffTail(std::string& text, std::size_t mark) {
    if (mark == text.npos) return {};
    const std::string rest = text.substr(mark + 1);
    text.erase(mark);
    return rest;
}

} // namespace

ParsedUrl::ParsedUrl(std::string_view url) {
    std::string rest(url);
    fragment = cutOffTail(rest, rest.find('#'));
    query = cutOffTail(rest, rest.find('?'));
    std::ranges::replace(rest, '\\', '/');
    if (const std::size_t colon = rest.find("://"); colon != rest.npos) {
        scheme = lowered(rest.substr(0, colon));
        rest.erase(0, colon + 3);
    }
    const std::size_t slash = std::min(rest.find('/'), rest.size());
    path = rest.substr(slash);
    rest.erase(slash);
    rest.erase(0, rest.rfind('@') + 1);
    port = cutOffTail(rest, rest.find(':', rest.rfind(']') + 1));
    if (port == (scheme == "https" ? "443" : "80")) port.clear();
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
    std::string address(url);
    char separator = address.find('?') == address.npos ? '?' : '&';
    for (const auto& [name, value] : variables.members())
        address += std::exchange(separator, '&') + urlEncode(name) + "=" + urlEncode(value.text());
    return address;
}

Value parseQuery(std::string_view form) {
    Value variables = Value::record();
    for (const auto part : std::views::split(form, '&')) {
        std::string name(part.begin(), part.end());
        const std::string value = cutOffTail(name, name.find('='));
        if (!name.empty()) variables.set(urlDecode(name), urlDecode(value));
    }
    return variables;
}

std::string urlEncode(std::string_view text) { return percentEncode(text, {}); }

std::string urlDecode(std::string_view text) {
    std::string result;
    for (std::size_t i = 0; i < text.size(); ++i) {
        const bool escaped =
            text[i] == '%' && i + 2 < text.size() && hexDigitValue(text[i + 1]) >= 0 && hexDigitValue(text[i + 2]) >= 0;
        if (escaped) {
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
