#pragma once

namespace hollyfen {

// Not built yet.
class MainPanel {
public:
    static inline MainPanel* instance = nullptr;
    static void updateHintNewYearAmulet() {}
    void updateButtons() {}
};

} // namespace hollyfen
