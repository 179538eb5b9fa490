#pragma once

#include "runtime/display/Sprite.h"

namespace hollyfen {

// Not built yet.
class MainPanel : public rt::Sprite {
public:
    static inline MainPanel* instance = nullptr;
    static void updateHintNewYearAmulet() {}
    rt::DisplayObject* getWheelBtn() { return nullptr; } // none before the panel is built
    void updateButtons() {}
    void updateActionButtons() {}
    void updatePanels() {}
    void activateButtons() {}
    void deactivateButtons() {}
    void addListenerFromBtn() {}
    void removeListenerFromBtn() {}
    void setBtnWheelVisible(bool) {}
    void checkViralAction() {}
    void startRecoveryLifeTimer() {}
    void stopRecoveryLifeTimer() {}
};

} // namespace hollyfen
