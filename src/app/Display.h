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

// Parameters for the next screen.
struct ScreenParam {
    int timeout = 0;                // delay before the screen is built, in frames of TimeoutUtil
    rt::Value level;                // the level's record with its `id`
    rt::Value amulets;              // record with the ids of the amulets chosen for the level
    std::function<void()> callback; // map: called after the switch; mini-game: builds the screen
};

// Manages the current screen and switches to another one behind the loading panel. The objects and pictures of a screen are
// created when the player enters it and freed when they leave it.
class Display : public rt::Owner {
public:
    static constexpr int MENU_SCREEN = 0, MAP_SCREEN = 1, GAME_SCREEN = 2, GAME_MINESWEEPER = 3;
    static constexpr int LOADING_LEVEL = 4; // only used in the statistics

    static Display& getInstance();
    static rt::Dispatcher& GLOBAL_DISPATCHER(); // dispatches GuiEvent
    static void dispEvent(std::string_view type, rt::Value param = {});

    static void switchScreen(int key, ScreenParam param = {});
    static bool isMenu() { return getInstance().screen_ == MENU_SCREEN; }
    static bool isMap() { return getInstance().screen_ == MAP_SCREEN; }
    static bool isGame() { return getInstance().screen_ == GAME_SCREEN; }
    static bool isMinesweeperGame() { return getInstance().screen_ == GAME_MINESWEEPER; }
    int screen() const { return screen_; }

    // Disable and enable touches on everything below a window.
    static void freezeAll();
    static void unfreezeAll();

    void initSplash() { switchScreen(MENU_SCREEN); }
    void initLayers(); // the menu's "Play" button: opens the map, or the first level for a new player
    void startLoadingLevel();
    void hideMainGame();
    void removeMainScreen();
    void activateMenuScreenTouch();
    void updateSocNetworkPanelState();
    void resize();

    static inline double additionalScaleMob = 1; // scale of the level on the screen
    static inline bool isZoom = false;           // true while the player zooms the map with two fingers
    std::shared_ptr<BubbleMain> game;            // the level that is being played

private:
    Display();
    void enter(int key, ScreenParam param);
    void enterMenu();
    void enterMap(const ScreenParam& param);
    void enterGame(const ScreenParam& param);
    void enterMinesweeper(const ScreenParam& param);
    // Runs a step of the current switch after a delay. The step is skipped if another switch has started by then.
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
    bool firstPlay_ = false; // true if the first level starts directly from the menu
    double levelRestingY_ = 0;
    rt::Weak<Map> map_;
    std::unique_ptr<MapZoom> zoom_;
    std::shared_ptr<MenuPanel> menu_;
    std::shared_ptr<MainPanelMobile> mapPanel_;
    std::shared_ptr<GamePanel> gamePanel_;
};

} // namespace hollyfen
