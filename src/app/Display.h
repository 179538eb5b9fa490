#pragma once

#include "runtime/data/Event.h"
#include "runtime/data/Value.h"

#include <functional>
#include <memory>

namespace hollyfen {

class BubbleMain;
class GamePanel;
class MainPanelMobile;
class Map;
class MapZoom;
class MenuPanel;

// What the next screen needs.
struct ScreenParam {
    int timeout = 0;                // frames of TimeoutUtil until it is built; 0: at once
    rt::Value level;                // the level's record with its `id`
    rt::Value amulets;              // record with the ids of those chosen for it
    std::function<void()> callback; // map: at the end of the switch; mini-game: builds its screen
};

// Knows which screen is up and leads from one to the next behind the loading panel: what a screen shows is made when it is
// entered and freed when it is left, its pictures too.
class Display : public rt::Owner {
public:
    static constexpr int MENU_SCREEN = 0, MAP_SCREEN = 1, GAME_SCREEN = 2, GAME_MINESWEEPER = 3;
    static constexpr int LOADING_LEVEL = 4; // only told to the statistics

    static Display& getInstance();
    static rt::Dispatcher& GLOBAL_DISPATCHER(); // events of the interface
    static void dispEvent(std::string_view type, rt::Value param = {});

    static void switchScreen(int key, ScreenParam param = {});
    static bool isMenu() { return getInstance().screen_ == MENU_SCREEN; }
    static bool isMap() { return getInstance().screen_ == MAP_SCREEN; }
    static bool isGame() { return getInstance().screen_ == GAME_SCREEN; }
    static bool isMinesweeperGame() { return getInstance().screen_ == GAME_MINESWEEPER; }
    int screen() const { return screen_; }

    // While a window is up, what lies below it takes no touches.
    static void freezeAll();
    static void unfreezeAll();

    void initSplash() { switchScreen(MENU_SCREEN); }
    void initLayers(); // the menu's "Play", behind the loading panel: the map, or for a new player the first level
    void startLoadingLevel();
    void hideMainGame();
    void removeMainScreen();
    void activateMenuScreenTouch();
    void updateSocNetworkPanelState();
    void resize();

    static inline double additionalScaleMob = 1; // of the level on the screen
    static inline bool isZoom = false;           // two fingers are on the map
    std::shared_ptr<BubbleMain> game;            // the level that is being played

private:
    Display();
    void enter(int key, ScreenParam param);
    void enterMenu();
    void enterMap(const ScreenParam& param);
    void enterGame(const ScreenParam& param);
    void enterMinesweeper(const ScreenParam& param);
    // A step of the present switch; one that comes after the next switch does nothing.
    void later(int frames, std::function<void()> step);

    void initMap();
    void hideMap();
    void loadGame(const ScreenParam& param);
    void initGame(const ScreenParam& param);
    void showGame();
    void openLevel();
    void layLevelOut();
    void startFirstLevel();
    void onUpdateMap();
    void trackEndOfLevel(int code) const;

    int screen_ = MENU_SCREEN, previous_ = MENU_SCREEN;
    int switches_ = 0;
    bool firstPlay_ = false; // the first level starts from the menu, without a map
    double levelRestingY_ = 0;
    rt::Weak<Map> map_; // goes with the stage
    std::unique_ptr<MapZoom> zoom_;
    std::shared_ptr<MenuPanel> menu_;
    std::shared_ptr<MainPanelMobile> mapPanel_;
    std::shared_ptr<GamePanel> gamePanel_;
};

} // namespace hollyfen
