#pragma once

#include "display/Sprite.h"

#include <memory>

namespace hollyfen {

// The HUD of a level. Not built yet.
class GamePanel : public rt::Sprite {
public:
    static inline GamePanel* instance = nullptr;
    static inline bool stopGame = false; // the level has ended
    static inline bool boosterTargetWasChosen = false;
    bool boosterIslelected = false; // it waits for its target
    std::shared_ptr<rt::Sprite> topLayer = rt::make<rt::Sprite>(); // lies above the field
    std::shared_ptr<rt::Sprite> panelPoints = add(rt::make<rt::Sprite>()); // the score; the field fills the space up to it

    GamePanel() { instance = this; }
    ~GamePanel() override { forget(); }
    void dispose() override {
        forget();
        rt::Sprite::dispose();
    }
    static void useBoosterComplete() {}
    void deactivateManualBooster(bool = false) {}
    rt::Point getClockPosition() { return {}; } // stage pixels
    void reorgonizeSettings() {}                // the settings move to the top layer
    void destroySettingsUI() {}

private:
    void forget() {
        if (instance == this) instance = nullptr;
    }
};

} // namespace hollyfen
