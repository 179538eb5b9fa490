#pragma once

#include "data/Booster.h"

#include <memory>
#include <vector>

namespace hollyfen {

// Timed sales of catalogue items, as the server announces them.
class Actions {
public:
    Actions() = delete;

    static void setActions(const rt::Value& list); // no copy
    static bool showInAction(const rt::Value& item);
    static std::vector<std::shared_ptr<Booster>> getActionsGoods();
    static void checkActions(); // queues the dialog of every action that can be shown
};

} // namespace hollyfen
