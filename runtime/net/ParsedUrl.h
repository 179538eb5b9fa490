#pragma once

#include <string>
#include <string_view>

namespace rt {

class Value;

// The parts of a URL. Splits the URL as browsers do: "\" counts as "/", and text before an "@" does not belong to the host.
struct ParsedUrl {
    std::string scheme, host; // in lower case
    std::string port;         // empty: the scheme's default port
    std::string path, query, fragment;

    explicit ParsedUrl(std::string_view url);
    bool isHttpOrHttps() const { return scheme == "http" || scheme == "https"; }
    // true if scheme, host and port are the same as in `place`, and if the path starts with the path of `place`
    bool isWithin(const ParsedUrl& place) const;
    // true if nobody else can read data sent to this address, because it uses https or the server runs on this machine
    bool isSecure() const;
};

// Appends the members of the record `variables` to the URL as a percent-encoded query.
std::string withQuery(std::string_view url, const Value& variables);
// Parses a query or a fragment, such as "a=1&b=2", into a record of texts.
Value parseQuery(std::string_view query);

} // namespace rt
