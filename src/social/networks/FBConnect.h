#pragma once

#include "runtime/data/Event.h"
#include "runtime/data/Value.h"
#include "social/networks/LoginOutcome.h"

namespace hollyfen {

class FacebookModule;

// The login to Facebook. The device's Facebook module stores the session. If a new login starts, the callbacks of the previous
// login are never called.
class FBConnect {
public:
    static inline rt::Value profile; // the player's Facebook profile, loaded by the last successful login

    static void resumeSession(LoginCallback done); // checks whether the stored session is still valid, without asking the player
    static void connect(LoginCallback done);

private:
    static void onLoginEnded(const FacebookModule& facebook, const rt::Event& event, const LoginCallback& done);
    static void finishLogin(const LoginCallback& done);
    static void requestOwnProfile(const LoginCallback& done, int triesLeft);
};

} // namespace hollyfen
