#pragma once

#include "data/User.h"
#include "display/Sprite.h"

#include <memory>

namespace hollyfen {

class SettingsPanelMobile;
class SocNetworkButtonMobile;
class SocNetworkPanelMobile;

// Not built yet.
class Main : public rt::Sprite {
public:
    static constexpr const char* RESIZE_RECALCULATION_COMPLETE = "resize_recalculation_complete"; // all measures are those of the new screen
    static inline Main* instance = nullptr;
    // One of each for all screens: they move from one to the next.
    static inline std::shared_ptr<SettingsPanelMobile> settingsPanelInstance;
    static inline std::shared_ptr<SocNetworkPanelMobile> socNetworkPanelInstance;
    static inline std::shared_ptr<SocNetworkButtonMobile> socNetworkButtonInstance;
    static inline User player; // the one live record; a new account starts with a new one
    static inline int MAX_LVL_AVAILABLE = 0;
    static inline int MAX_LOC_AVAILABLE = 0;
    static inline bool DEACTIVATED = false; // in the background
};

} // namespace hollyfen
