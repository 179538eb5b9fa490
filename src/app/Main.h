#pragma once

#include "base/Shell.h"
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

// Holds a panel that is shown on several screens in turn. Assigning a new panel destroys the old one.
template <class Panel>
class SharedPanel {
public:
    SharedPanel& operator=(std::shared_ptr<Panel> panel) {
        if (panel_ && panel_ != panel) panel_->destruct();
        panel_ = std::move(panel);
        if (panel_) Container::shareAmongHosts(*panel_);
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

// The root of the application. Starts the services one after another until the menu is ready, then handles events of the device,
// such as keys and switching to the background. Its static members are the game's global state.
class Main : public rt::Sprite {
public:
    static constexpr const char* RESIZE_RECALCULATION_COMPLETE =
        Shell::RESIZE_RECALCULATION_COMPLETE; // Dim contains the new screen size
    // Dispatched on the stage, for the launcher.
    static constexpr const char* PRELODER = "preloder";         // one loading step is done
    static constexpr const char* PRELODER_END = "preloder_end"; // the menu is ready

    static inline Main* instance = nullptr;
    static inline User player; // the current player; replaced when the account changes
    static inline Map* map = nullptr;
    static inline int MAX_LVL_AVAILABLE = 0, MAX_LOC_AVAILABLE = 0;
    static inline bool isInstall = false; // true if there is no account on this device yet
    static inline bool isIOS5 = false;
    static inline bool DEACTIVATED = false;            // true while the game is in the background
    static inline bool isNeedLoadFriendsOnMap = false; // true if the social network changed before the map existed
    static inline int targetFrameRate = 60;

    static inline SharedPanel<SettingsPanelMobile> settingsPanelInstance;
    static inline SharedPanel<SocNetworkPanelMobile> socNetworkPanelInstance;
    static inline SharedPanel<SocNetworkButtonMobile> socNetworkButtonInstance;
    static inline SharedPanel<GPGPanelMobile> gpgPanelInstance;

    Main();
    ~Main() override;

    static void updateGameState(); // must be called after the social network has changed
    static bool getHasVipOrMaxLife() { return player.life == player.max_life; }
    static void setNormalState() {}
    const rt::Value& getTopScoresByLevel(int level) const; // an absent value if there are none
    void setTopScoresByLevel(int level, rt::Value list);
    void fadeInFromScreen(const rt::Bitmap& picture);
    std::string getApplicationDump() const; // state of the current level, for error reports

    static void storeActivated(bool inFront); // stores for the next run whether the game is in the foreground
    static bool checkActivatedFlagInSO();     // true if the previous run ended in the foreground: it crashed
    void close();
    void onResize();

protected:
    void created() override;

private:
    // -- Main.cpp: from the start to the menu. Each step waits for an event that the previous step causes.
    void init();
    void networkCheckerReady();
    void createSharedPanels();
    void start();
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
    void leaveScreen();
    void returnToScreen();
    void restartEngine();
    void refillLives(std::int64_t secondsAway);
    void onKeys(rt::KeyEvent& event);
    void onBackKey();
    void onMenuKey();

    // True if the previous run ended in the foreground. Read from disk only once, before this run overwrites the flag.
    static inline std::optional<bool> activatedBefore_;

    rt::Value launchParams_ = rt::Value::record();
    std::map<int, rt::Value> topScores_; // by level
    TimeoutUtil timeoutUtil_;
    double timeDeactivate_ = 0; // when the game went to the background, in ms since the start; 0 in the foreground
    double lastTimeKeyDown_ = -1e9;
};

} // namespace hollyfen
