#include "server/MobileNetworkingManager.h"

#include "app/Main.h"
#include "data/UserBoosters.h"
#include "data/Userlevels.h"
#include "server/Connection.h"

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
