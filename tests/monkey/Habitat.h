#pragma once

#include "drive/Driver.h"
#include "runtime/data/Random.h"
#include "world/People.h"

#include <optional>

namespace monkey {

// The device and the world of one run. The seed says whose they are: language, screen, level, gold and network.
class Habitat {
public:
    Habitat(int seed, const std::string& folder, rt::Value memory);
    void keep(); // in the memory, for the next run

    // Each tells what it has done.
    std::string turnScreen(rt::Random& chance);
    std::string spoilWorld(rt::Random& chance);
    std::string bringNews(rt::Random& chance);
    std::string refuse(rt::Random& chance);      // one command, for the rest of this run
    std::string changeMinds(rt::Random& chance); // what the player does in the store, on a login page or in a post
    void mendWorld();

    void frame(); // what is in flight arrives first, unless the world lags: so the speed of the machine decides nothing
    bool lags() const { return lag_.has_value(); }
    bool spoiled() const { return spoiled_; }
    bool everSpoiled() const { return everSpoiled_; }
    bool refuses() const { return refuses_; }
    bool draws() const { return driver.options.mode != rt::Renderer::Mode::None; }

    bool hasLostLivesElsewhere(const std::string& network) const; // and the device does not know yet
    void noteLivesKnown(const std::string& network, int lives);   // by the device

    world::World world;
    drive::Driver driver;

private:
    void settleIn();

    rt::Value memory_;
    world::Player player_;
    bool loggedIn_ = false, shipped_ = false; // at first; with the shipped settings there is no world
    bool spoiled_ = false, everSpoiled_ = false, refuses_ = false;
    std::optional<std::unique_lock<std::recursive_mutex>> lag_; // the world answers when it is given up
};

template <class List>
const auto& anyOf(rt::Random& chance, const List& list) {
    return *std::next(std::begin(list), chance.below(int(std::size(list))));
}

} // namespace monkey
