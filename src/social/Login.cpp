#include "social/Login.h"

#include "base/SharedManager.h"
#include "runtime/device/Device.h"
#include "server/Connection.h"
#include "social/PellSocApi.h"

namespace hollyfen {

bool Login::isPossible() {
    return !PellSocApi::isNO() || (rt::device().social->supported() && !Connection::SOCIAL_BACKEND_FB.empty());
}

bool Login::hasSucceededBefore() { return SharedManager::getSetting(SharedManager::KEY_COOKIES, "fb_login").boolean(); }

} // namespace hollyfen
