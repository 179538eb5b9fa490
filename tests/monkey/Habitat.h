#pragma once

#include "drive/Driver.h"
#include "runtime/data/Random.h"
#include "world/People.h"

#include <optional>

namespace monkey {

// The device and the world of one run. The seed determines the player's language, screen, level, gold and network.
class Habitat {
public:
    Habitat(int seed, const std::string& folder, rt::Value memory);
    void keep(); // saves the state in `memory` for the next run

    // Each of these functions returns a description of what it did.
    std::string turnScreen(rt::Random& chance);
    std::string spoilWorld(rt::Random& chance);
    std::string bringNews(rt::Random& chance);
    std::string refuse(rt::Random& chance);      // makes the server refuse one command for the rest of this run
    std::string changeMinds(rt::Random& chance); // changes how the player answers in the store, on login pages and in posts
    void mendWorld();

    // Advances the game by one frame. Waits for pending responses first, so that the speed of the machine does not matter. If
    // the world lags, it does not wait.
    void frame();
    bool lags() const { return lag_.has_value(); }
    bool spoiled() const { return spoiled_; }
    bool everSpoiled() const { return everSpoiled_; }
    bool refuses() const { return refuses_; }
    bool draws() const { return driver.options.mode != rt::Renderer::Mode::None; }

    // true if the account has lost lives and the device does not know it yet
    bool hasLostLivesElsewhere(const std::string& network) const;
    // `lives`: the number in the device's save. If it is no higher than at the server, the device knows about the loss.
    void noteLivesKnown(const std::string& network, int lives);

    world::World world;
    drive::Driver driver;

private:
    void settleIn();

    rt::Value memory_;
    world::Player player_;
    // `loggedIn_`: the player is logged in at the first start; `shipped_`: the game uses its built-in settings and no world
    bool loggedIn_ = false, shipped_ = false;
    bool spoiled_ = false, everSpoiled_ = false, refuses_ = false;
    // held while the world lags: the world cannot answer until the lock is released
    std::optional<std::unique_lock<std::recursive_mutex>> lag_;
};

template <class List>
const auto& anyOf(rt::Random& chance, const List& list) {
    return *std::next(std::begin(list), chance.below(int(std::size(list))));
}

} // namespace monkey
