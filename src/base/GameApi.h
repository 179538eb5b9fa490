#pragma once

#include "runtime/data/Event.h"
#include "runtime/display/DisplayObject.h"

#include <string>
#include <string_view>

namespace hollyfen {

// The interface through which base/, assets/ and toolkit/ call the game. It is implemented in app/GameApiProvider.cpp.
class GameApi {
public:
    static constexpr const char* RESIZE_RECALCULATION_COMPLETE = "resize_recalculation_complete";
    static constexpr const char* SCREEN_CLOSED = "screen_left";

    static GameApi& get() { return *currentGameApi(); }
    static void setImplementation(GameApi& api) { currentGameApi() = &api; } // `api` must never be destroyed
    virtual ~GameApi() = default;

    // -- screens

    // Dispatches RESIZE_RECALCULATION_COMPLETE and SCREEN_CLOSED.
    virtual rt::EventDispatcher& applicationDispatcher() { return defaultDispatcher_; }
    virtual bool isPlaying() const { return false; }      // true while a level or the mini-game is on the screen
    virtual bool blocksRotation() const { return false; } // true while the screen must not be rotated
    virtual void freezeAll() {}                           // disables touches on the map behind the windows
    virtual void unfreezeAll() {}
    virtual void onStartupScreenFadedOut() {}
    virtual void refreshLoginPanel() {} // called when the player may have cancelled a login

    // Some layouts contain elements that only the game can create. If one of these functions returns null, the element is left
    // out.
    virtual rt::DisplayObjectPtr loginPanel() { return nullptr; }
    virtual rt::DisplayObjectPtr createTargetCountersBackground() { return nullptr; }

    // -- windows

    virtual bool blocksNewWindows() const { return false; }
    virtual bool mustKeepWindowsOpen() const { return false; }
    virtual void onWindowBuilt() {} // called when a window was built or rebuilt
    virtual void onWindowShown() {}
    virtual void onWindowClosed(const std::string& /*className*/) {} // a window has closed; called before its `onHideComplete`
    virtual void onAllWindowsHidden() {}
    virtual void onScreenDimmingChanged(bool /*onScreen*/) {}

    // -- the player and the servers

    virtual int playerLevel() const { return 1; }
    // Returns the player's language in the social network; empty for a guest.
    virtual std::string socialNetworkLanguage() const { return {}; }
    virtual std::string languageFilesUrl() const { return {}; }
    virtual bool isOnline() const { return true; }

    // -- the start of the game

    virtual void onRemoteConfig(const rt::Value& /*config*/) {}
    virtual void onLoadingStep(std::string_view /*step*/, std::string_view /*detail*/ = {}) {}
    virtual void onFirstLaunch() {}

private:
    static GameApi*& currentGameApi() {
        static GameApi* const defaultApi = new GameApi; // never destroyed, because a window may outlive all static objects
        static GameApi* api = defaultApi;
        return api;
    }

    rt::EventDispatcher defaultDispatcher_;
};

} // namespace hollyfen
