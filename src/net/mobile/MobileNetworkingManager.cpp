#include "net/mobile/MobileNetworkingManager.h"

#include "Main.h"
#include "data/UserBoosters.h"
#include "data/Userlevels.h"

namespace hollyfen {

void MobileNetworkingManager::userClean() {
    Main::player = User();
    UserBoosters::setList(rt::Value::list());
    Userlevels::setLevels(rt::Value::list());
}

} // namespace hollyfen
