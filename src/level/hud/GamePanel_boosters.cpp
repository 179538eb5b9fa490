#include "level/hud/GamePanel.h"

#include "analytics/KontagentApiWrapperMobile.h"
#include "app/Display.h"
#include "base/Dim.h"
#include "base/GuiEvent.h"
#include "base/log/Log.h"
#include "base/sound/SoundManager.h"
#include "data/ShopListItems.h"
#include "data/UserBoosters.h"
#include "data/Userlevels.h"
#include "level/BubbleBackground.h"
#include "level/BubbleMain.h"
#include "level/boosters/BoosterCursor.h"
#include "level/boosters/BoosterEffect.h"
#include "level/boosters/BoosterLesson.h"
#include "level/boosters/BoosterUse.h"
#include "level/field/BubbleBallSelector.h"
#include "level/field/BubbleField.h"
#include "level/field/SelectionCells.h"
#include "level/hud/BoosterButton.h"
#include "level/hud/FloatingWordsLayer.h"
#include "level/mechanics/MegaHarvest.h"
#include "runtime/anim/Time.h"
#include "server/Connection.h"
#include "server/services/GP.h"
#include "shop/PurchaseProofPopUp.h"
#include "toolkit/buttons/Button.h"
#include "toolkit/windows/LevelLoadingPanel.h"
#include "tutorial/HelperHF.h"

#include <algorithm>

// The booster buttons beside the field. BubbleField applies the effects of the boosters.
namespace hollyfen {

namespace {

constexpr const char* acceptButtons[] = {"boosterAcceptBtnLands", "boosterAcceptBtnPortr"};
constexpr const char* declineButtons[] = {"boosterDeclineBtnLands", "boosterDeclineBtnPortr"};
constexpr double buttonScale = 0.5, alphaWithoutChosenCell = 0.5;
// Milliseconds after a tap on a booster until the player can choose a cell.
constexpr int aimingDelayMilliseconds = 50;
constexpr int boosterNameDelayMilliseconds = 200; // milliseconds until the name of the selected booster appears over the field
constexpr double secondsAfterPurchase = 0.5;
constexpr double doubleClickMilliseconds = 500; // longest time between the two taps

BubbleField& field() { return *BubbleField::getInstance(); }

// Hides the spinner, which is shown during a request to the server and blocks all touches.
void hideSpinner() {
    const bool isSpinnerShown = LevelLoadingPanel::isSpinnerShown();
    if (isSpinnerShown) LevelLoadingPanel::getInstance().hideWithoutCook();
}

// Deselects the piece that the player touched in order to choose a cell for a booster. Otherwise, the player's next touch could
// swap this piece.
void deselectTouchedPiece() {
    SelectionCells::stopGroupSelection();
    field().resetSelectBeforeUseBooster();
}

} // namespace

// A booster is an item that helps the player in a level. Called when a level opens. Creates a button for each booster.
void GamePanel::createBoosters() {
    rt::Sprite& bar = getChild<rt::Sprite>("panelBoosters");
    for (const ShopListItems::Item& booster : ShopListItems::getInstance().getListGameBooster()) {
        BoosterButton* const button = boosterButtons_.emplace_back(bar.add(rt::make<BoosterButton>(booster)).get());
        button->setScale(buttonScale);
        if (!button->hasPicture()) continue; // the player cannot tap a button without a picture

        // When the player taps the button, use or select the booster. Ignore the tap during the bonus round (MegaHarvest). Also
        // ignore it if the buttons have just moved, because the player may then hit the wrong button.
        button->on(TOUCH, this, [this, booster](rt::Event& event) {
            const bool isTap = static_cast<rt::TouchEvent&>(event).began();
            if (isTap && !MegaHarvest::isActive() && !haveButtonsJustMoved()) proceedTouch(booster);
        });
    }
    setIndexOf(bar, 0); // behind the other parts of the panel

    // While a booster is selected, the player can accept or decline it with these buttons. Each button exists twice: for
    // landscape screens and for portrait screens.
    for (const char* name : acceptButtons) onPress(name, [this] { useBoosterOnChosenCell(); });
    for (const char* name : declineButtons) onPress(name, [this] { declineBooster(); });

    // Show how many boosters the player owns.
    updateBoosters();
}

// Returns true if the booster buttons moved less than half a second ago. The second tap of a double click would then hit the
// wrong button.
bool GamePanel::haveButtonsJustMoved() const { return rt::gameMilliseconds() < buttonsMovedTime_ + doubleClickMilliseconds; }

BoosterCursor* GamePanel::getCursor() const { return cursor_.get(); }

BoosterButton* GamePanel::getBoosterButton(std::string_view name) const {
    const auto button = std::ranges::find_if(boosterButtons_, [name](const BoosterButton* one) { return one->name() == name; });
    return button == boosterButtons_.end() ? nullptr : *button;
}

// Called when the player has got or used a booster, and when the boosters are locked or unlocked. Shows on each button how many
// of these boosters the player owns, and whether they can use one now.
void GamePanel::updateBoosters() {
    if (Display::isMap()) return; // the player has already left the level
    std::string counts;           // for the log, for example "3 | 0 | 1"
    for (BoosterButton* const button : boosterButtons_) {
        button->update();
        counts += (counts.empty() ? "" : " | ") + std::to_string(UserBoosters::getCountById(button->booster()->numericId()));
    }
    Log::add(counts);
}

// -- Tapping a booster

// Called when the player taps the button of a booster. The tap has one of these effects:
// - If the booster is already selected, the tap deselects it.
// - If the player does not own the booster, a window opens in which they can buy it.
// - If the booster needs no cell, the tap uses it immediately.
// - All other boosters are selected, so that the player can choose a cell.
void GamePanel::proceedTouch(const std::shared_ptr<Booster>& booster) {
    // Ignore the tap if the player cannot use this booster now.
    if (!BoosterUse::canUse(*booster)) return;

    // If the server has not confirmed the use of the previous booster yet, handle the tap later.
    if (Connection::updBoosterIsProcessing_) return postponeTouch(booster);

    // Deselect the selected booster, if there is one. If the player has tapped this booster, that is all.
    const bool wasSelected = selectedBooster_ == booster;
    deactivateManualBooster();

    // During the tutorial, the player must use the selected booster. Then deactivateManualBooster() has not deselected it. Ignore
    // the tap in this case.
    const bool isAnyStillSelected = selectedBooster_ != nullptr;
    if (wasSelected || isAnyStillSelected) return;

    // The booster "plus one" raises the value of some pieces. If the field contains no suitable piece,
    // canUsePieceValueBooster() shows a message and returns false.
    if (booster->numericId() == ShopListItems::BOOST_PLUS_1 && !BoosterUse::canUsePieceValueBooster()) return;

    // If the player does not own the booster, offer it for sale.
    if (UserBoosters::getCountById(booster->numericId()) < 1) return buyBooster(booster);

    // Some boosters take effect immediately. For all others, the player must choose a cell first.
    if (!tryUseInstantBooster(*booster)) selectBooster(booster);
}

// Called when the player taps a booster, but the server has not confirmed the use of the previous booster yet. Shows a spinner
// until then, and handles the tap afterwards.
void GamePanel::postponeTouch(const std::shared_ptr<Booster>& booster) {
    const auto onUseConfirmed = [panel = rt::Weak<GamePanel>(this), booster] {
        LevelLoadingPanel::getInstance().hideSuperImmortalSpinner();
        if (panel) panel->proceedTouch(booster); // `panel` is null if the player has left the level
    };

    // Connection calls this function when the server has answered. Despite its name, `updBoosterAfterBuy_` has nothing to do with
    // a purchase. The spinner must disappear even if this panel no longer exists, so the owner is rt::permanentCallbackOwner().
    Connection::updBoosterAfterBuy_ = {rt::permanentCallbackOwner(), onUseConfirmed};

    LevelLoadingPanel::getInstance().showSuperImmortalSpinner(); // this spinner has no timeout
}

// Called when the player taps a booster that they do not own. Opens a window in which they can buy it.
void GamePanel::buyBooster(const std::shared_ptr<Booster>& booster) {
    BubbleMain::getInstance()->stopCountdown(); // on a level with a time limit, the time stands still while the window is open
    SoundManager::playSound(MSound::SELECT_BOOSTER);
    KontagentApiWrapperMobile::instance().trackEvent("shop/ingame_booster_popup");

    // The window calls this function after the purchase. It shows the new number of boosters. Half a second later, it handles the
    // player's tap again. Now the player owns the booster, so the tap uses or selects it. If they still do not own it, the window
    // opens again.
    const auto onBought = [this, booster] {
        const bool wasDelivered = UserBoosters::getCountById(booster->numericId()) > 0;
        if (wasDelivered) wasJustBought_ = true; // only needed for the log
        updateBoosters();
        rt::clock().afterSeconds(secondsAfterPurchase, this, [this, booster] { proceedTouch(booster); });
    };

    // The window calls this function when it has closed, with or without a purchase. It lets the time run again. But while the
    // animation of a booster is playing, the time must stand still.
    const auto onClosed = [] {
        const bool isAnimationPlaying = BoosterEffect::boosterPlay();
        if (!isAnimationPlaying) BubbleMain::getInstance()->startCountdown();
    };

    // Open the window.
    PurchaseProofPopUp::getInstance().askToBuy(*booster, {this, onBought}, {this, onClosed});
}

// Called when the player taps a booster that they own. Two boosters need no target cell, so this function uses them immediately
// and returns true. For all others, it does nothing and returns false.
bool GamePanel::tryUseInstantBooster(const Booster& booster) {
    // Let the booster take effect.
    if (booster.numericId() == ShopListItems::FIVE_MOVES) {
        BoosterUse::giveFiveMoves();
    } else if (booster.numericId() == ShopListItems::BOOST_PLUS_1) {
        GP::incrementQuestData(GP::PLUS_QUEST, 1); // for the quests of the device's game services
        BoosterUse::raisePieceValues();
        HelperHF::setBoosterShown(booster.id); // the tutorial does not have to explain this booster again
    } else {
        return false;
    }

    // Take the booster from the player.
    wasJustBought_ = false; // only needed for the log
    spendBooster(booster);
    return true;
}

void GamePanel::spendBooster(const Booster& booster) {
    Connection::updateBooster(booster.numericId(), {this, [this](bool) { updateBoosters(); }});
}

// -- Selecting a booster and choosing its cell

// Called when the player taps a booster that needs a target cell. Selects the booster, so that the player can choose this cell.
void GamePanel::selectBooster(const std::shared_ptr<Booster>& booster) {
    selectedBooster_ = booster;
    SoundManager::playSound(MSound::SELECT_BOOSTER);
    finishPurchase(*booster);                                  // if the player has just bought the booster
    hideSpinner();                                             // so that the player can touch the field
    Display::dispEvent(GuiEvent::BOOSTER_CHOOSE, booster->id); // tells the field which booster is selected

    // Show that the booster is selected.
    setBoosterButtonSelected(booster->name(), true);
    cursor_ = boosterLayer().add(rt::make<BoosterCursor>(*booster)); // the cursor shows the booster over the chosen cell
    cursor_->show();
    BubbleMain::getInstance()->fieldBackground->doLightAnim2(); // a wave of light over the field
    BoosterUse::hideTutorialGuide();

    // Wait for a touch on the field, and show the name of the booster a moment later. All timers and listeners of
    // `aimingListenerOwner_` end when the booster is deselected.
    aimingListenerOwner_ = std::make_unique<rt::CallbackOwner>();
    listenToAiming();
    rt::timers().afterMilliseconds(boosterNameDelayMilliseconds, aimingListenerOwner_.get(),
                                   [booster] { FloatingWordsLayer::showBigText("booster_name_" + booster->id); });
}

// Called when a booster is selected. If the player has just bought the booster, shows the new number of boosters.
void GamePanel::finishPurchase(Booster& booster) {
    const bool wasJustBought = booster.isLevelBooster; // true until the purchase window has disappeared
    if (!wasJustBought) return;
    booster.isLevelBooster = false;
    updateBoosters();
}

// Listens for touches on the field. Waits a moment, so that the tap that has selected the booster does not also choose a cell.
void GamePanel::listenToAiming() {
    isAiming_ = false;
    rt::timers().afterMilliseconds(aimingDelayMilliseconds, aimingListenerOwner_.get(), [this] {
        boosterLayer().on(TOUCH, aimingListenerOwner_.get(),
                          [this](rt::Event& event) { onAimingTouch(static_cast<rt::TouchEvent&>(event)); });
    });
}

// Called when the player selects a booster (`on` is true), and when they have used or deselected it (`on` is false). While a
// booster is selected, the player sees only its button, between the buttons "decline" and "accept".
void GamePanel::setBoosterButtonSelected(std::string_view name, bool on) {
    boosterIslelected = on;

    // Show only the button of the selected booster, or show all buttons again.
    for (BoosterButton* const button : boosterButtons_) {
        const bool isSelected = on && button->name() == name;
        button->setSelected(isSelected);
        button->setVisible(isSelected || !on);
    }

    unselectBoosterTarget(); // the player has not chosen a cell yet, or no longer needs the chosen cell

    // During the tutorial, the player must use the booster. So they cannot press "decline".
    for (const char* decline : declineButtons) getChild(decline).setTouchable(!HelperHF::onScreen);

    // Move the buttons to their new places. Remember the time, so that a double click does not hit a button that has just moved.
    onResize();
    buttonsMovedTime_ = rt::gameMilliseconds();
}

// Called while a booster is selected, whenever a finger touches the screen, moves or is lifted. The player chooses a cell by
// tapping it, or by moving a finger over the field.
void GamePanel::onAimingTouch(rt::TouchEvent& event) {
    if (!BoosterUse::isFieldReady()) return; // for example, a turn is still running

    // Choose a cell whenever the finger moves, and when it is lifted. But ignore a touch that began before the booster was
    // selected.
    if (event.began()) isAiming_ = true;
    const bool choosesCell = isAiming_ && (event.moved() || event.ended());
    if (event.ended()) isAiming_ = false;
    if (!choosesCell) return;

    // The tutorial may be explaining this booster. Once the booster is at the right cell, it no longer follows a moving finger.
    const BoosterLesson* const lesson = HelperHF::onScreen ? BoosterLesson::ofLevel(game().level) : nullptr; // null: no lesson
    const bool isAtRightCell = lesson && lesson->isTargetReached;
    if (event.moved() && isAtRightCell) return;

    // Choose the cell under the finger. A touch on the button "accept" chooses no cell.
    if (!pointOverButtons(event.touch.globalPosition)) selectBoosterTarget(event.touch.globalPosition);
}

bool GamePanel::pointOverButtons(rt::Point stagePoint) const {
    const rt::DisplayObject& accept = getChild(Dim::isPortrait() ? "boosterAcceptBtnPortr" : "boosterAcceptBtnLands");
    return accept.localBounds().contains(accept.toLocal(stagePoint));
}

// Called when the player touches the field while a booster is selected. Chooses the cell at this point as the target of the
// booster. The player can still choose another cell, until they press the button "accept".
void GamePanel::selectBoosterTarget(rt::Point stagePoint) {
    if (!selectedBooster_) return;

    // Ignore the touch if the booster cannot be used on this cell.
    BubbleCell* const cell = field().getCellByCoords(stagePoint);
    if (!cell || !cell->isNonEmpty() || !field().checkUseBooster(*cell)) return;

    // While the tutorial explains this booster, the player can only choose some of the cells.
    const BoosterLesson* const lesson = HelperHF::onScreen ? BoosterLesson::ofLevel(game().level) : nullptr;
    const bool isLessonForBooster = lesson && lesson->booster == selectedBooster_->numericId();
    if (isLessonForBooster && !lesson->isAllowedCell(*cell)) return;

    // Choose the cell, and move the booster's cursor there.
    if (cell == boosterTarget_) return; // already chosen
    markBoosterTarget(*cell);
    cursor_->moveToCell(cell);
}

void GamePanel::markBoosterTarget(BubbleCell& cell) {
    boosterTarget_ = &cell;
    BubbleBallSelector::instance().selectOnCell(&cell);
    for (const char* accept : acceptButtons) getChild(accept).setAlpha(1);
}

void GamePanel::unselectBoosterTarget() {
    boosterTarget_ = nullptr;
    BubbleBallSelector::instance().unselect();
    for (const char* accept : acceptButtons) getChild(accept).setAlpha(alphaWithoutChosenCell);
}

// -- Using or deselecting the selected booster

// Called when the player presses the button "accept". Uses the selected booster on the chosen cell.
void GamePanel::useBoosterOnChosenCell() {
    Log::add("acceptBoosterBtnAvailable", acceptBoosterBtnAvailable); // this flag is only written to the log
    Log::add("boosterTargetWasChosen", boosterTargetWasChosen());

    // Do nothing if the player has not chosen a cell yet.
    if (!selectedBooster_ || !boosterTarget_ || !BoosterUse::isFieldReady()) return;

    // Use the booster, which also deselects it. If this is not possible on this cell, the booster stays selected. Then only
    // remove the highlight from the field.
    const bool wasUsed = field().tryUseBooster(*boosterTarget_);
    if (!wasUsed) return SelectionCells::stopGroupSelection();

    // Count the booster in the statistics of the level.
    Userlevels::saveLevelStats(game().level, rt::Value::record({{"boostersUsed", 1}}));

    showAllBoosterButtons(); // while the booster was selected, the player saw only its button
    deselectTouchedPiece();  // also removes the highlight
}

void GamePanel::useBoosterComplete() {
    Log::add("BOOSTER use complete");
    BubbleMain::getInstance()->startCountdown();
    if (!instance || !instance->selectedBooster_) return;
    instance->spendBooster(*instance->selectedBooster_);
    instance->deselectBooster();
}

void GamePanel::declineBooster() {
    if (!haveButtonsJustMoved()) deactivateManualBooster(/*endsLevelPurchase=*/wasJustBought_);
}

void GamePanel::deactivateManualBooster(bool endsLevelPurchase) {
    Log::add("deactivateManualBooster", endsLevelPurchase);
    if (!selectedBooster_ || HelperHF::onScreen) return; // during the tutorial, the player must use the selected booster
    showAllBoosterButtons();
    if (endsLevelPurchase) selectedBooster_->isLevelBooster = false;
    deselectBooster();
    deselectTouchedPiece();
}

// Called when the player has used or deselected the selected booster, and when the level ends. From now on, a touch on the field
// does not choose a cell for the booster any more.
void GamePanel::deselectBooster() {
    if (!selectedBooster_) return;
    selectedBooster_ = nullptr;
    wasJustBought_ = false;         // only needed for the log
    aimingListenerOwner_ = nullptr; // ends all timers and listeners that wait for a touch on the field

    // Remove the cursor that shows the booster over the field.
    const std::shared_ptr<BoosterCursor> oldCursor = std::exchange(cursor_, nullptr);
    oldCursor->hide();

    Display::dispEvent(GuiEvent::BOOSTER_CHOOSE, 0); // tells the field that no booster is selected
}

} // namespace hollyfen
