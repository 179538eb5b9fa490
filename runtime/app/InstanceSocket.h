#pragma once

#include <optional>
#include <string>
#include <vector>

namespace rt {

// Passes the command-line arguments of a new process to the running game, through a Unix socket.
class InstanceSocket {
public:
    using Arguments = std::vector<std::string>;

    // Called by the running game. If the socket cannot be created, answer() never returns arguments.
    explicit InstanceSocket(const std::string& folder);
    InstanceSocket(const InstanceSocket&) = delete;
    InstanceSocket& operator=(const InstanceSocket&) = delete;
    ~InstanceSocket();

    // Called by the running game. Returns the arguments of a new process, or nullopt. Does not block.
    std::optional<Arguments> answer();
    // Called by a new process. Returns true if the running game has received `arguments`.
    static bool ring(const std::string& folder, const Arguments& arguments);

private:
    std::string file_;
    int listener_ = -1, caller_ = -1;
};

} // namespace rt
