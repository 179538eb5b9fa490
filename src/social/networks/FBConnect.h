#pragma once

#include "runtime/data/Value.h"
#include "social/networks/LoginOutcome.h"

namespace hollyfen {

// The login to Facebook, which the device's module keeps. A newer one silences the last.
class FBConnect {
public:
    static inline rt::Value profile; // of the player, as the login has brought it

    static void resume(LoginCall done); // asks whether the module's session still holds
    static void connect(LoginCall done);

private:
    static void requestMe(const LoginCall& done, int triesLeft);
};

} // namespace hollyfen
