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

// Sends a command to the server, for example to buy an item. Then calls `onEnded`:
// - The server has answered: `onEnded` gets the answer.
// - The server has not answered: `onEnded` gets an empty answer, and must carry out the command itself. For example, it adds the
//   item to the player's save.
// - The server has refused the command: `onEnded` gets an empty answer with `isRefusal`.
// - An exception prevents the game from applying the answer: `onEnded` is called twice, first with this answer, and then with an
//   empty one.
void Connection::askServer(const char* command, const rt::Value& parameters, ServerAnswerHandler onEnded,
                           CommandOptions options) {
    // The three functions below share this object. It is empty until the server has answered.
    const auto answer = std::make_shared<ServerAnswer>();

    // Called when the server has answered. `onEnded` calls `answer->apply()`. If the game cannot apply the answer, this call
    // empties the answer and throws an exception. Because of the exception, `failed` is called too.
    const auto answered = [onEnded, answer](const rt::Value& data) {
        answer->data = data;
        onEnded(*answer);
    };

    // Called if the server has not answered, or if the function above has thrown an exception. If the answer is not empty,
    // `onEnded` has already used it, and must not be called again.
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

    // Send the command with these three functions.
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
