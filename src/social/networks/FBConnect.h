#pragma once

#include "runtime/data/Value.h"
#include "social/networks/LoginOutcome.h"

namespace hollyfen {

// The login to Facebook. The device's Facebook module keeps the session. A new login cancels the callbacks of the previous one.
class FBConnect {
public:
    static inline rt::Value profile; // the player's profile, loaded by the last login

    static void resume(LoginCall done); // checks whether the module's session is still valid
    static void connect(LoginCall done);

private:
    static void requestMe(const LoginCall& done, int triesLeft);
};

} // namespace hollyfen
