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

// One panel that several screens show in turn. A new one takes the place of the old, which is torn down.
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

// The root of the application: starts the services one after the other until the menu stands, and then answers the device for the
// rest of the run. Its static members are the state that the whole game reads.
class Main : public rt::Sprite {
public:
    static constexpr const char* RESIZE_RECALCULATION_COMPLETE =
        Shell::RESIZE_RECALCULATION_COMPLETE; // all measures are those of the new screen
    // Told to the launcher on the stage.
    static constexpr const char* PRELODER = "preloder";
    static constexpr const char* PRELODER_END = "preloder_end";

    static inline Main* instance = nullptr;
    static inline User player; // the one live record; a new account starts with a new one
    static inline Map* map = nullptr;
    static inline int MAX_LVL_AVAILABLE = 0, MAX_LOC_AVAILABLE = 0;
    static inline bool isInstall = false; // no account on this device yet
    static inline bool isIOS5 = false;
    static inline bool DEACTIVATED = false;            // in the background
    static inline bool isNeedLoadFriendsOnMap = false; // the network changed before there was a map
    static inline int targetFrameRate = 60;

    static inline SharedPanel<SettingsPanelMobile> settingsPanelInstance;
    static inline SharedPanel<SocNetworkPanelMobile> socNetworkPanelInstance;
    static inline SharedPanel<SocNetworkButtonMobile> socNetworkButtonInstance;
    static inline SharedPanel<GPGPanelMobile> gpgPanelInstance;

    Main();
    ~Main() override;

    static void updateGameState(); // after a change of the social network
    static bool getHasVipOrMaxLife() { return player.life == player.max_life; }
    static void setNormalState() {}
    const rt::Value& getTopScoresByLevel(int level) const; // absent when none was stored
    void setTopScoresByLevel(int level, rt::Value list);
    void fadeInFromScreen(const rt::Bitmap& picture);
    std::string getApplicationDump() const; // for reports

    static void storeActivated(bool inFront); // on the disk, for the next run
    static bool checkActivatedFlagInSO();     // how the last run ended: true means in the foreground, by a crash
    void close();
    void onResize();

protected:
    void created() override;

private:
    // -- Main.cpp: the way to the menu, each step upon the event of the one before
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

    static inline std::optional<bool> activatedBefore_; // read once in a run

    rt::Value launchParams_ = rt::Value::record();
    std::map<int, rt::Value> topScores_; // by level
    TimeoutUtil timeoutUtil_;
    double timeDeactivate_ = 0; // milliseconds of the run; 0: none to account for
    double lastTimeKeyDown_ = -1e9;
};

} // namespace hollyfen
