#pragma once

#include "runtime/data/Event.h"
#include "runtime/data/Value.h"

#include <functional>
#include <memory>
#include <utility>

namespace hollyfen {

class BubbleMain;
class GamePanel;
class MainPanelMobile;
class Map;
class MapZoom;
class MenuPanel;

// Parameters of Display::switchScreen().
struct NextScreenData {
    int delayFrames = 0; // delay before the new screen is created, in units of 1/30 s
    rt::Value level;     // for GAME_SCREEN: the data of the level; the member `id` is the level's number
    rt::Value amulets;   // for GAME_SCREEN: a record whose keys are the ids of the chosen amulets
    // For GAME_MINESWEEPER: creates the mini-game. For MAP_SCREEN: called at the end of switchScreen().
    std::function<void()> onScreenOpened;
};

// Shows one screen at a time: menu, map, level or mini-game. Only the map stays in memory when the player leaves it.
class Display : public rt::CallbackOwner {
public:
    static constexpr int MENU_SCREEN = 0, MAP_SCREEN = 1, GAME_SCREEN = 2, GAME_MINESWEEPER = 3;
    static constexpr int LOADING_LEVEL = 4; // not a screen: the statistics use this number while a level is loading

    static Display& getInstance();
    static rt::EventDispatcher& GLOBAL_DISPATCHER(); // dispatches GuiEvent
    static void dispEvent(std::string_view type, rt::Value param = {});

    static void switchScreen(int key, NextScreenData param = {}) { getInstance().enterScreen(key, std::move(param)); }
    static bool isMenu() { return getInstance().currentScreen_ == MENU_SCREEN; }
    static bool isMap() { return getInstance().currentScreen_ == MAP_SCREEN; }
    static bool isGame() { return getInstance().currentScreen_ == GAME_SCREEN; }
    static bool isMinesweeperGame() { return getInstance().currentScreen_ == GAME_MINESWEEPER; }
    int currentScreen() const { return currentScreen_; }

    // freezeAll() disables touches on the map and its panel, for example while a window is open. unfreezeAll() enables touches on
    // the map, its panel and the level.
    static void freezeAll();
    static void unfreezeAll();

    void initSplash() { switchScreen(MENU_SCREEN); }
    void initLayers(); // called by the menu's "Play" button; opens the map, or the first level for a new player
    void startLoadingLevel();
    void hideMainGame();
    void removeMainScreen();        // destroys the menu, if it exists
    void activateMenuScreenTouch(); // lets the player touch the menu
    void updateSocNetworkPanelState();
    void resize();

    static inline double additionalScaleMob = 1; // scale at which the level is drawn
    static inline bool isZoom = false;           // true while the player zooms the map with two fingers
    std::shared_ptr<BubbleMain> game;            // the level that is being played

private:
    Display();
    void enterScreen(int key, NextScreenData param);
    void enterMenu();
    void createMenu();
    void enterMap(int delayFrames);
    void enterLevel(const NextScreenData& param);
    void enterMinesweeper(const NextScreenData& param);
    // Calls `step` after a delay of `frames` (in units of 1/30 s), unless switchScreen() is called again before that.
    void callLater(int frames, std::function<void()> step);

    void removeMenu() { removeMainScreen(); }
    void showMap();
    void addMapToScene();
    void hideMap();
    void leaveMapLater(int delayFrames, std::function<void()> createScreen);
    void replaceMapByLevel(const NextScreenData& param);
    void loadLevel(const NextScreenData& param);
    void createLevel(const NextScreenData& param);
    void showLevel();
    void onLevelShown();
    void layOutLevel();
    void fitLevelToScreen();
    void startFirstLevel();
    void updateMapWhenUncovered();
    void trackEndOfLevel(int result) const; // `result`: one of the constants BubbleMain::END_GAME_...

    int currentScreen_ = MENU_SCREEN, previousScreen_ = MENU_SCREEN;
    int screenSwitchCount_ = 0;
    bool isOpeningFirstLevel_ = false; // true while the game opens the first level for a new player, directly from the menu
    double levelFinalY_ = 0;           // y position of the level after it has slid in from above
    rt::Weak<Map> map_;
    std::unique_ptr<MapZoom> mapZoom_;
    std::shared_ptr<MenuPanel> menu_;
    std::shared_ptr<MainPanelMobile> mapPanel_;
    std::shared_ptr<GamePanel> gamePanel_;
};

} // namespace hollyfen
