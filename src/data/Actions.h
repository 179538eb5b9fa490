#pragma once

#include "data/Booster.h"

#include <memory>
#include <vector>

namespace hollyfen {

// The sales: special offers for items of the catalogue, which end after a limited time. The game receives the sales from the
// server.
class Actions {
public:
    Actions() = delete;

    static void setActions(const rt::Value& list); // stores `list` itself, not a copy
    static bool showInAction(const rt::Value& item);
    static std::vector<std::shared_ptr<Booster>> getActionsGoods();
    // If there is a sale, reports the sale's window (ActionDialogMobile) to StartWindowsManager, which limits how many windows
    // the game opens by itself. Does not open the window.
    static void checkActions();
};

} // namespace hollyfen
