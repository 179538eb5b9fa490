#pragma once

#include <functional>
#include <string>

namespace rt {

// Must be called in a catch block. Logs the current exception and passes it to the error handler. `where` names the callback that
// has thrown the exception.
void reportException(const std::string& where);

// Runs a callback. If the callback throws an exception, reports it and returns false, so that the rest of the game step still
// runs.
template <class Call>
bool runGuarded(const char* where, Call&& call) {
    try {
        call();
        return true;
    } catch (...) {
        reportException(where);
        return false;
    }
}

// Sets the function that is called for every exception thrown by a callback. `where` names the callback, and `what` is the
// exception's message.
void setErrorHandler(std::function<void(const std::string& where, const std::string& what)> handler);

} // namespace rt
