#include "server/ServerAnswer.h"

#include <memory>
#include <utility>

namespace hollyfen {

// Called when the server has answered a command, for example to start a level. Copies the answer's data into the player's save.
// `changedData` lists what the command changes, for example "life". Returns false if the answer lacks some of this data. The
// caller must then change the save itself.
bool Connection::ServerAnswer::applyIfContains(const std::vector<const char*>& changedData) {
    if (!exists()) return false; // there is no answer
    try {
        return applyResponseIfComplete(data, changedData);
    } catch (...) {
        // The game cannot use this answer. Delete it, so that `exists()` returns false from now on.
        data = {};
        throw;
    }
}

// Sends a command to the server, for example to buy an item. Then calls `onEnded` with the server's answer. If there is no usable
// answer, calls `onEnded` with an empty answer. `onEnded` must then carry out the command itself, for example add the item to the
// player's save.
void Connection::askServer(const char* command, const rt::Value& parameters, ServerAnswerHandler onEnded,
                           CommandOptions options) {
    const auto answer = std::make_shared<ServerAnswer>(); // empty until the server has answered

    // Called when the server has answered. `onEnded` applies the answer. If this is not possible, `onEnded` empties `answer` and
    // throws an exception. The command then fails, and the next function is called.
    options.onAnswer = [onEnded, answer](const rt::Value& data) {
        answer->data = data;
        onEnded(*answer);
    };

    // Called if the command has failed, or if the server has refused it.
    const auto failed = [onEnded, answer, logFailure = options.onFailed] {
        if (logFailure) logFailure();
        const bool isAnswerEmpty = !answer->exists(); // otherwise `onEnded` has already used the answer
        if (isAnswerEmpty) onEnded(*answer);
    };
    options.onFailed = failed;

    options.onRefused = [answer, failed] {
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
