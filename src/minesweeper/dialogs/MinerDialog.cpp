#include "minesweeper/dialogs/MinerDialog.h"

#include "app/Display.h"
#include "base/SharedManager.h"
#include "base/Timestamp.h"
#include "base/lang/LangManager.h"
#include "data/UserBoosters.h"
#include "level/dialogs/Portrait.h"
#include "map/MainPanel.h"
#include "map/Map.h"
#include "minesweeper/MinerManager.h"
#include "minesweeper/MinesweeperManager.h"
#include "minesweeper/dialogs/MinerPlayerItem.h"
#include "minesweeper/dialogs/MinerRules.h"
#include "minesweeper/dialogs/MinerWinGame.h"
#include "minesweeper/dialogs/MinesweeperDifficult.h"
#include "runtime/data/Utf8.h"
#include "server/Connection.h"
#include "toolkit/containers/VScroll.h"
#include "toolkit/windows/LevelLoadingPanel.h"
#include "tutorial/HelperHF.h"

namespace hollyfen {

namespace {

constexpr const char* SO_MINER_RULES = "showMinerRules";
constexpr int BIG_TOP = 100, SMALL_TOP = 10, NUM_DIFFICULTS = 3;
constexpr double tileGap = 5, tileRowWidth = 3 * 314 + 2 * 45;

int lastShownRank() { return MinerManager::miner_type.text() == MinerManager::BIG_TOP ? BIG_TOP : SMALL_TOP; }

// Returns the row to which the top list scrolls: the player's own row, or the first row if the player is far below the list.
int rowToShow(int rowCount) {
    const int ownRow = MinerManager::playerRank - 1;
    const bool isNearList = ownRow <= rowCount; // in the list, or directly below it
    return isNearList ? ownRow : 0;
}

bool isWaitingToOpen(const Dialog* window) { return window && window->currentState() == Dialog::WAITING_TO_SHOW; }

} // namespace

// This dialog is the lobby of the minesweeper mini-game. Called when the game server has sent the mini-game's data, and after a
// game. Opens the lobby. If the player has never seen the rules on this device, opens the rules first.
void MinerDialog::open() {
    LevelLoadingPanel::getInstance().hideWithoutCook(); // hides the spinner
    if (!Display::isMap()) return;                      // the player may have left the map before the server's response arrived

    // Between two tournaments, the player cannot play. Hide the mini-game's button, and let the player use the map again.
    if (MinerManager::timeLeft <= 0) {
        MinerManager::setEnabled(false);
        return unlockMap();
    }

    HelperHF::CAN_SHOW_QUEST_HELPER = false; // the tutorial about quests must not start until the player has left the lobby

    // Open the lobby or the rules. The window with the rules opens the lobby when the player continues.
    const bool hasSeenRules = SharedManager::getSetting(SharedManager::KEY_COOKIES, SO_MINER_RULES).integer() == 1;
    if (hasSeenRules) {
        instance().show();
    } else {
        SharedManager::setSetting(SharedManager::KEY_COOKIES, SO_MINER_RULES, 1); // remembers that the player has seen the rules
        MinerRules::showBeforeStart(MinerRules::NO_DIFFICULTY_YET);
    }
}

// If the tournament has ended, requests new data before this dialog opens. The response also contains the prize that the player
// has won in the tournament.
void MinerDialog::reopen() { MinerManager::timeLeft > 0 ? open() : Connection::getTopMinerGame(&MinerDialog::open); }

void MinerDialog::unlockMap() {
    HelperHF::CAN_SHOW_QUEST_HELPER = true;
    if (MainPanel::instance) MainPanel::instance->activateButtons();
    Map::unlockMap();
}

bool MinerDialog::isShowing() {
    if (existingInstance() && existingInstance()->isSlidingIn()) return true;
    const bool isWindowWaiting = isWaitingToOpen(existingInstance()) || isWaitingToOpen(MinerRules::existingInstance()) ||
                                 isWaitingToOpen(MinerWinGame::existingInstance());
    const bool isAnyWindowOpen = !createdDialogs().empty();
    return isWindowWaiting && !isAnyWindowOpen;
}

bool MinerDialog::isOpenOrOpening() {
    return MinerManager::instance().isStarting || existingInstance() || MinerRules::existingInstance() ||
           MinerWinGame::existingInstance();
}

void MinerDialog::show() {
    if (MainPanel::instance) MainPanel::instance->deactivateButtons();
    Map::lockMap();
    disableUnfreeze();
    if (HelperHF::onScreen) HelperHF::animateHide();
    Dialog::show();
}

void MinerDialog::onShowCompleteHandler() {
    Dialog::onShowCompleteHandler();
    MinesweeperManager::isValidToPlay(); // shows a message if there is no internet connection
}

// -- content

// Fills the lobby of the minesweeper mini-game. Called when the window opens, and again when the screen is rotated.
void MinerDialog::fillLayout() {
    // Show the title, and how long the tournament still lasts.
    setTextOf("header", LangManager::get("title_cherry_boom"));
    setTextOf("timer_title", rt::utf8::upper(LangManager::get("time_end_tur")));
    setTextOf("timer_counter", Timestamp::formatTimeShort(MinerManager::timeLeft));

    // Connect the buttons. Only one of the two play buttons is visible: "play_btn" if the next game is free, otherwise
    // "play_btn_money" with the price.
    onPress("help_btn", "?", [this] { openRules(); });
    connectPlayButtons("play_btn", "play_btn_money");

    showPlayerData();      // the player's rank, name and stars
    showDifficultyTiles(); // the tiles with which the player selects a difficulty
    showTopList();         // the best players of the tournament
}

void MinerDialog::showPlayerData() {
    setTextOf("you_level", std::to_string(MinerManager::playerRank));
    setTextOf("you_name", MinerPlayerItem::currentPlayerName());
    setTextOf("you_star_counter", std::to_string(MinerManager::totalStars));
    Portrait{Portrait::ofPlayer().photoUrl, UserBoosters::hasSubscription()}.showIn(*this, "avatar", "vip_sticker");
}

// Shows a tile for each difficulty of the minesweeper mini-game. The player taps a tile to select its difficulty.
void MinerDialog::showDifficultyTiles() {
    if (hasChild("diff_title")) setTextOf("diff_title", LangManager::get("text_choose_compl"));

    // Make the tiles smaller if the layout does not have enough space for all of them.
    rt::Sprite& holder = getChild<rt::Sprite>("diff_placeholder");
    holder.setScale(std::min(1.0, holder.width() / tileRowWidth));

    // Add the tiles from left to right.
    tiles_.clear(); // if there were other tiles, they were destroyed with the window's previous content
    for (int difficulty = 0; difficulty < NUM_DIFFICULTS; ++difficulty) {
        const auto tile = holder.add(rt::make<MinesweeperDifficult>(difficulty));
        tile->setX(difficulty * (tile->width() + tileGap));
        // Ignore taps while this window closes or a game starts (`isBusy`).
        tile->on(TOUCH, this, [this, difficulty](rt::Event& event) {
            if (static_cast<rt::TouchEvent&>(event).ended() && !isBusy()) selectDifficulty(difficulty);
        });
        tiles_.emplace_back(tile.get());
    }

    // Highlight the difficulty that the player has selected last.
    selectDifficulty(chosenDifficulty_);
}

void MinerDialog::selectDifficulty(int difficulty) {
    chosenDifficulty_ = difficulty;
    for (const auto& tile : tiles_) tile->difficulty() == difficulty ? tile->setSelected() : tile->removeSelect();
}

// Shows the best players of the minesweeper tournament in a list that the player can scroll.
void MinerDialog::showTopList() {
    // Create a row for each player. The list of the server may be longer than the list that the player sees.
    const auto rows = rt::make<rt::Sprite>();
    for (const rt::Value& entry : MinerManager::topList.items()) {
        const int place = entry["place"].integer();
        if (place > lastShownRank()) break;
        if (place > 0) rows->add(rt::make<MinerPlayerItem>(entry));
    }

    // Put the rows into the list.
    rt::Sprite& holder = getChild<rt::Sprite>("toplist_holder");
    VScroll& scroll = getChild<VScroll>("scroll_top");
    const double scrollBarWidth = scroll.width();
    scroll.setContent(holder, *rows);

    // A short list needs no scroll bar. Then move the rows to the middle of the free space.
    const bool hasScrollBar = scroll.scrollMax != 0;
    if (!hasScrollBar) holder.setX(holder.x() + scrollBarWidth / 2);

    // Scroll to the player's own row, or to the first row if the player is far below the list.
    scroll.scrollTo(rowToShow(rows->childCount()));
}

// -- closing

void MinerDialog::openRules() {
    if (isBusy()) return;
    MinerRules::showBeforeStart(chosenDifficulty_);
    hide();
}

void MinerDialog::onBack() { topmostPopup() ? topmostPopup()->onBack() : close(); }

void MinerDialog::onCloseTriggeredHandler() {
    if (isBusy()) return;
    enableUnfreeze();
    hide(); // does nothing while another window is in front of this dialog
    if (isClosingOrClosed()) unlockMap();
}

void MinerDialog::destruct() {
    if (isParsed_) {
        HelperHF::CAN_SHOW_QUEST_HELPER = true;
        if (!isClosingOrClosed()) unlockMap(); // this dialog was destroyed without being closed, so the map is still locked
    }
    SingletonDialog::destruct();
}

} // namespace hollyfen
