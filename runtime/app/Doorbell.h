#pragma once

#include <optional>
#include <string>
#include <vector>

namespace rt {

// If the player starts the game while it is already running, the new process passes its command-line arguments to the running
// process. Both use a Unix socket in the player's folder. Used only by App.
class Doorbell {
public:
    using Arguments = std::vector<std::string>;

    // For the running process: creates the socket in `folder`. If this fails, logs a warning, and answer() never returns
    // arguments.
    explicit Doorbell(const std::string& folder);
    Doorbell(const Doorbell&) = delete;
    Doorbell& operator=(const Doorbell&) = delete;
    ~Doorbell();

    // For the running process: returns the arguments of a new process, or nullopt if there is no new process. Does not block.
    std::optional<Arguments> answer();
    // For the new process: returns true if a running process has received the arguments.
    static bool ring(const std::string& folder, const Arguments& arguments);

private:
    std::string file_;
    int listener_ = -1, caller_ = -1;
};

} // namespace rt
