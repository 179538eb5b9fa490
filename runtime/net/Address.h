#pragma once

#include <string>
#include <string_view>

namespace rt {

class Value;

// A URL, split into parts as browsers do it: "\" counts as "/", and text before an "@" does not belong to the host.
struct Address {
    std::string scheme, host; // in lower case
    std::string port;         // empty: the scheme's default port
    std::string path, query, fragment;

    explicit Address(std::string_view url);
    bool isWebPage() const { return scheme == "http" || scheme == "https"; }
    bool liesAt(const Address& place) const; // true: same scheme, host and port, and the path starts with that of `place`
    bool keepsSecrets() const;               // true: nobody else can read the traffic (https, or a server on this machine)
};

std::string withQuery(std::string_view url, const Value& variables); // appends the members of a record as a percent-encoded query
Value variablesOf(std::string_view form);                            // parses a query or a fragment into a record of strings

} // namespace rt
