#pragma once

#include <optional>
#include <string>
#include <vector>

namespace rt {

// How a second start of the game reaches the first: through a socket in the player's folder it hands over what it was started
// with. For App alone.
class Doorbell {
public:
    using Arguments = std::vector<std::string>;

    explicit Doorbell(const std::string& folder); // of this game; where no socket can be, nobody rings
    Doorbell(const Doorbell&) = delete;
    Doorbell& operator=(const Doorbell&) = delete;
    ~Doorbell();

    std::optional<Arguments> answer();                                       // the next one who has rung; never waits
    static bool ring(const std::string& folder, const Arguments& arguments); // true: the running game has taken them

private:
    std::string file_;
    int listener_ = -1, caller_ = -1;
};

} // namespace rt
