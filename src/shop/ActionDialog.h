#pragma once

#include "runtime/data/Value.h"

namespace hollyfen {

// A sale action takes its turn among the start windows, but has no window of its own: its goods are in the shop.
class ActionDialog {
public:
    ActionDialog() = delete;
    static void create(const rt::Value& action);
};

} // namespace hollyfen
