#pragma once

#include "base/OwnedCallback.h"

#include <string>

namespace hollyfen {

// The player's account at the device's game services, which offer achievements and leaderboards.
class IGameService {
public:
    virtual ~IGameService() = default;

    virtual bool isSupported() const = 0;
    bool authenticated = false;
    std::string playerId;             // id of the player; empty before the first sign-in
    std::string defaultLeaderboardId; // id of the default leaderboard
    std::string playerName;
    bool startredConnecting = false; // true while a sign-in is running

    // Signs the player in, and then calls `onDone`, even if the sign-in has failed. Does nothing without game services, or if the
    // player is already signed in.
    virtual void signIn(OwnedCallback<> onDone = {}) = 0;
    virtual void showLeaderboard(const std::string& id = {}) = 0;
    virtual void signOut() = 0; // signs the player out
    virtual void submitScore(int score, const std::string& id = {}) = 0;
    // Unlocks the achievement for the boss of a location. `number` is the number of the location on the map.
    virtual void unlockAchievement(int number) = 0;
};

} // namespace hollyfen
