#pragma once

#include "base/lang/LangManager.h"
#include "toolkit/windows/NotificationToaster.h"
#include "toolkit/windows/UnbuiltDialog.h"

namespace hollyfen {

// Not built yet, and says so: its button is on the first screen.
class PushSettingDialogMobile : public UnbuiltDialog<PushSettingDialogMobile> {
public:
    void show() {
        NotificationToaster::getInstance().show(LangManager::get("coming_soon"), NotificationToaster::CROSS_MARK, true,
                                                "coming_soon");
    }
};

} // namespace hollyfen
