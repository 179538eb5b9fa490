#pragma once

#include "lang/LangManager.h"
#include "ui/NotificationToaster.h"
#include "ui/dialogs/UnbuiltDialog.h"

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
