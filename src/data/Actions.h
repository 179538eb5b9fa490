#pragma once

#include "data/Booster.h"

#include <memory>
#include <vector>

namespace hollyfen {

// Sales of catalogue items for a limited time. The server announces them.
class Actions {
public:
    Actions() = delete;

    static void setActions(const rt::Value& list); // keeps a reference to `list`, no copy
    static bool showInAction(const rt::Value& item);
    static std::vector<std::shared_ptr<Booster>> getActionsGoods();
    static void checkActions(); // queues the start window "ActionDialog" if there is a sale to show
};

} // namespace hollyfen
