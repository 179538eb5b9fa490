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
    // The game opens at most three windows by itself in each run. If there is a sale, counts the sales window as one of them.
    // ActionDialogMobile::openIfSalesExist() opens the sales window.
    static void checkActions();
    static void countSalesWindow() { checkActions(); }
};

} // namespace hollyfen
