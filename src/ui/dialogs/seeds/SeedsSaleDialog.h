#pragma once

namespace hollyfen {

// Not built yet.
class SeedsSaleDialog {
public:
    static inline bool need_to_show = false;
};

} // namespace hollyfen
