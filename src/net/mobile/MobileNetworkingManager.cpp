#include "net/mobile/MobileNetworkingManager.h"

#include "Main.h"
#include "data/UserBoosters.h"
#include "data/Userlevels.h"
#include "net/Connection.h"

namespace hollyfen {

// Not built yet.
void MobileNetworkingManager::init() {
    Connection::initFromJSONs();
    inited = true;
}

void MobileNetworkingManager::userClean() {
    Main::player = User();
    UserBoosters::setList(rt::Value::list());
    Userlevels::setLevels(rt::Value::list());
}

} // namespace hollyfen
