#include "social/Login.h"

#include "runtime/device/Device.h"
#include "server/Connection.h"
#include "social/PellSocApi.h"

namespace hollyfen {

bool Login::isPossible() {
    return !PellSocApi::isNO() || (rt::device().social->supported() && !Connection::SOCIAL_BACKEND_FB.empty());
}

} // namespace hollyfen
