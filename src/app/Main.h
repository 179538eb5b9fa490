#pragma once

#include "base/GameApi.h"
#include "base/TimeoutUtil.h"
#include "data/User.h"
#include "runtime/display/Sprite.h"
#include "toolkit/containers/Container.h"

#include <concepts>
#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <string>

namespace rt {
class Bitmap;
class KeyEvent;
} // namespace rt

namespace hollyfen {

class GPGPanelMobile;
class Map;
class SettingsPanelMobile;
class SocNetworkButtonMobile;
class SocNetworkPanelMobile;

// Holds a panel that several screens show one after the other. Assigning a new panel destroys the old panel.
template <class Panel>
class PanelSharedByScreens {
public:
    PanelSharedByScreens& operator=(std::shared_ptr<Panel> panel) {
        if (panel_ && panel_ != panel) panel_->destruct();
        panel_ = std::move(panel);
        if (panel_) Container::markAsReusable(*panel_);
        return *this;
    }
    template <class Base>
    requires std::convertible_to<Panel*, Base*>
    operator std::shared_ptr<Base>() const { return panel_; }
    explicit operator bool() const { return panel_ != nullptr; }
    Panel* operator->() const { return panel_.get(); }
    Panel& operator*() const { return *panel_; }
    Panel* get() const { return panel_.get(); }

private:
    std::shared_ptr<Panel> panel_;
};

// The root of the application. Starts the game's services. Later, handles keys, and reacts when the app goes to the background.
class Main : public rt::Sprite {
public:
    // Dispatched after the size of the screen has changed. The class Dim already contains the new size.
    static constexpr const char* RESIZE_RECALCULATION_COMPLETE = GameApi::RESIZE_RECALCULATION_COMPLETE;
    // Main dispatches these two events on the stage. The launcher listens for them.
    static constexpr const char* PRELOADER_STEP = "preloder";    // one loading step is done
    static constexpr const char* PRELOADER_END = "preloder_end"; // the menu is ready

    // The following static members are the game's global state.
    static inline Main* instance = nullptr;
    static inline User player; // the current player; replaced when the account changes
    static inline Map* map = nullptr;
    static inline int MAX_LVL_AVAILABLE = 0, MAX_LOC_AVAILABLE = 0;
    static inline bool isInstall = false; // true if the game runs on this device for the first time
    static inline bool isIOS5 = false;
    static inline bool DEACTIVATED = false;            // true while the game is in the background
    static inline bool isNeedLoadFriendsOnMap = false; // true if the map must show the friends when it is created
    static inline int targetFrameRate = 60;

    static inline PanelSharedByScreens<SettingsPanelMobile> settingsPanelInstance;
    static inline PanelSharedByScreens<SocNetworkPanelMobile> socNetworkPanelInstance;
    static inline PanelSharedByScreens<SocNetworkButtonMobile> socNetworkButtonInstance;
    static inline PanelSharedByScreens<GPGPanelMobile> gpgPanelInstance;

    Main();
    ~Main() override;

    static void updateGameState(); // must be called after the player has logged in to a social network or logged out
    static bool getHasVipOrMaxLife() { return player.life == player.max_life; }
    static void setNormalState() {}
    // Returns a list of the friends' best scores in the level. If the scores are unknown, isAbsent() of the list is true.
    const rt::Value& getTopScoresByLevel(int level) const;
    void setTopScoresByLevel(int level, rt::Value list);
    void fadeInFromScreen(const rt::Bitmap& picture);
    std::string getApplicationDump() const; // describes the state of the current level for error reports

    static void storeForegroundState(bool isInForeground); // stores this state for the next run
    // Returns true if the previous run ended in the foreground, which means a crash. "SO" stands for the stored settings.
    static bool checkActivatedFlagInSO();
    void close();
    void onResize();

protected:
    void onCreated() override;

private:
    // -- Main.cpp: the functions from init() to startMenu() run in this order when the game starts
    void init();
    void networkCheckerReady();
    void createSharedPanels();
    void initSocialNetwork();
    void loadLanguage();
    void logIn();
    void initGui();
    void startMenu();
    void update_user(rt::Event& event);
    void onInvoke(rt::Event& event);
    void onNotification(const rt::Value& argument);

    // -- Main_lifecycle.cpp
    void onDeactivate();
    void onActivate();
    void goToBackground();
    void returnToForeground();
    void restartEngine();
    void updateLives(std::int64_t secondsAway);
    void onKeys(rt::KeyEvent& event);
    void onBackKey();
    void onMenuKey();

    // True if the previous run ended in the foreground. This flag is read from disk only once, because the current run overwrites
    // it.
    static inline std::optional<bool> hasLastRunCrashed_;

    rt::Value launchParams_ = rt::Value::record();
    std::map<int, rt::Value> topScores_; // by level
    TimeoutUtil timeoutUtil_;
    double timeDeactivate_ = 0; // rt::gameMilliseconds() at the moment when the game went to the background; 0: foreground
    double lastKeyPressTime_ = -1e9;
};

} // namespace hollyfen
