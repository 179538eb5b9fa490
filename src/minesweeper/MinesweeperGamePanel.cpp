#include "minesweeper/MinesweeperGamePanel.h"

#include "app/Main.h"
#include "base/NetworkEvent.h"
#include "base/lang/LangManager.h"
#include "base/log/Log.h"
#include "map/SettingsPanelMobile.h"
#include "minesweeper/MinerManager.h"
#include "minesweeper/MinesweeperManager.h"
#include "minesweeper/dialogs/MinerQuitDialog.h"
#include "minesweeper/dialogs/MinerRules.h"
#include "minesweeper/field/BombCherry.h"
#include "minesweeper/field/SapperEvent.h"
#include "minesweeper/field/StarMinesweeper.h"
#include "server/Connection.h"
#include "shop/BuySeedsPopup.h"
#include "toolkit/buttons/ButtonWithPrice.h"

namespace hollyfen {

namespace {
// Colours of the cherry picture beside the number of remaining mines. The index is the difficulty.
constexpr BombCherry::Colour cherryColours[] = {BombCherry::GREEN, BombCherry::YELLOW, BombCherry::RED};
constexpr double disabledAlpha = 0.6, starScatter = 20;
} // namespace

// This panel contains the controls around the mine field. Called when the minesweeper mini-game opens. Container::onCreated()
// creates the controls from the layout file. The rest of this function completes them.
void MinesweeperGamePanel::onCreated() {
    Container::onCreated();

    // Add a layer for the stars that fly from the opened cells to the score.
    starLayer_ = add(rt::make<rt::Sprite>());
    starLayer_->setTouchable(false);

    // Fill the controls.
    createSettingsPanel();
    showScore(0);
    createHintPanel();
    onPress("rules_btn", &MinerRules::showInGame).setTextOf("rules_txt", LangManager::get("btn_rool_game_cherry"));

    // Add a layer for the animations of the boosters, in front of the stars. Then create the buttons of the boosters.
    boosterLayer_ = add(rt::make<rt::Sprite>());
    boosterLayer_->setTouchable(false);
    createBoosters();

    createGoldDisplay();
    currentInstanse = this; // lets other classes find this panel
}

void MinesweeperGamePanel::createSettingsPanel() {
    settingsPanel_ = rt::make<SettingsPanelMobile>();
    Main::settingsPanelInstance = settingsPanel_;
    const Button& button = onPress("btnSettings", [this] { settingsPanel_->toggle(); });
    addAt(settingsPanel_, indexOf(button)); // directly behind the button
}

// Called when the minesweeper mini-game opens. Fills the hint panel. It shows how many mines are left, and has a button with
// which the player can buy a hint. The mines look like cherries.
void MinesweeperGamePanel::createHintPanel() {
    const int difficulty = MinesweeperManager::getComplexity();
    defaultHintPanelBounds_ = hintPanel().bounds(); // its size before any scaling, which the functions for the layout need

    // Show the number of mines.
    hintPanel().setTextOf("hint_title", LangManager::get("btn_hint"));
    hintPanel().setTextOf("cherry_counter", std::to_string(MinesweeperManager::getCountBomb(difficulty)));

    // Show the price of a hint on the button.
    hintPanel().getChild<ButtonWithPrice>("btn_accept").setPrice(std::to_string(MinerManager::costTip));
    hintPanel().onPress("btn_accept", [this] { onBuyHint(); });

    // Show a cherry. Its colour depends on the difficulty.
    UIParser::fitIn(rt::make<BombCherry>(cherryColours[difficulty]), hintPanel().getChild<rt::Sprite>("cherry_holder"));
}

// Called when the minesweeper mini-game opens. Shows how much gold the player has, and a button for buying gold.
void MinesweeperGamePanel::createGoldDisplay() {
    Container& gold = getChild<Container>("panelSeeds");
    defaultGoldPanelScale_ = gold.scaleX(); // the functions for the layout need this scale

    // Remove the sale badge completely. If it were only invisible, it would still make the bounds of the gold display larger.
    gold.getChild("coins_saleBadge").dispose();

    // The button opens the window that sells gold.
    gold.onPress("btnAdd", [] { BuySeedsPopup::instance().show(); });

    // Show the player's gold now, and again whenever it changes.
    Connection::GLOBAL_DISPATCHER().on(NetworkEvent::UPDATE_USER, this, &MinesweeperGamePanel::showGold);
    showGold();
}

void MinesweeperGamePanel::destruct() {
    if (currentInstanse == this) currentInstanse = nullptr;
    if (Main::settingsPanelInstance.get() == settingsPanel_.get()) Main::settingsPanelInstance = nullptr;
    boosterButtons_.clear();
    selectedButton_ = nullptr;
    Container::destruct();
}

// -- gold and score

void MinesweeperGamePanel::showGold() {
    getChild<Container>("panelSeeds").setTextOf("tfTime", std::to_string(Main::player.coins()));
}
void MinesweeperGamePanel::showScore(int score) {
    getChild<Container>("start_bucket").setTextOf("star_count", std::to_string(score));
}
void MinesweeperGamePanel::setFinalScore(int score) { showScore(score); }

void MinesweeperGamePanel::updateScore(int score, int minesLeft) {
    if (score == 0) showScore(0); // no stars are flying that would update the displayed score
    score_ = score;
    hintPanel().setTextOf("cherry_counter", std::to_string(minesLeft));
    setHintEnabled(minesLeft > 0 && canUseButtons());
}

void MinesweeperGamePanel::restart() {
    starLayer_->disposeChildren();
    starsInFlight_ = starsArrived_ = score_ = 0;
    enableButtons();
}

// -- buttons

bool MinesweeperGamePanel::canUseButtons() const { return !selectedButton_ && !MinesweeperManager::engineisLockField(); }

void MinesweeperGamePanel::setHintAndRulesEnabled(bool on) {
    setHintEnabled(on);
    getChild<Button>("rules_btn").setDisabled(!on);
}

void MinesweeperGamePanel::setHintEnabled(bool on) {
    rt::DisplayObject& button = hintPanel().getChild("btn_accept");
    button.setTouchable(on);
    button.setAlpha(on ? 1 : disabledAlpha);
}

void MinesweeperGamePanel::askToQuit() {
    if (!MinesweeperManager::engineisLockField() && !MinerQuitDialog::isOpen()) MinerQuitDialog::instance().show();
}

// Called when the player taps the hint button. A hint costs gold. It opens one of the mines without an explosion.
void MinesweeperGamePanel::onBuyHint() {
    updateGoldFromSave();
    if (!canShowHint_()) return; // for example, the animation of a booster is playing

    if (!hasGoldForHint()) {
        BuySeedsPopup::instance().show(); // opens the window that sells gold
        return;
    }

    const bool isOnline = MinesweeperManager::isValidToPlay(); // if not, this call also shows a message
    if (isOnline) buyHint();
}

// The player's gold is in the save, and a copy of this number is in `Main::player`. Updates this copy.
void MinesweeperGamePanel::updateGoldFromSave() {
    const int gold = Connection::load()["user"]["coins"].integer(Main::player.coins());
    if (gold == Main::player.coins()) return;
    Log::add("[MinesweeperGamePanel] onBuyHint saveObj.user.coins != Main.player.coins");
    Main::player.setCoins(gold);
    showGold();
}

// The server can change the price of a hint. Even if the price is 0, a player without any gold cannot get a hint.
bool MinesweeperGamePanel::hasGoldForHint() {
    const bool hasAnyGold = Main::player.coins() != 0;
    return hasAnyGold && Main::player.canBuy(MinerManager::costTip);
}

// Buys a hint from the server. Disables the hint button meanwhile, so that the player does not buy a second hint.
void MinesweeperGamePanel::buyHint() {
    setHintEnabled(false);
    const auto onBought = [this] {
        Log::add("[MinesweeperGamePanel] onBuyHintComplete");
        dispatch(SapperEvent::SHOW_HINT); // opens a mine, and then enables the button again
    };
    Connection::getTipMiner({this, onBought}); // if the purchase fails, this function enables the button again
}

// -- stars

// Called when a cell without a mine opens. After a win, also called for each mine. Lets `count` stars jump out of the cell and
// fly to the score. `stagePoint`: the middle of the cell, in pixels of the stage. `fromMine`: true if the cell contains a mine;
// its stars are red
void MinesweeperGamePanel::addStars(rt::Point stagePoint, int count, bool fromMine) {
    const rt::Point point = starLayer_->toLocal(stagePoint);
    for (int i = 0; i < count; ++i) {
        // Place the star near the middle of the cell.
        const auto star = starLayer_->add(StarMinesweeper::create(fromMine));
        star->setX(point.x + rt::visualRandom().between(-starScatter, starScatter));
        star->setY(point.y + rt::visualRandom().between(-starScatter, starScatter));

        // Let the star fly. When it arrives, onStarArrived() increases the displayed score.
        star->on(StarMinesweeper::ARRIVED, this, &MinesweeperGamePanel::onStarArrived);
        star->showAnimation();
        ++starsInFlight_; // the game can only end when this number is 0 again
    }
}

void MinesweeperGamePanel::onStarArrived() {
    ++starsArrived_;
    --starsInFlight_;
    showScore(std::min(starsArrived_ * MinesweeperManager::COST_STAR, score_));
    if (starsInFlight_ == 0) dispatch(SapperEvent::COLLECTED_ALL_STAR);
}

rt::Point MinesweeperGamePanel::getTargetPointStar() {
    return currentInstanse ? currentInstanse->getChild("start_bucket").bounds().centre() : rt::Point();
}

} // namespace hollyfen
