#include "minesweeper/dialogs/MinesweeperDifficult.h"

#include "base/lang/LangManager.h"
#include "minesweeper/MinesweeperManager.h"

namespace hollyfen {

namespace {
constexpr const char* frames[] = {"newbee_diff", "amateur_diff", "master_diff"};
constexpr rt::Color selectedColour = 0x8b4d93, plainColour = 0xffffff;
} // namespace

// Fills a tile with which the player selects the difficulty of the next minesweeper game. The tile shows the number of mines
// (cherry bombs) and the stars for a won game.
void MinesweeperDifficult::onCreated() {
    Container::onCreated();
    setName(frames[difficulty_]);
    setTextOf("level_title", LangManager::get(MinesweeperManager::getTitleKey(difficulty_)));
    getChild<Container>("cherry_level").setFrame(frames[difficulty_]); // selects the picture for this difficulty
    setTextOf("cherry_counter", std::to_string(MinesweeperManager::getCountBomb(difficulty_)));
    setTextOf("star_counter", std::to_string(MinesweeperManager::getCountStars(difficulty_)));
    removeSelect(); // shows the tile as not selected
}

void MinesweeperDifficult::showSelected(bool on) {
    getChild("bg_active").setVisible(on);
    getChild("bg_default").setVisible(!on);
    for (const char* text : {"level_title", "cherry_counter", "star_counter"})
        getChild<rt::Text>(text).setTextColor(on ? selectedColour : plainColour);
}

} // namespace hollyfen
