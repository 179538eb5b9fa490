#include "runtime/data/Guard.h"

#include "runtime/data/Log.h"

#include <exception>

namespace rt {
namespace {

std::function<void(const std::string&, const std::string&)>& errorHandler() {
    static std::function<void(const std::string&, const std::string&)> handler;
    return handler;
}

std::string currentExceptionText() {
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

void reportException(const std::string& where) {
    const std::string what = currentExceptionText();
    log::error("{}: {}", where, what);
    const auto handler = errorHandler(); // a copy, because the handler may call setErrorHandler()
    if (!handler) return;
    try {
        handler(where, what);
    } catch (...) {
        log::error("error handler: {}", currentExceptionText());
    }
}

void setErrorHandler(std::function<void(const std::string&, const std::string&)> handler) { errorHandler() = std::move(handler); }

} // namespace rt
