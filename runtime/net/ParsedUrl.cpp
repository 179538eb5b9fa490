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

// Replaces special characters, so that the text can be a part of a URL. For example, "a b" becomes "a%20b". Letters, digits,
// "-_.~" and the characters in `allowedCharacters` stay as they are.
std::string percentEncode(std::string_view text, std::string_view allowedCharacters = {}) {
    constexpr char digits[] = "0123456789ABCDEF";
    std::string result;
    for (const char c : text) {
        // Replace a special character by a "%" and two hexadecimal digits, which are the character's code.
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

std::string toLowerCase(std::string_view text) {
    std::string lower(text);
    std::ranges::transform(lower, lower.begin(), [](char c) { return c >= 'A' && c <= 'Z' ? char(c - 'A' + 'a') : c; });
    return lower;
}

} // namespace

// Splits a URL into its parts. The comments below show the parts of this example:
// https://user@example.com:8080/folder/page?a=1#top
// Each step removes its part from `rest`, so the order of the steps matters.
ParsedUrl::ParsedUrl(std::string_view url) {
    std::string rest(url); // the part of the URL that is not parsed yet

    // Removes the separator and everything after it from `rest`. Returns the text after the separator, or "" if it is missing.
    const auto cutOffTextAfter = [&rest](char separator, std::size_t searchStart = 0) -> std::string {
        const std::size_t position = rest.find(separator, searchStart);
        if (position == rest.npos) return {};
        const std::string text = rest.substr(position + 1);
        rest.erase(position);
        return text;
    };

    // The end of the URL: the fragment "top" and the query "a=1".
    fragment = cutOffTextAfter('#');
    query = cutOffTextAfter('?');

    // The scheme "https". Like browsers, accept "\" instead of "/".
    std::ranges::replace(rest, '\\', '/');
    constexpr std::string_view schemeEnd = "://";
    const std::size_t schemeLength = rest.find(schemeEnd);
    if (schemeLength != rest.npos) {
        scheme = toLowerCase(rest.substr(0, schemeLength));
        rest.erase(0, schemeLength + schemeEnd.size());
    }

    // The path "/folder/page" begins at the next slash.
    const std::size_t pathStart = std::min(rest.find('/'), rest.size());
    path = rest.substr(pathStart);
    rest.erase(pathStart);

    // Remove the user's name "user@". It is not needed.
    const std::size_t userEnd = rest.rfind('@');
    if (userEnd != rest.npos) rest.erase(0, userEnd + 1);

    // The port "8080" follows after a colon. An IPv6 address such as [::1] also contains colons. So search for the colon only
    // after the closing bracket.
    const std::size_t bracket = rest.rfind(']');
    port = cutOffTextAfter(':', bracket == rest.npos ? 0 : bracket);

    // Leave out the port if it is the usual port of the scheme.
    const std::string_view defaultPort = scheme == "https" ? "443" : "80";
    if (port == defaultPort) port.clear();

    // Only the host "example.com" is left.
    host = toLowerCase(rest);
}

bool ParsedUrl::isWithin(const ParsedUrl& place) const {
    return scheme == place.scheme && host == place.host && port == place.port && path.starts_with(place.path);
}

bool ParsedUrl::isSecure() const {
    const bool isLoopback = host.starts_with("127.") && host.find_first_not_of("0123456789.") == host.npos;
    return (scheme == "https" && !host.empty()) || (scheme == "http" && (isLoopback || host == "localhost" || host == "[::1]"));
}

// Adds variables to the end of a URL. For example, the URL "https://host/page" and the variables {a: 1, b: 2} result in
// "https://host/page?a=1&b=2".
std::string withQuery(std::string_view url, const Value& variables) {
    std::string result(url);
    bool hasQuery = result.find('?') != result.npos;
    for (const auto& [name, value] : variables.members()) {
        result += hasQuery ? '&' : '?'; // a "?" comes before the first variable, and a "&" before each other variable
        result += urlEncode(name) + "=" + urlEncode(value.text());
        hasQuery = true;
    }
    return result;
}

// Reads the variables at the end of a URL. For example, "a=1&b=2" becomes the record {a: "1", b: "2"}. After a login on a web
// page, the game reads the result of the login in this way.
Value parseQuery(std::string_view query) {
    Value variables = Value::record();
    for (const auto part : std::views::split(query, '&')) {
        const std::string_view variable(part.begin(), part.end()); // for example "a=1"
        // The name ends at the "=". If there is no "=", the variable has an empty value.
        const std::size_t nameLength = std::min(variable.find('='), variable.size());
        const std::string_view name = variable.substr(0, nameLength);
        const std::string_view value = nameLength < variable.size() ? variable.substr(nameLength + 1) : "";
        if (!name.empty()) variables.set(urlDecode(name), urlDecode(value));
    }
    return variables;
}

std::string urlEncode(std::string_view text) { return percentEncode(text); }

// Converts a part of a URL back to normal text. For example, "a%20b" and "a+b" both become "a b".
std::string urlDecode(std::string_view text) {
    std::string result;
    for (std::size_t i = 0; i < text.size(); ++i) {
        // True if a "%" and two hexadecimal digits begin here, for example "%20". The digits are the code of a character.
        const bool isEscaped =
            text[i] == '%' && i + 2 < text.size() && hexDigitValue(text[i + 1]) >= 0 && hexDigitValue(text[i + 2]) >= 0;
        if (isEscaped) {
            result += static_cast<char>(hexDigitValue(text[i + 1]) * 16 + hexDigitValue(text[i + 2]));
            i += 2; // skip the two digits
        } else {
            result += text[i] == '+' ? ' ' : text[i];
        }
    }
    return result;
}

std::string withoutQuery(std::string_view url) { return std::string(url.substr(0, url.find_first_of("?#"))); }

std::string fileUrl(std::string_view path) { return "file://" + percentEncode(path, "/"); }

} // namespace rt
