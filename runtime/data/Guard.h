#pragma once

#include <functional>
#include <string>

namespace rt {

// Logs the current exception and passes it to the error handler. Call it only in a catch block. `where` names the callback.
void reportException(const std::string& where);

// Runs `call`. If it throws an exception, reports the exception and returns false.
template <class Call>
bool guarded(const char* where, Call&& call) {
    try {
        call();
        return true;
    } catch (...) {
        reportException(where);
        return false;
    }
}

// `handler` is called for each exception of a callback. `where` names the callback; `what` is the exception's message.
void setErrorHandler(std::function<void(const std::string& where, const std::string& what)> handler);

} // namespace rt
