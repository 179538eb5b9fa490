#include "minesweeper/dialogs/MinesweeperDialogBase.h"

#include "analytics/OrvoStatWrapper.h"
#include "app/Main.h"
#include "base/BodyEvent.h"
#include "base/Timestamp.h"
#include "base/lang/LangManager.h"
#include "minesweeper/MinerManager.h"
#include "minesweeper/MinesweeperManager.h"
#include "server/Connection.h"
#include "server/NetworkChecker.h"
#include "shop/BuySeedsPopup.h"
#include "toolkit/buttons/ButtonWithPrice.h"

namespace hollyfen {
namespace {

// Tells the statistics that the player has paid for a game.
void trackPayment() {
    constexpr int gameCount = 1, noLevel = 0, noItem = -1;
    OrvoStatWrapper::trackPaymentVirtual(MinerManager::costGame, gameCount, Main::player.ab_test, noLevel, noItem,
                                         std::to_string(OrvoStatWrapper::PAY_FROM_MINER));
}

} // namespace

void MinesweeperDialogBase::onCreated() {
    Dialog::onCreated();
    Connection::GLOBAL_DISPATCHER().on(BodyEvent::MINESWEEPER_ACTION_TICK, this, [this] {
        if (playForFreeButton_ && !isBusy()) updateOffer();
    });
}

void MinesweeperDialogBase::connectPlayButtons(const char* freeButton, const char* pricedButton) {
    playForFreeButton_ = &onPress(freeButton, LangManager::get("button_play"), [this] { onPlay(PriceKind::Free); });
    playForGoldButton_ = &onPress(pricedButton, LangManager::get("button_play"), [this] { onPlay(PriceKind::Gold); });
    getChild<ButtonWithPrice>(pricedButton).setPrice(std::to_string(MinerManager::costGame));
    updateOffer();
}

bool MinesweeperDialogBase::isFree() const { return MinerManager::freeGames > 0; }

void MinesweeperDialogBase::updateOffer() {
    playForFreeButton_->setVisible(isFree());
    playForGoldButton_->setVisible(!isFree());
    updateOfferText(isFree());
}

std::string MinesweeperDialogBase::freeGamesText(bool free) {
    if (free) return LangManager::getText("text_cherry_explosion_2", MinerManager::freeGames);
    const int wait = MinerManager::timeBeforeNextGame; // in seconds; usually one day at most, but the server may send more
    const auto format = wait > MinerManager::TIME_TO_NEXT_GAME ? Timestamp::formatTimeShort : Timestamp::formatTime;
    return LangManager::getText("text_cherry_explosion_3", format(wait));
}

// Called when the player presses a Play button for the minesweeper mini-game. There is one button for free games, and one for
// games that cost gold. `price` tells which button was pressed.
void MinesweeperDialogBase::onPlay(PriceKind price) {
    if (isBusy()) return; // the window is closing, or the server is already starting a game

    // Without an internet connection, the server cannot start a game.
    const bool lacksNetwork = needsNetwork() && !NetworkChecker::getInstance().networkAvailable();
    if (lacksNetwork) return; // networkAvailable() has told the player

    // The server may have just reported that no free game is left. Then show the button with the price instead.
    if (price == PriceKind::Free && !isFree()) return updateOffer();

    // If the player has too little gold, open the window that sells gold.
    if (price == PriceKind::Gold && !Main::player.canBuy(MinerManager::costGame)) return BuySeedsPopup::instance().show();

    // Start the game. If it costs gold, the server takes the gold. trackPayment() only informs the statistics.
    play();
    if (price == PriceKind::Gold) trackPayment();
}

// Called when the player wants to start a game of minesweeper. Asks the server for permission, because a game can cost gold.
void MinesweeperDialogBase::requestGameStart(int difficulty) {
    requestState_ = RequestState::Pending; // until the server answers, the player cannot close the dialog
    difficulty_ = difficulty;

    // The server lets the player start. Close this dialog. When it has closed, the game starts.
    const auto granted = [this] {
        requestState_ = RequestState::Accepted;
        MinesweeperManager::prepareToGame(); // only has an effect for testers
        hide();
    };
    // The server refuses or does not answer. The dialog stays open, and the player can try again.
    const auto refused = [this] { requestState_ = RequestState::None; };

    const int difficultyOnServer = difficulty + 1; // the server counts the difficulties from 1
    Connection::startMinerGame(difficultyOnServer, {this, granted}, {this, refused});
}

// The window stays open while the server starts a game, because the player may have already paid.
void MinesweeperDialogBase::onCloseTriggeredHandler() {
    if (!isBusy()) Dialog::onCloseTriggeredHandler();
}

void MinesweeperDialogBase::onHideCompleteHandler() {
    if (willStartGame()) MinesweeperManager::startGame(difficulty_);
    Dialog::onHideCompleteHandler();
}

} // namespace hollyfen
