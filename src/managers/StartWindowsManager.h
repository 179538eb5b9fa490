#pragma once

#include <string_view>

namespace hollyfen {

// Not built yet.
class StartWindowsManager {
public:
    static void add_to_show(std::string_view) {} // the name of a dialog's class
};

} // namespace hollyfen
