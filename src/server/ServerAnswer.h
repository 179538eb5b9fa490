#pragma once

#include "server/Connection.h"

#include <vector>

namespace hollyfen {

// The server's answer to a command that the game can also carry out itself, such as the start of a level. `askServer` passes this
// object to its callback.
struct Connection::ServerAnswer {
    rt::Value receivedData{}; // what the server has sent; absent if there is no usable answer
    bool isRefusal = false;   // true if the server has answered only with the word "error"

    bool exists() const { return receivedData.exists(); }
    // Applies the answer to the player's save and to the game. `changedData`: names of the data that the command changes, for
    // example "coins". If the answer lacks some of this data, the function ignores all of it and returns false. The caller must
    // then change the save in the same way as the server would have done. If the function throws an exception, the answer counts
    // as missing from then on.
    bool applyIfContains(const std::vector<const char*>& changedData);
    bool apply() { return applyIfContains({}); } // returns false if there is no usable answer
};

} // namespace hollyfen
