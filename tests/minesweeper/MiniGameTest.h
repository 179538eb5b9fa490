#pragma once

#include "map/Map.h"
#include "minesweeper/MinerManager.h"
#include "minesweeper/MinesweeperManager.h"
#include "minesweeper/field/MinerField.h"
#include "shop/ShopTest.h"

namespace hollyfen {

// Base class for tests of the minesweeper mini-game. A tournament is running.
struct MiniGameTest : ShopTest {
    // Numbers of the cells with mines, counted row by row from 0. With these mines, a tap on the upper left cell opens 15 cells.
    const std::vector<int> knownMines{11, 35, 41, 5, 23, 53, 63, 38};

    MiniGameTest() { setStock(R"({"settings": {"miner": 1}})"); }

    void openMapAs(const world::Player& who = {.level = 12, .gold = 200}) {
        startLoggedIn(who);
        goToMap();
    }
    // Opens the lobby for the first time. On the first visit, a window with the rules opens before the lobby. This function
    // closes that window.
    void openLobby() {
        press("mines_btn");
        press("close_button", 3);
    }
    void startGame(const std::vector<int>& mines, const char* button = "play_btn") {
        press(button, 6);
        ASSERT_TRUE(MinesweeperManager::activeGame());
        field().restart(mines);
    }
    void startGameWithKnownMines(const world::Player& who = {.level = 12, .gold = 200}) {
        openMapAs(who);
        openLobby();
        startGame(knownMines);
    }
    static MinerField& field() { return *MinesweeperManager::field(); }
    void tapCell(int place) { driver.press(fmt::format("cell{}{}", place % 8, place / 8)); }
    void setFreeGameCount(int count) {
        myAccount().set("miner", rt::Value::record({{"free_games", count},
                                                    {"next_games", world::World::now() + 600},
                                                    {"round_ends", world::World::now() + 3600}}));
    }
    int sentCommandCount(const std::string& command) const {
        return int(std::ranges::count(world.requests("game"), command, &world::Request::name));
    }
    bool canPress(const std::string& button) const {
        try {
            return driver.touchPoint(button), true;
        } catch (const drive::ActionError&) {
            return false;
        }
    }
    void expectMapReacts() {
        ASSERT_EQ(windowNames(), "");
        press("btnShop");
        EXPECT_EQ(windowNames(), "ShopDialog");
        pressBack();
        press(std::to_string(Main::player.level() - 1), 3);
        EXPECT_EQ(windowNames(), "LevelInfoDialog");
        press("close_button");
    }
};

} // namespace hollyfen
