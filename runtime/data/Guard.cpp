#include "runtime/data/Guard.h"

#include "runtime/data/Log.h"

#include <exception>

namespace rt {
namespace {

std::function<void(const std::string&, const std::string&)>& errorHandler() {
    static std::function<void(const std::string&, const std::string&)> handler;
    return handler;
}

// Called in a catch block. Returns the message of the exception that was caught.
std::string currentExceptionText() {
    // Throw the same exception again, to find out its type.
    try {
        throw;
    } catch (const std::exception& error) {
        return error.what();
    } catch (const std::string& text) {
        return text;
    } catch (const char* text) {
        return text;
    } catch (...) {
        return "unknown exception";
    }
}

} // namespace

// Called in a catch block when a callback of the game has thrown an exception. Logs the exception and passes it to the game's
// error handler. `where` is the name of the callback.
void reportException(const std::string& where) {
    const std::string what = currentExceptionText();
    log::error("{}: {}", where, what);

    // Call the error handler, if the game has set one.
    const auto handler = errorHandler(); // a copy, because the handler may call setErrorHandler()
    if (!handler) return;
    try {
        handler(where, what);
    } catch (...) { // do not call the handler again, but only log its own exception
        log::error("error handler: {}", currentExceptionText());
    }
}

void setErrorHandler(std::function<void(const std::string&, const std::string&)> handler) { errorHandler() = std::move(handler); }

} // namespace rt
