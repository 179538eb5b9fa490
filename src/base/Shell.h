#pragma once

#include "runtime/data/Event.h"
#include "runtime/display/DisplayObject.h"

#include <string>
#include <string_view>

namespace hollyfen {

// The interface through which base/, assets/ and toolkit/ call the application. This default implementation has no screens, no
// player and no network. The game replaces it at startup, see GameShell.
class Shell {
public:
    static constexpr const char* RESIZE_RECALCULATION_COMPLETE = "resize_recalculation_complete";
    static constexpr const char* SCREEN_LEFT = "screen_left";

    static Shell& get() { return *present(); }
    static void set(Shell& shell) { present() = &shell; } // `shell` must never be destroyed
    virtual ~Shell() = default;

    // The screens.
    virtual rt::Dispatcher& application() { return nobody_; } // dispatches the two events above
    virtual bool isPlaying() const { return false; }          // true on the screen of a level or of the mini-game
    virtual bool refusesTurn() const { return false; }        // true if the screen must not be rotated now
    virtual void freezeAll() {}                               // disables touches on everything below a window
    virtual void unfreezeAll() {}
    virtual void onLauncherFaded() {}
    virtual void refreshLoginPanel() {} // called when the player may have cancelled a login

    // Elements of layouts that only the game can provide. Null: the element is left out.
    virtual rt::DisplayPtr loginPanel() { return nullptr; }
    virtual rt::DisplayPtr countersPlate() { return nullptr; }

    // The windows.
    virtual bool holdsWindowsBack() const { return false; }
    virtual bool refusesHideAll() const { return false; }
    virtual void onWindowBuilt() {} // called again when the window is rebuilt
    virtual void onWindowShown() {}
    virtual void onWindowLeft(const std::string& /*className*/) {} // called before the window's `onHideComplete`
    virtual void onAllHidden() {}
    virtual void onShade(bool /*onScreen*/) {}

    // The player and the network.
    virtual int playerLevel() const { return 1; }
    virtual std::string networkLanguage() const { return {}; } // the social network's language; empty for a guest
    virtual std::string languageServer() const { return {}; }
    virtual bool isOnline() const { return true; }

    // The start.
    virtual void onRemoteConfig(const rt::Value& /*config*/) {}
    virtual void onLoadingStep(std::string_view /*step*/, std::string_view /*detail*/ = {}) {}
    virtual void onFirstLaunch() {}

private:
    static Shell*& present() {
        static Shell* const bare = new Shell; // never destroyed, because a window may outlive all static objects
        static Shell* shell = bare;
        return shell;
    }

    rt::Dispatcher nobody_;
};

} // namespace hollyfen
