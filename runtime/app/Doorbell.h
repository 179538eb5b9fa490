#pragma once

#include <optional>
#include <string>
#include <vector>

namespace rt {

// Passes the command-line arguments of a second start to the game that is already running, through a Unix socket in the player's
// folder. Used only by App.
class Doorbell {
public:
    using Arguments = std::vector<std::string>;

    explicit Doorbell(const std::string& folder); // starts to listen; if that fails, it logs a warning and answer() stays empty
    Doorbell(const Doorbell&) = delete;
    Doorbell& operator=(const Doorbell&) = delete;
    ~Doorbell();

    std::optional<Arguments> answer(); // returns the arguments if the game was started a second time; does not block
    static bool ring(const std::string& folder, const Arguments& arguments); // true if a running game has received the arguments

private:
    std::string file_;
    int listener_ = -1, caller_ = -1;
};

} // namespace rt
