#include "minesweeper/boosters/MinesweeperBoosterManager.h"

#include "app/Main.h"
#include "base/lang/LangManager.h"
#include "base/log/Log.h"
#include "base/sound/SoundManager.h"
#include "data/ShopListItems.h"
#include "data/UserBoosters.h"
#include "level/boosters/BoosterCursorView.h"
#include "level/boosters/BoosterManager.h"
#include "level/field/BubbleBallSelector.h"
#include "minesweeper/MinesweeperGamePanel.h"
#include "minesweeper/MinesweeperManager.h"
#include "minesweeper/field/CellView.h"
#include "minesweeper/field/MinerField.h"
#include "server/Connection.h"
#include "shop/PurchaseProofPopUp.h"
#include "toolkit/Root3d.h"
#include "toolkit/windows/CustomPopup.h"

namespace hollyfen {

namespace {

constexpr int listenDelayMilliseconds = 50;
constexpr double cursorMoveSeconds = 0.1;
// After the purchase of a booster, the game waits this long before it uses the booster. Without this delay, the purchase window
// would cover the start of the booster's animation.
constexpr double secondsAfterPurchase = 0.5;

// The booster for which the player is selecting a cell.
struct TargetSelection {
    std::shared_ptr<Booster> booster;
    rt::Weak<BoosterCursorView> cursor; // shows the booster on the field
    rt::Weak<CellView> cellView;        // the selected cell; null: none yet
} targetSelection;

MinesweeperGamePanel& panel() { return *MinesweeperGamePanel::currentInstanse; }

// True for the tambourine booster (BOOST_PLUS_1) and the cat booster, which act immediately. For other boosters, the player first
// selects a cell.
bool isInstant(const Booster& booster) {
    return booster.numericId() == ShopListItems::BOOST_PLUS_1 || booster.numericId() == ShopListItems::BOOST_CAT;
}

// The locust acts on a whole row, so its cursor stays at the start of the row.
bool targetsWholeRow() { return targetSelection.booster->numericId() == ShopListItems::BOOST_LOCUST; }
double fieldLeftEdge() { return MinesweeperManager::fieldBounds().left(); }

// Called while the player selects a cell for a booster. A picture of the booster, the cursor, marks the selected cell. Returns
// the cursor's first place, before the player has selected a cell.
rt::Point boosterCursorStart() {
    const rt::Point centre = MinesweeperManager::gameFieldCenterPoint();

    // The locust acts on a whole row, so its cursor is at the start of a row. The field has eight rows, so its centre is between
    // two rows. Half a cell below the centre is the middle of the lower row.
    if (targetsWholeRow()) return {fieldLeftEdge(), centre.y + MinesweeperManager::DEFAULT_SIZE_CELL / 2.0};
    return centre;
}

rt::Point boosterCursorPositionAt(const CellView& cell) {
    const rt::Point centre = cell.centrePointIn(panel());
    return {targetsWholeRow() ? fieldLeftEdge() : centre.x, centre.y};
}

void removeRing() { BubbleBallSelector::setInstance(nullptr); }

// Shows a ring around the selected cell.
void showRingAround(CellView& cell) {
    removeRing(); // from the cell that was selected before
    BubbleBallSelector::instance().selectOnMinesweeperCell(&cell);
}

bool canUseBooster(const Booster& booster, rt::Point point = {}) {
    return !MinesweeperManager::engineisLockField() && MinesweeperManager::field()->tryUseBoosters(point, booster.numericId());
}

void useBooster(const Booster& booster, rt::Point point = {}) {
    MinesweeperManager::applyBooster(booster.numericId(), point);
    Connection::updateBooster(booster.numericId(), {&panel(), [](bool) { panel().updateBoosters(); }});
    panel().updateBoosters();
}

// Uses the booster as if the player had touched it again after the purchase. Does nothing if the player has really touched a
// booster in the meantime.
void useBoughtBooster(const std::shared_ptr<Booster>& booster) {
    const bool hasTouchedBooster = targetSelection.booster != nullptr;
    const bool ownsBooster = UserBoosters::getCountById(booster->numericId()) > 0;
    if (!hasTouchedBooster && ownsBooster) MinesweeperBoosterManager::proceedTouch(booster);
}

// Called when the player taps a booster that they do not own. Asks them to buy it. After the purchase, the game uses the booster.
void buyBooster(const std::shared_ptr<Booster>& booster) {
    SoundManager::playSound(MSound::SELECT_BOOSTER);

    // After the purchase, show the new number of boosters. Half a second later, use the booster.
    const auto onBought = [booster] {
        panel().updateBoosters();
        rt::clock().afterSeconds(secondsAfterPurchase, &panel(), [booster] { useBoughtBooster(booster); });
    };

    // When the window has closed, with or without a purchase, enable the hint button and the rules button again.
    const auto onClosed = [] { panel().enableButtons(); };

    // Open the window that asks the player to confirm the purchase.
    PurchaseProofPopUp::getInstance().askToBuy(*booster, {&panel(), onBought}, {&panel(), onClosed});
}

void onTouch(rt::Event& event) {
    const auto& touched = static_cast<rt::TouchEvent&>(event);
    auto* const view = dynamic_cast<CellView*>(touched.touch.target.get());
    if (!touched.ended() || touched.touch.cancelled || !view || !view->isClose()) return;
    targetSelection.cellView = view;
    MinesweeperBoosterManager::updateBoosterCursorPosition();
}

// Called when the player has tapped a booster that acts on a selected cell. Lets the player select this cell.
void activateManualBooster(const std::shared_ptr<Booster>& booster) {
    Log::add("[MinesweeperBoosterManager] activateManualBooster :: _currentBooster =", booster->name());
    SoundManager::playSound(MSound::SELECT_BOOSTER);

    // The player may just have bought this booster. The purchase is over, so reset its flag. In spite of its name,
    // `isLevelBooster` is only true while the player is buying the booster.
    booster->isLevelBooster = false;

    // Show the cursor, a picture of the booster on the field.
    BoosterCursorView* const cursor = panel().add(rt::make<BoosterCursorView>(*booster)).get();
    targetSelection = {.booster = booster, .cursor = cursor};
    MinesweeperBoosterManager::updateBoosterCursorPosition();

    // Mark the booster's button as selected. This also hides the other boosters, and shows a button to accept the selected cell
    // and a button to cancel.
    panel().setBoosterButtonSelected(booster->name(), true);

    // Listen to touches a little later. Otherwise, the touch on the booster's button would also select a cell.
    const auto listenToTouches = [cursor] { Root3d::instance->on(rt::DisplayObject::TOUCH, cursor, &onTouch); };
    rt::timers().afterMilliseconds(listenDelayMilliseconds, cursor, listenToTouches);
}

// Called when the player taps a booster in the minesweeper mini-game. Starts to use the booster. If necessary, the player first
// buys the booster or selects a cell. Returns false if the booster cannot be used now.
bool startUsing(const std::shared_ptr<Booster>& booster) {
    // The server must confirm each use of a booster. Until it has confirmed the last use, the player cannot use another booster.
    const bool isLastUseUnconfirmed = BoosterManager::purchaiseBoosterOnServer;
    if (isLastUseUnconfirmed) {
        CustomPopup::getInstance().showMessage(LangManager::get("no_internet"));
        BoosterManager::refreshLastUseBooster(); // reports the last use of a booster again
        return false;
    }

    // An instant booster acts immediately, without a selected cell. Do not waste it if it would have no effect.
    const bool wouldHaveNoEffect = isInstant(*booster) && !canUseBooster(*booster);
    if (wouldHaveNoEffect) return false;

    panel().disableButtons(); // the player cannot press the hint button and the rules button while a booster is in use

    const bool ownsBooster = UserBoosters::getCountById(booster->numericId()) > 0;
    if (!ownsBooster) {
        buyBooster(booster);
    } else if (isInstant(*booster)) {
        if (booster->numericId() == ShopListItems::BOOST_PLUS_1) SoundManager::playSound(MSound::BOOSTER_EXTRA);
        useBooster(*booster);
    } else {
        activateManualBooster(booster); // lets the player select a cell
    }
    return true;
}

} // namespace

bool MinesweeperBoosterManager::activeBooster() { return targetSelection.booster != nullptr; }

bool MinesweeperBoosterManager::isSupported(const Booster& booster) {
    return isInstant(booster) || booster.numericId() == ShopListItems::BOOST_PICK ||
           booster.numericId() == ShopListItems::BOOST_LOCUST;
}

// Called when the player taps a booster in the minesweeper mini-game. Starts to use the booster. If the player is already
// selecting a cell for this booster, the tap only cancels the selection.
void MinesweeperBoosterManager::proceedTouch(const std::shared_ptr<Booster>& booster) {
    // Do nothing after a win, during an animation, or if the player has not unlocked the booster yet.
    if (lockBoosters || MinesweeperManager::engineisLockField() || Main::player.level() < booster->requiredLevel()) return;

    // A second tap on the same booster only cancels the selection.
    const bool isSelectingCell = targetSelection.booster == booster;
    if (isSelectingCell) return deactivateManualBooster();

    // Otherwise, deactivate any other booster, and use this booster.
    deactivateManualBooster();
    const bool isInUse = startUsing(booster);
    if (!isInUse) panel().enableButtons(); // the tap has disabled the hint button and the rules button
}

// Called when the player has selected a booster or a cell for it, and when the size of the screen has changed. Moves the cursor,
// a picture of the booster on the field, to the selected cell.
void MinesweeperBoosterManager::updateBoosterCursorPosition() {
    BoosterCursorView* const cursor = targetSelection.cursor.get();
    if (!cursor) return;              // no booster is selected
    rt::clock().removeTweens(cursor); // stops the previous movement

    // If the player has not selected a cell yet, put the cursor at its first place.
    CellView* const cell = targetSelection.cellView.get();
    if (!cell) {
        const rt::Point start = boosterCursorStart();
        return cursor->setPosition(start.x, start.y);
    }

    // Mark the selected cell.
    showRingAround(*cell);
    panel().selectBoosterTarget(cell->posOnField()); // the accept button will use the booster on this cell

    // Let the cursor glide to the cell.
    const rt::Point place = boosterCursorPositionAt(*cell);
    rt::clock().tween(cursor, cursorMoveSeconds).moveTo(place.x, place.y);
}

// Uses the booster only if it still has an effect. A cascade may have opened the selected cell after the player selected it.
void MinesweeperBoosterManager::tryUseBooster(rt::Point posOnField) {
    Log::add("MinesBM.tryUseBooster");
    if (targetSelection.booster && canUseBooster(*targetSelection.booster, posOnField))
        useBooster(*targetSelection.booster, posOnField);
    deactivateManualBooster();
}

void MinesweeperBoosterManager::deactivateManualBooster() {
    Log::add("MinesBM.deactivateMB ");
    const TargetSelection last = std::exchange(targetSelection, {});
    if (!last.booster) return;
    removeRing(); // from the selected cell
    if (last.cursor) last.cursor->dispose();
    panel().setBoosterButtonSelected(last.booster->name(), false);
}

void MinesweeperBoosterManager::reset() {
    Log::add("MinesBM.dest");
    deactivateManualBooster();
    BoosterManager::purchaiseBoosterOnServer = false;
    BoosterManager::completeTimerWait();
    lockBoosters = false;
}

} // namespace hollyfen
