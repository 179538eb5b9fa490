#pragma once

#include <functional>
#include <string>

namespace rt {

// Runs a callback and keeps what escapes from it away from the frame: it is logged with `where` and told to the error handler.
// False when something escaped.
bool guarded(const char* where, const std::function<void()>& call);
void setErrorHandler(std::function<void(const std::string& where, const std::string& what)> handler);

} // namespace rt
