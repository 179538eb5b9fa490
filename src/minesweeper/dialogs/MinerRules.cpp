#include "minesweeper/dialogs/MinerRules.h"

#include "base/Dim.h"
#include "base/lang/LangManager.h"
#include "base/lang/TextKey.h"
#include "minesweeper/MinerManager.h"
#include "minesweeper/dialogs/MinerDialog.h"
#include "minesweeper/dialogs/MinesweeperRule.h"
#include "toolkit/containers/MobileScroll.h"

namespace hollyfen {

namespace {

using Kind = MinesweeperRule::PictureKind;
constexpr MinesweeperRule::Data listOfRules[] = {
    {"text_rool_game_2"_text, Kind::Icon, "icon_swamp"},
    {"text_rool_game_3"_text, Kind::NumberedCell},
    {"text_rool_game_4"_text, Kind::Bomb},
    {"text_rool_game_5"_text, Kind::BombAndNumbers},
    {"text_rool_game_7"_text, Kind::Icon, "icon_pick"},
    {"text_rool_game_8"_text, Kind::Icon, "icon_locust"},
    {"text_rool_game_9"_text, Kind::Icon, "icon_plus1"},
    {"text_rool_game_10"_text, Kind::Icon, "icon_cat"},
};

} // namespace

void MinerRules::showBeforeStart(int difficulty) {
    if (isOpen()) return;
    MinerRules& rules = instance();
    rules.difficultyToStart_ = difficulty;
    rules.disableUnfreeze();
    rules.show();
}

// Fills the window that explains the rules of the minesweeper mini-game. Called when the window opens, and again when the screen
// is rotated.
void MinerRules::fillLayout() {
    setTextOf("header", LangManager::get("title_rool_game"));
    setTextOf("title", LangManager::get("text_rool_game_1"));

    // Only one of these two buttons is visible: "play_button" if the player need not pay, otherwise "buy_button" with the price.
    connectPlayButtons("play_button", "buy_button");
    if (wasOpenedInGame()) { // a game is already running, and "play_button" continues it for free
        setTextOf("play_button", LangManager::get("button_continue"));
        buttonClose_->setVisible(false);
    }

    // Show the rules in a list that the player can scroll.
    const auto rows = rt::make<rt::Sprite>();
    for (const MinesweeperRule::Data& rule : listOfRules) rows->add(rt::make<MinesweeperRule>(rule));
    MobileScroll& scroll = getChild<MobileScroll>("scroll");
    scroll.setContent(getChild<rt::Sprite>(Dim::isPortrait() ? "rule_items_holder" : "rule_items_holder_land"), *rows);
    scroll.scrollTo(0);
}

void MinerRules::closeAtTournamentEnd() {
    if (isOpen() && !existingInstance()->wasOpenedInGame()) existingInstance()->onCloseTriggeredHandler();
}

// Called when this window has closed. The player then sees the game or the lobby. But if the tournament is over, there is no
// lobby, and the player returns to the map.
void MinerRules::onHideCompleteHandler() {
    const bool isGameRunningOrStarting = wasOpenedInGame() || willStartGame();
    const bool isTournamentOver = MinerManager::timeLeft == 0;
    if (isGameRunningOrStarting) return MinesweeperDialogBase::onHideCompleteHandler();
    if (isTournamentOver) return returnToMap();
    MinesweeperDialogBase::onHideCompleteHandler();
    MinerDialog::instance().show(); // the lobby
}

void MinerRules::returnToMap() {
    enableUnfreeze(); // so that the next call enables touches on the map
    MinesweeperDialogBase::onHideCompleteHandler();
    MinerDialog::unlockMap(); // the lobby may also have locked the map's levels and buttons
}

} // namespace hollyfen
