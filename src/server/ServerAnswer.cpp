#include "server/ServerAnswer.h"

#include <utility>

namespace hollyfen {

bool Connection::ServerAnswer::applyIfContains(const std::vector<const char*>& changedData) const {
    if (!exists()) return false;
    *isUsable = false; // stays false if the next line throws an exception
    const bool isApplied = applyResponseIfComplete(data, changedData);
    *isUsable = true;
    return isApplied;
}

// Sends a command to the server. Calls `onEnded` with the server's answer, or with an empty object if there is no usable answer.
void Connection::askServer(const char* command, const rt::Value& parameters, ServerAnswerHandler onEnded,
                           CommandOptions options) {
    // True as soon as the server has answered. `applyIfContains` sets this to false if it cannot apply the answer.
    const auto isUsable = std::make_shared<bool>(false);
    options.onAnswer = [onEnded, isUsable](const rt::Value& data) {
        *isUsable = true;
        onEnded({.data = data, .isUsable = isUsable});
    };
    options.onRefused = [onEnded] { onEnded({.isRefusal = true}); };
    options.onFailed = [onEnded, isUsable] {
        // An exception in `onEnded` also leads here. If the answer was usable, `onEnded` must not be called again.
        if (!*isUsable) onEnded({});
    };
    sendCommand(command, parameters, std::move(options));
}

// Like `askServer`, but checks the internet connection first. Without a connection, calls `onEnded` immediately after the check.
void Connection::askServerIfReachable(const char* command, const rt::Value& parameters, ServerAnswerHandler onEnded,
                                      CommandOptions options) {
    checkNetwork([=](bool isReachable) {
        if (isReachable)
            askServer(command, parameters, onEnded, options);
        else
            onEnded({}); // there is no answer
    });
}

} // namespace hollyfen
