#pragma once

namespace hollyfen {

// Not built yet.
class Dialog {
public:
    static void hideAll() {}
};

} // namespace hollyfen
