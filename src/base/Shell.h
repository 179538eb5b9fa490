#pragma once

#include "runtime/data/Event.h"
#include "runtime/display/DisplayObject.h"

#include <string>
#include <string_view>

namespace hollyfen {

// All that base/, assets/ and toolkit/ need from the application around them. As it stands here it is one that has no screens, no
// player and no network; the game puts its own in its place at the start.
class Shell {
public:
    static constexpr const char* RESIZE_RECALCULATION_COMPLETE = "resize_recalculation_complete";
    static constexpr const char* SCREEN_LEFT = "screen_left";

    static Shell& get() { return *present(); }
    static void set(Shell& shell) { present() = &shell; } // one that is never destroyed
    virtual ~Shell() = default;

    // The screens.
    virtual rt::Dispatcher& application() { return nobody_; } // tells when a screen is left, and when a turn has been measured
    virtual bool isPlaying() const { return false; }          // a level or the mini-game
    virtual bool refusesTurn() const { return false; }        // a turn of the screen would cut what it shows
    virtual void freezeAll() {}                               // what lies below a window takes no touches
    virtual void unfreezeAll() {}
    virtual void onLauncherFaded() {}
    virtual void refreshLoginPanel() {} // a login may have been given up

    // Parts of layouts that are the game's own; none where it has none.
    virtual rt::DisplayPtr loginPanel() { return nullptr; }
    virtual rt::DisplayPtr countersPlate() { return nullptr; }

    // The windows.
    virtual bool holdsWindowsBack() const { return false; }
    virtual bool refusesHideAll() const { return false; }
    virtual void onWindowBuilt() {} // also again
    virtual void onWindowShown() {}
    virtual void onWindowLeft(const std::string& /*className*/) {} // before those who wait for it are told
    virtual void onAllHidden() {}
    virtual void onShade(bool /*onScreen*/) {}

    // The player and the network.
    virtual int playerLevel() const { return 1; }
    virtual std::string networkLanguage() const { return {}; } // empty for a guest
    virtual std::string languageServer() const { return {}; }
    virtual bool isOnline() const { return true; }

    // The start.
    virtual void onRemoteConfig(const rt::Value& /*config*/) {}
    virtual void onLoadingStep(std::string_view /*step*/, std::string_view /*detail*/ = {}) {}
    virtual void onFirstLaunch() {}

private:
    static Shell*& present() {
        static Shell* const bare = new Shell; // a window may end after all static objects
        static Shell* shell = bare;
        return shell;
    }

    rt::Dispatcher nobody_;
};

} // namespace hollyfen
