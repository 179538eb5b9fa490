#include "server/ServerAnswer.h"

#include <memory>
#include <utility>

namespace hollyfen {

bool Connection::ServerAnswer::applyIfContains(const std::vector<const char*>& changedData) {
    if (!exists()) return false;
    try {
        return applyResponseIfComplete(data, changedData);
    } catch (...) {
        data = {}; // the answer counts as missing, so `askServer` calls its callback again with an empty answer
        throw;
    }
}

// Sends a command to the server, and then calls `onEnded` with the server's answer. If there is no usable answer, `onEnded` gets
// an empty answer. The game must then carry out the command itself.
void Connection::askServer(const char* command, const rt::Value& parameters, ServerAnswerHandler onEnded,
                           CommandOptions options) {
    const auto answer = std::make_shared<ServerAnswer>(); // empty until the server has answered
    options.onAnswer = [onEnded, answer](const rt::Value& data) {
        answer->data = data;
        onEnded(*answer);
    };
    options.onFailed = [onEnded, answer, logFailure = options.onFailed] {
        if (logFailure) logFailure();
        const bool wasAnswerHandled = answer->exists(); // a command can also fail after its answer
        if (!wasAnswerHandled) onEnded(*answer);
    };
    options.onRefused = [answer, failed = options.onFailed] {
        answer->isRefusal = true;
        failed();
    };
    sendCommand(command, parameters, std::move(options));
}

// Like `askServer`, but checks the internet connection first. Without a connection, calls `onEnded` immediately after the check.
void Connection::askServerIfReachable(const char* command, const rt::Value& parameters, ServerAnswerHandler onEnded,
                                      CommandOptions options) {
    checkNetwork([=](bool isReachable) {
        if (isReachable) return askServer(command, parameters, onEnded, options);
        ServerAnswer noAnswer;
        onEnded(noAnswer);
    });
}

} // namespace hollyfen
