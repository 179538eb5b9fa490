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
        return applyResponseIfComplete(receivedData, changedData);
    } catch (...) {
        receivedData = {}; // from now on, the answer counts as missing
        throw;
    }
}

// Calls `onEnded` when a command has ended. Each callback of the command has its own copy of this object, but all copies share
// the same `answer`.
struct Connection::AnswerReceiver {
    void onAnswer(const rt::Value& data) const {
        answer->receivedData = data;
        onEnded(*answer);
    }
    // Called if there is no usable answer. Also called after `onAnswer` if an exception was thrown.
    void onFailed() const {
        if (logFailure) logFailure();
        const bool hasUsedAnswer = answer->exists(); // `onEnded` must not use the same answer twice
        if (!hasUsedAnswer) onEnded(*answer);
    }
    void onRefused() const {
        answer->isRefusal = true;
        onFailed();
    }

    ServerAnswerHandler onEnded;
    std::function<void()> logFailure;
    // Empty if the server has not answered, or if its answer could not be applied to the save.
    std::shared_ptr<ServerAnswer> answer = std::make_shared<ServerAnswer>();
};

// Sends a command to the server, for example to buy an item. Then calls `onEnded` with the server's answer. If there is no usable
// answer, calls `onEnded` with an empty answer. `onEnded` must then carry out the command itself, for example add the item to the
// player's save.
void Connection::askServer(const char* command, const rt::Value& parameters, ServerAnswerHandler onEnded,
                           CommandOptions options) {
    const AnswerReceiver receiver{.onEnded = onEnded, .logFailure = options.onFailed};
    options.onAnswer = [receiver](const rt::Value& data) { receiver.onAnswer(data); };
    options.onFailed = [receiver] { receiver.onFailed(); };   // there is no usable answer
    options.onRefused = [receiver] { receiver.onRefused(); }; // the server has answered only with the word "error"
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
