#pragma once

#include "base/OwnedCall.h"

#include <string>

namespace hollyfen {

// The player's account at the game services of his device.
class IGameService {
public:
    virtual ~IGameService() = default;

    virtual bool isSupported() const = 0;
    bool authenticated = false;
    std::string uid;         // empty before the first sign-in
    std::string leaderboard; // the default one
    std::string name;
    bool startredConnecting = false;

    // Signs in. `onDone` hears of either outcome, unless the device has no such services or a sign-in has come before.
    virtual void init(OwnedCall<> onDone = {}) = 0;
    virtual void showLeaderboard(const std::string& id = {}) = 0;
    virtual void deactivate() = 0; // signs out
    virtual void submitScore(int score, const std::string& id = {}) = 0;
    virtual void unlockAchievement(int number) = 0; // that of a location
};

} // namespace hollyfen
