#pragma once

#include "data/Booster.h"

#include <memory>
#include <vector>

namespace hollyfen {

// Sales: offers for items of the catalogue that are valid for a limited time. The game receives the sales from the server.
class Actions {
public:
    Actions() = delete;

    static void setActions(const rt::Value& list); // stores `list` itself, not a copy
    static bool showInAction(const rt::Value& item);
    static std::vector<std::shared_ptr<Booster>> getActionsGoods();
    static void checkActions(); // if there is a sale, adds the window "ActionDialog" to the windows that open at the start
};

} // namespace hollyfen
