#pragma once

#include <string>
#include <string_view>

namespace rt {

class Value;

// An address as a browser reads it: "\" counts as "/", and what stands before an "@" names no host.
struct Address {
    std::string scheme, host; // in lower case
    std::string port;         // empty: that of the scheme
    std::string path, query, fragment;

    explicit Address(std::string_view url);
    bool isWebPage() const { return scheme == "http" || scheme == "https"; }
    bool liesAt(const Address& place) const; // same scheme, host and port, and the path begins with its path
    bool keepsSecrets() const;               // nobody on the way can read along: https, or this machine
};

std::string withQuery(std::string_view url, const Value& variables); // a record, in its order; all is percent-encoded
Value variablesOf(std::string_view form);                            // of a query or a fragment, as texts

} // namespace rt
