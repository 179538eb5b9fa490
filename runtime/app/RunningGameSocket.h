#pragma once

#include <optional>
#include <string>
#include <vector>

namespace rt {

// Passes the command-line arguments of a new process to the process that already runs the game. Uses a Unix socket in the
// player's folder.
class RunningGameSocket {
public:
    using Arguments = std::vector<std::string>;

    // For the running game: creates the socket in `folder`. If the player starts the game again, the second process sends its
    // arguments through this socket. If the socket cannot be created, logs a warning.
    explicit RunningGameSocket(const std::string& folder);
    RunningGameSocket(const RunningGameSocket&) = delete;
    RunningGameSocket& operator=(const RunningGameSocket&) = delete;
    ~RunningGameSocket();

    // For the running game: if the player has started the program again, returns the arguments of this second process, otherwise
    // nullopt. Does not block.
    std::optional<Arguments> receiveArguments();
    // For a new process: sends `arguments` to the process that runs the game. Returns true if that process has received them.
    static bool sendArguments(const std::string& folder, const Arguments& arguments);

private:
    std::string socketPath_;
    int listeningSocket_ = -1, callerSocket_ = -1;
};

} // namespace rt
