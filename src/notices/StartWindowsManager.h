#pragma once

#include "runtime/data/Value.h"
#include "shop/wheel/WheelDialog.h"

#include <string_view>

namespace hollyfen {

// The windows that follow one another when the map opens. Not built yet.
class StartWindowsManager {
public:
    static StartWindowsManager& instance() {
        static StartWindowsManager manager;
        return manager;
    }
    bool isDialogActive = false, isPopupActive = false;
    rt::Value ActionDialogData;
    static void add_to_show(std::string_view name) { // that of a dialog's class
        if (name == "WheelDialog") WheelDialog::getInstance().showNow();
    }
    void close_window(std::string_view) {} // the same, once it has hidden
    void clearQueueWindows() {}
};

} // namespace hollyfen
