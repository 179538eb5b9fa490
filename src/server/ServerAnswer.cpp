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

// Sends a command to the server, for example to buy an item. Then calls `onEnded` with the server's answer. If the server does
// not answer, `onEnded` gets an empty answer, and must carry out the command itself.
void Connection::askServer(const char* command, const rt::Value& parameters, ServerAnswerHandler onEnded,
                           CommandOptions options) {
    // The three functions below share this object. It is empty until the server has answered.
    const auto answer = std::make_shared<ServerAnswer>();

    // Called when the server has answered.
    const auto answered = [onEnded, answer](const rt::Value& data) {
        answer->data = data;
        onEnded(*answer);
    };

    // Called if the server has not answered. Also called if `onEnded` has thrown an exception in the function above. If the game
    // could not apply the answer, the answer is empty again, and `onEnded` is called a second time.
    const auto failed = [onEnded, answer, logFailure = options.onFailed] {
        if (logFailure) logFailure();
        const bool hasUsableAnswer = answer->exists();
        if (!hasUsableAnswer) onEnded(*answer);
    };

    // Called if the server has refused the command.
    const auto refused = [answer, failed] {
        answer->isRefusal = true;
        failed();
    };

    options.onAnswer = answered;
    options.onFailed = failed;
    options.onRefused = refused;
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
