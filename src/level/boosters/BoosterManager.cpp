#include "level/boosters/BoosterManager.h"

#include "app/Display.h"
#include "app/Main.h"
#include "assets/Root3dAsset.h"
#include "base/GuiEvent.h"
#include "base/NetworkEvent.h"
#include "base/lang/LangManager.h"
#include "base/log/Log.h"
#include "base/sound/SoundManager.h"
#include "data/ShopListItems.h"
#include "data/UserBoosters.h"
#include "level/BubbleBackground.h"
#include "level/BubbleMain.h"
#include "level/boosters/BoosterCursor.h"
#include "level/boosters/BoosterHand.h"
#include "level/boosters/BoosterUse.h"
#include "level/field/BubbleField.h"
#include "level/field/SelectionCells.h"
#include "level/hud/FloatingWordsLayer.h"
#include "level/hud/GamePanel.h"
#include "server/Connection.h"
#include "toolkit/windows/CustomPopup.h"
#include "toolkit/windows/LevelLoadingPanel.h"
#include "tutorial/HelperHF.h"

namespace hollyfen {

namespace {

// Delay in milliseconds before the field can be tapped, so that the tap that selects a booster does not also choose a cell.
constexpr int tapDelayMilliseconds = 50;
constexpr int noBooster = -1;

// Code of the booster whose use was last reported to the server, such as BOOST_PICK. The code is kept when the level ends.
int lastUsedBooster = noBooster;
// While this timer runs, the use of a booster is not reported again, because the server may still answer the first report.
std::shared_ptr<rt::DelayedCall> answerWaitTimer;

// A clearer name for this flag. It is true until the server has confirmed the last use of a booster.
bool& isBoosterUseUnconfirmed = BoosterManager::purchaiseBoosterOnServer;

OwnedCallback<bool> makeUpdateDoneCallback() {
    return [](bool) { BoosterManager::onUpdateDone(); };
}

BubbleField& field() { return *BubbleField::getInstance(); }

class BoosterSelection : public LevelPart {
public:
    void proceedTouch(const ShopListItems::Item& booster);
    void deselectBooster(); // works even while the tutorial is visible

    rt::Weak<BoosterCursor> cursor;
    rt::Weak<BoosterHand> hand; // null until the player has tapped a cell to use the hand
    int useCount = 0;

private:
    void usePieceValueBooster();
    void useFiveMovesBooster();
    void useOrSelect(const ShopListItems::Item& booster);
    void selectBooster();
    void listenToTouches();
    void highlightCells();
    void onTouch(rt::TouchEvent& event);
    bool chooseCell(BubbleCell& cell);
    bool canUseHandOn(BubbleCell& cell) const;
    void buyIfNeededAndUse(std::function<void()> use);
    void useOnCell(BubbleCell& cell);
    void useBoosterComplete();

    ShopListItems::Item selectedBooster_;
    bool mustBuyBooster_ = false, isBuyingBooster_ = false;
    rt::TimerId tapDelayTimer_ = 0;
};

// Called when the player taps a booster, an item that helps in a level. The tap has one of these effects:
// - If the booster is already selected, the tap deselects it.
// - If the booster needs a cell, the tap selects it. The player must then tap a cell.
// - Other boosters are usually used immediately.
void BoosterSelection::proceedTouch(const ShopListItems::Item& booster) {
    // Ignore the tap during a purchase or a turn, or if the player has not unlocked this booster yet.
    if (isBuyingBooster_ || !BoosterUse::canUse(*booster)) return;

    // During the tutorial, the player must use the selected booster and cannot choose another one.
    const bool isTutorialRunning = HelperHF::onScreen || HelperHF::fieldIgnoresTouches;
    if (selectedBooster_ && isTutorialRunning) return;

    // Deselect the old booster. If the player has tapped the same booster again, this is all.
    const bool wasSelected = selectedBooster_ == booster;
    deselectBooster();
    if (wasSelected) return;

    // The player can use the next booster only when the server has confirmed the last use. If it has not done this yet, the
    // device is probably offline. Tell this to the player, and report the last use again.
    if (isBoosterUseUnconfirmed) {
        CustomPopup::getInstance().showMessage(LangManager::get("no_internet"));
        return BoosterManager::refreshLastUseBooster();
    }

    // Use the booster, or select it.
    useOrSelect(booster);
}

// Called when the player has tapped a booster. Uses the booster now, or waits until the player taps a cell.
void BoosterSelection::useOrSelect(const ShopListItems::Item& booster) {
    field().resetSelectBeforeUseBooster(); // deselects the piece that the player has selected

    // If the player does not own the booster, they must have enough gold to buy it.
    mustBuyBooster_ = UserBoosters::getCountById(booster->numericId()) < 1;
    if (mustBuyBooster_) {
        // Let the player hear the tap. A booster that they own makes a sound by itself as soon as it is used or selected below.
        SoundManager::playSound(MSound::SELECT_BOOSTER);
        const bool hasEnoughGold = Main::player.canBuy(booster->getLevelPrice());
        if (!hasEnoughGold) return;
    }

    selectedBooster_ = booster;
    switch (booster->numericId()) {
    case ShopListItems::BOOST_PLUS_1: return usePieceValueBooster();
    case ShopListItems::FIVE_MOVES: return useFiveMovesBooster();
    default: return selectBooster(); // waits until the player taps a cell
    }
}

// Called when the player has tapped the booster "plus one". It raises the value of all pieces that the player must collect. Each
// of them then counts as one piece more.
void BoosterSelection::usePieceValueBooster() {
    // If there are no such pieces, show a message. The player keeps the booster.
    const bool hasSuitablePieces = BoosterUse::canUsePieceValueBooster(); // also shows the message
    if (!hasSuitablePieces) {
        selectedBooster_ = nullptr;
        return;
    }

    // Use the booster. If the player does not own it yet, buy it first.
    buyIfNeededAndUse([this] {
        BoosterUse::raisePieceValues();
        useBoosterComplete(); // takes the booster away from the player
    });
}

// Called when the player has tapped the booster "five moves". Gives them five more moves.
void BoosterSelection::useFiveMovesBooster() {
    if (mustBuyBooster_) return selectBooster(); // the player does not own the booster yet; the next tap on the field buys it

    const int boosterNumber = selectedBooster_->numericId();
    BoosterUse::giveFiveMoves();
    selectedBooster_ = nullptr; // deselectBooster() is not needed, because selectBooster() has not shown the cursor yet
    Connection::updateBooster(boosterNumber, makeUpdateDoneCallback());
}

// Called when the player has tapped a booster that is used on a cell. Shows the booster as a cursor over the field, and waits
// until the player taps a cell.
void BoosterSelection::selectBooster() {
    Log::add("BOOSTER begin:", selectedBooster_->name());
    Root3dAsset::unloadRes_BOOSTERS(); // frees the pictures of the boosters that were selected before
    SoundManager::playSound(MSound::SELECT_BOOSTER);
    Display::dispEvent(GuiEvent::BOOSTER_CHOOSE, selectedBooster_->id); // tells the field which booster is selected

    // Show the cursor.
    cursor = boosterLayer().add(rt::make<BoosterCursor>(*selectedBooster_)).get();
    cursor->show();

    // Show the player that the booster is selected: mark its button, show its name, and let a wave of light run over the field.
    if (GamePanel::instance) GamePanel::instance->setBoosterButtonSelected(selectedBooster_->name(), true);
    FloatingWordsLayer::showBigText("booster_name_" + selectedBooster_->id);
    BubbleMain::getInstance()->fieldBackground->doLightAnim2();

    // Wait for the tap on a cell. Start a moment later, so that the tap on the booster does not also choose a cell.
    tapDelayTimer_ = rt::timers().afterMilliseconds(tapDelayMilliseconds, this, [this] { listenToTouches(); });

    BoosterUse::hideTutorialGuide(); // hides the cook and the arrow of the tutorial
}

void BoosterSelection::listenToTouches() {
    field().on(rt::DisplayObject::FRAME, this, &BoosterSelection::highlightCells);
    boosterLayer().on(rt::DisplayObject::TOUCH, this, &BoosterSelection::onTouch);
}

void BoosterSelection::highlightCells() {
    BubbleCell* const cell = cursor && cursor->isVisible() ? cursor->cell() : nullptr;
    if (cell == SelectionCells::currentCell()) return;
    SelectionCells::updateSingleSelection(cell);
    if (cell && selectedBooster_->numericId() == ShopListItems::BOOST_LOCUST) SelectionCells::selectRow(cell->y);
}

// The player has selected a booster, an item that helps in a level. Now they must choose a cell for it. Called for each touch,
// and also while the finger moves. The booster's cursor follows the finger. A new touch uses the booster.
void BoosterSelection::onTouch(rt::TouchEvent& event) {
    // Ignore the touch while the player must wait, for example for the server or for the end of a turn.
    const bool isSpinnerShown = LevelLoadingPanel::isSpinnerShown();
    if (isBuyingBooster_ || isSpinnerShown || !BoosterUse::isFieldReady()) return;

    // Move the cursor to the cell under the finger.
    BubbleCell* const cell = field().getCellByCoords(event.touch.globalPosition);
    if (!cell || cell->isClosed()) return; // closed: the field has a hole in this place
    if (cursor) cursor->moveToCell(cell);

    // Only the beginning of a touch chooses the cell.
    if (!event.began()) return;
    field().resetSelectBeforeUseBooster(); // deselects the piece in this cell, which the same touch has selected

    // The booster "hand" swaps the pieces of two cells, so the player must tap two cells. chooseCell() remembers the first cell
    // and returns false. Then wait for the next tap. When the player has chosen both cells, it returns true, and the hand is used
    // below like any other booster.
    const bool needsSeveralCells = Booster::severalStepBoosters(selectedBooster_->numericId());
    if (needsSeveralCells && !chooseCell(*cell)) return;

    // Use the booster if it can be used on this cell. If the player does not own it yet, buy it first.
    if (field().checkUseBooster(*cell)) buyIfNeededAndUse([this, cell] { useOnCell(*cell); });
}

// The booster "hand" swaps the pieces of two cells, so the player must tap two cells. Called for each of these taps. Returns true
// when the player has chosen both cells.
bool BoosterSelection::chooseCell(BubbleCell& cell) {
    if (!hand) hand = makeLevelPart<BoosterHand>().get(); // this is the first tap; the level owns the new hand
    const bool isGrabbingPiece = hand->isBusy();          // after the first tap, the hand takes the piece out of its cell
    if (isGrabbingPiece) return false;

    // Tell the hand which cell the player has tapped. Ignore a cell on which the hand cannot be used.
    if (canUseHandOn(cell)) hand->chooseNextCell(cell, cursor.get());
    Log::add("BoosterManager.onBoosterUpSeveralStep", hand->stateName());

    // Ask the hand what to do next.
    switch (hand->currentState()) {
    case SeveralStepBooster::STATE_READY_TO_USE: // the player has chosen both cells
        return true;
    case SeveralStepBooster::STATE_NEED_DEACTIVATE: // the player has tapped the first cell again, which cancels the booster
        BoosterManager::deactivateManualBooster();
        return false;
    default: // the player must still choose another cell
        return false;
    }
}

// Returns true if the player can choose this cell as the next cell for the hand. The first cell must contain a piece. The second
// cell can be empty.
bool BoosterSelection::canUseHandOn(BubbleCell& cell) const {
    const bool isFirstCell = !hand->firstCell();
    return field().checkUseBooster(cell) && !(isFirstCell && cell.isEmpty());
}

// Called when the player wants to use the selected booster. `use` is the function that uses it. If the player does not own the
// booster yet, this function buys it first.
void BoosterSelection::buyIfNeededAndUse(std::function<void()> use) {
    if (!mustBuyBooster_) return use();

    // Called when the player has bought the booster. Uses it if the level still waits for the player's next move. If not, the
    // player keeps the booster.
    const auto bought = [this, use] {
        isBuyingBooster_ = mustBuyBooster_ = false;
        if (selectedBooster_ && BoosterUse::isFieldReady())
            use();
        else
            deselectBooster();
        Connection::GLOBAL_DISPATCHER().dispatch(NetworkEvent(NetworkEvent::UPDATE_USER)); // the screen shows the new gold
    };

    // Called if the purchase has failed.
    const auto failed = [this] {
        isBuyingBooster_ = false;
        deselectBooster();
    };

    // Start the purchase. It calls one of the two functions when it ends.
    isBuyingBooster_ = true;
    Connection::buyLevelBooster(selectedBooster_, {this, bought}, {this, failed});
}

void BoosterSelection::useOnCell(BubbleCell& cell) {
    if (!field().tryUseBooster(cell)) return;
    hand = nullptr; // from now on, the field controls the booster's animation
    useBoosterComplete();
}

// Called as soon as the booster takes effect. Deselects the booster, takes it from the player's save and reports this to the
// server.
void BoosterSelection::useBoosterComplete() {
    ++useCount;
    lastUsedBooster = selectedBooster_->numericId();
    deselectBooster();
    isBoosterUseUnconfirmed = true; // must be set before the request is sent, because the response may come immediately
    BoosterManager::startTimerWait();
    Connection::updateBooster(lastUsedBooster, makeUpdateDoneCallback());
}

// Called when the player has used the selected booster, or no longer wants to use it. Removes everything that selectBooster() has
// added to the screen.
void BoosterSelection::deselectBooster() {
    if (!selectedBooster_) return;

    // Remove the cursor from the field, and the mark from the booster's button.
    if (hand) hand->cancel(); // the hand is an animated cursor of its own
    if (cursor) cursor->hide();
    if (GamePanel::instance) GamePanel::instance->setBoosterButtonSelected(selectedBooster_->name(), false);

    selectedBooster_ = nullptr;
    Display::dispEvent(GuiEvent::BOOSTER_CHOOSE, 0); // tells the field that no booster is selected

    // Stop waiting for a tap on a cell, and remove the highlight from the cell.
    rt::timers().cancel(tapDelayTimer_);
    boosterLayer().off(rt::DisplayObject::TOUCH, this);
    field().off(rt::DisplayObject::FRAME, this);
    SelectionCells::updateSingleSelection(nullptr);
}

} // namespace

// The server must confirm each use of a booster. Until then, the player cannot use the next booster. Called when they try to do
// this. Reports the last use again. When the server has answered, onUpdateDone() is called, and the player can use boosters
// again.
void BoosterManager::refreshLastUseBooster() {
    Log::add("BoosterManager.refreshLastUseBooster");

    // In the first five seconds after the use, the answer to the first report may still come. It also leads to onUpdateDone(), so
    // there is nothing to do here. `answerWaitTimer` only exists during these five seconds.
    const bool mayAnswerStillCome = answerWaitTimer != nullptr;
    if (mayAnswerStillCome) return;

    // Report the use again. If there is no use to report, let the player use boosters now.
    if (lastUsedBooster == noBooster)
        onUpdateDone();
    else
        Connection::repeatBoosterUseReport(lastUsedBooster, &BoosterManager::onUpdateDone);

    // Tell the field that no booster is selected (0). The player must select the booster again.
    Display::dispEvent(GuiEvent::BOOSTER_CHOOSE, 0);
}

void BoosterManager::startTimerWait() {
    Log::add("BoosterManager.startTimerWait");
    rt::clock().remove(answerWaitTimer);
    answerWaitTimer = rt::clock().afterSeconds(TIMER_WAIT_DELAY / 1000.0, rt::permanentCallbackOwner(), &completeTimerWait);
}

void BoosterManager::completeTimerWait() {
    Log::add("BoosterManager.completeTimerWait");
    rt::clock().remove(std::exchange(answerWaitTimer, nullptr));
}

void BoosterManager::onUpdateDone() {
    Log::add("BoosterManager.onUpdateDone");
    isBoosterUseUnconfirmed = false;
    if (GamePanel::instance) GamePanel::instance->updateBoosters();
}

void BoosterManager::proceedTouch(const std::shared_ptr<Booster>& booster) {
    levelPart<BoosterSelection>().proceedTouch(booster);
}

void BoosterManager::deactivateManualBooster() {
    if (!HelperHF::onScreen && !HelperHF::fieldIgnoresTouches) levelPart<BoosterSelection>().deselectBooster();
}

// Moves the cursor in front of everything else in its layer.
void BoosterManager::upCursor() {
    const BoosterSelection& selection = levelPart<BoosterSelection>();
    if (selection.cursor) boosterLayer().add(selection.cursor->sharedPointer());
    if (selection.hand) selection.hand->upCursor();
}

BoosterCursor* BoosterManager::getCursor() { return levelPart<BoosterSelection>().cursor.get(); }
int BoosterManager::useCount() { return levelPart<BoosterSelection>().useCount; }

void BoosterManager::reset() {
    levelPart<BoosterSelection>().deselectBooster();
    isBoosterUseUnconfirmed = false;
    completeTimerWait();
}

} // namespace hollyfen
