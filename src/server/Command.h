#pragma once

#include "runtime/net/Http.h"
#include "server/Connection.h"
#include "server/KnownSave.h"
#include "social/PellSocApi.h"

#include <functional>
#include <string>

namespace hollyfen {

// A command that was passed to `Connection::sendCommand`. A command takes up to three requests, see `Step`.
//
// Each request is written as late as possible, because answers to earlier commands can change the save.
//
// Two members of the save describe what the server knows:
//
//   lostNetOnSoc      True if the server may not know all changes in the save. Not used for guests.
//   known_to_server   The player's data that the server had last, see `KnownSave::readFrom`.
struct Connection::Command {
    explicit Command(std::string command, const rt::Value& parameters = {}, Outcome outcome = {});
    rt::HttpRequest write();
    // Handles the answer to a request. Returns false if the command needs another request from `write`.
    bool read(const std::string& body, int status);
    void fail(); // must be called if there is no usable answer
    // Counts an answer without the player's data. Returns true from the third such answer in a row.
    static bool countSilentAnswer();
    bool mustEnd() const { return bool(outcome_.failed); }
    // Must be called as soon as the connection for the request is open.
    void sent() const {
        if (step_ == Step::Execute && outcome_.sent) outcome_.sent();
    }

    const std::string name;

private:
    // The requests of a command, in this order. Often, only `Execute` is needed.
    enum class Step {
        None,
        Ask,      // sends the command "up" to get the player's data, which the game merges with the save
        SendSave, // sends the command "up" to upload the merged save
        Execute   // sends the actual command
    };

    bool isGuest() const { return network_ == PellSocApi::NO; }
    void checkAccount() const;
    Step nextStep(bool isUnheard) const;
    KnownSave knownToServer(const rt::Value& save) const;
    bool take(rt::Value news);
    KnownSave knownBefore(const rt::Value& news, bool hasTaken) const;
    void restoreKnownState();
    void refuse();
    void end(const std::function<void()>& call);

    const rt::Value parameters_;
    const Outcome outcome_;
    const std::string network_;
    Step step_ = Step::None;
    // The data that the server has, or gets with `SendSave`. Empty: unknown.
    KnownSave known_;
    // The value of `known_to_server` at the beginning of `write`.
    KnownSave keptBefore_;
    // The value of `localAnswers` when the last request was written.
    int localAnswersBefore_ = 0;
};

} // namespace hollyfen
