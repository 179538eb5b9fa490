#pragma once

#include <functional>
#include <string>

namespace rt {

// For a catch block: the present exception is logged with `where` and told to the error handler.
void reportEscaped(const std::string& where);

// Runs a callback and keeps what escapes from it away from the frame. False when something escaped.
template <class Call>
bool guarded(const char* where, Call&& call) {
    try {
        call();
        return true;
    } catch (...) {
        reportEscaped(where);
        return false;
    }
}

void setErrorHandler(std::function<void(const std::string& where, const std::string& what)> handler);

} // namespace rt
