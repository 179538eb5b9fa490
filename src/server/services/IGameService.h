#pragma once

#include "base/OwnedCall.h"

#include <string>

namespace hollyfen {

// The player's account at the device's game services.
class IGameService {
public:
    virtual ~IGameService() = default;

    virtual bool isSupported() const = 0;
    bool authenticated = false;
    std::string uid;         // empty before the first sign-in
    std::string leaderboard; // id of the default leaderboard
    std::string name;
    bool startredConnecting = false;

    // Signs in, and then calls `onDone` whether that has succeeded or not. Does nothing if the device has no game services, or if
    // the player is signed in or signing in already.
    virtual void init(OwnedCall<> onDone = {}) = 0;
    virtual void showLeaderboard(const std::string& id = {}) = 0;
    virtual void deactivate() = 0; // signs out
    virtual void submitScore(int score, const std::string& id = {}) = 0;
    virtual void unlockAchievement(int number) = 0; // `number`: the location's number
};

} // namespace hollyfen
