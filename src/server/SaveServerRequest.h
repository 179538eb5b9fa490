#pragma once

#include "runtime/data/Value.h"
#include "runtime/net/Http.h"

#include <string>

namespace hollyfen {

// A request to the save server, which keeps a copy of each guest's save. Each request contains a save, but the server needs it
// only for the methods "save" and "check_upgrade".
struct SaveServerRequest {
    struct Answer {
        rt::Value content;
        bool isAccepted; // false if the content is an error message, or if it contains invalid player data
    };

    std::string method; // one of the save server's methods in `ServerCommands`
    rt::Value save;
    std::string gameServiceId;      // the player's id at the device's game services
    std::string socialNetwork{};    // empty: not sent
    std::string statisticsId{};     // the player's id for the statistics services; empty: not sent
    bool replacesOtherSave = false; // true: the server must store `save` even if another device has uploaded a different one

    static void logStart(const std::string& method); // must be called when a request that replaces no save is put into the queue
    rt::HttpRequest toHttpRequest() const;
    // Returns the server's answer. Throws an exception if `status` reports a failure, but the answer contains no error message.
    static Answer parseAnswer(const std::string& method, const std::string& text, int status);
};

} // namespace hollyfen
