#pragma once

#include "drive/Driver.h"
#include "runtime/data/Random.h"
#include "world/People.h"

#include <optional>

namespace monkey {

// The simulated device and the simulated servers (the "world") during one run of the game. The seed determines the device and the
// player.
class Environment {
public:
    Environment(int seed, const std::string& folder, rt::Value memory);
    void updateMemory(); // must be called at the end of a run; saves in `memory` what the next run needs

    // Each of these functions makes a random change and returns a description of it. The monkey writes the description to the
    // file diary.txt.
    std::string rotateScreen(rt::Random& chance);
    std::string breakServers(rt::Random& chance);        // makes servers fail or respond late until repairServers() is called
    std::string simulateEvent(rt::Random& chance);       // simulates an event, for example that a friend sends the player a life
    std::string refuseCommands(rt::Random& chance);      // makes the game server refuse one kind of command until the run ends
    std::string changePlayerAnswers(rt::Random& chance); // changes whether the player confirms purchases, logins and posts
    void repairServers();

    // Advances the game by one frame. Also waits for pending responses, so that the result does not depend on the speed of the
    // machine. Does not wait if isLagging() is true.
    void runFrame();
    // True if the servers do not respond until repairServers() is called.
    bool isLagging() const { return worldLock_.has_value(); }
    bool areServersBroken() const { return areServersBroken_; }   // true if the servers fail or respond late
    bool wereServersBroken() const { return wereServersBroken_; } // true if the servers have failed or responded late in this run
    // True if the game server refuses one kind of command, see refuseCommands().
    bool refusesCommands() const { return refusesCommands_; }
    bool hasGraphics() const { return driver.options.renderMode != rt::Renderer::RenderMode::None; }

    // Returns true if the player has lost lives on another device, and this device does not know about the loss yet.
    bool hasLostLivesElsewhere(const std::string& network) const;
    // `lives`: number of lives in the save on this device. If this number is not higher than at the game server, this device
    // knows about the loss. hasLostLivesElsewhere() then returns false until the next loss.
    void noteSavedLives(const std::string& network, int lives);

    world::World world;
    drive::Driver driver;

private:
    void preparePlayer();

    rt::Value memory_;
    world::Player player_;
    bool startsLoggedIn_ = false;      // true if the player is logged in when the game starts for the first time
    bool usesShippedSettings_ = false; // true if the game uses the settings in data/servers.json and not the simulated servers
    bool areServersBroken_ = false, wereServersBroken_ = false, refusesCommands_ = false;
    // Locks the simulated servers while isLagging() is true. They cannot respond until this lock is released.
    std::optional<std::unique_lock<std::recursive_mutex>> worldLock_;
};

template <class List>
const auto& randomElement(rt::Random& chance, const List& list) {
    return *std::next(std::begin(list), chance.integerBelow(int(std::size(list))));
}

} // namespace monkey
