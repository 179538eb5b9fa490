#pragma once

#include <functional>
#include <string>

namespace rt {

// Must be called in a catch block. Logs the current exception and passes it to the error handler. `where` tells both in which
// callback the exception was thrown.
void reportEscaped(const std::string& where);

// Runs a callback. If it throws, reports the exception and returns false, so that the rest of the frame still runs.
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
