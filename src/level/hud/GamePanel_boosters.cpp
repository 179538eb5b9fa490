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
constexpr double buttonScale = 0.5, alphaWithoutTarget = 0.5;
// Milliseconds after a tap on a booster until the player can choose a cell.
constexpr int aimingDelayMilliseconds = 50;
constexpr int boosterNameDelayMilliseconds = 200; // milliseconds until the name of the selected booster appears over the field
constexpr double secondsAfterPurchase = 0.5;
constexpr double doubleClickMilliseconds = 500; // longest time between the two taps

BubbleField& field() { return *BubbleField::getInstance(); }

// Hides the spinner, which is shown during a request to the server and blocks all touches.
void hideSpinner() {
    const bool isSpinnerShown = LevelLoadingPanel::shownWithoutCook;
    if (isSpinnerShown) LevelLoadingPanel::getInstance().hideWithoutCook();
}

// Deselects the piece that the player touched in order to choose a cell for a booster. Otherwise, the player's next touch could
// swap this piece.
void deselectTouchedPiece() {
    SelectionCells::stopGroupSelection();
    field().resetSelectBeforeUseBooster();
}

} // namespace

void GamePanel::createBoosters() {
    rt::Sprite& bar = getChild<rt::Sprite>("panelBoosters");
    for (const ShopListItems::Item& booster : ShopListItems::getInstance().getListGameBooster()) {
        BoosterButton* const button = boosterButtons_.emplace_back(bar.add(rt::make<BoosterButton>(booster)).get());
        button->setScale(buttonScale);
        if (!button->hasPicture()) continue;
        button->on(TOUCH, this, [this, booster](rt::Event& event) {
            const bool isTap = static_cast<rt::TouchEvent&>(event).began();
            if (isTap && !MegaHarvest::isActive() && !isSecondClick()) proceedTouch(booster);
        });
    }
    setIndexOf(bar, 0); // behind the other parts of the panel
    for (const char* name : acceptButtons) onPress(name, [this] { acceptBooster(); });
    for (const char* name : declineButtons) onPress(name, [this] { declineBooster(); });
    updateBoosters();
}

// Returns true for the second tap of a double click. The first tap has moved the buttons, so the second tap would hit the wrong
// button.
bool GamePanel::isSecondClick() const { return rt::gameMilliseconds() < buttonsMovedTime_ + doubleClickMilliseconds; }

BoosterCursor* GamePanel::getCursor() const { return cursor_.get(); }

BoosterButton* GamePanel::getBoosterButton(std::string_view name) const {
    const auto button = std::ranges::find_if(boosterButtons_, [name](const BoosterButton* one) { return one->name() == name; });
    return button == boosterButtons_.end() ? nullptr : *button;
}

void GamePanel::updateBoosters() {
    if (Display::isMap()) return;
    std::string counts;
    for (BoosterButton* const button : boosterButtons_) {
        button->update();
        counts += (counts.empty() ? "" : " | ") + std::to_string(UserBoosters::getCountById(button->booster()->numericId()));
    }
    Log::add(counts);
}

// -- Tapping a booster

void GamePanel::proceedTouch(const std::shared_ptr<Booster>& booster) {
    if (!BoosterUse::canUse(*booster)) return;
    if (Connection::updBoosterIsProcessing_) return postponeTouch(booster);
    const bool wasSelected = selectedBooster_ == booster; // then this tap only deselects the booster
    deactivateManualBooster(); // has no effect during the tutorial, because the player must use the selected booster
    const bool isAnyStillSelected = selectedBooster_ != nullptr;
    if (wasSelected || isAnyStillSelected) return;

    if (booster->numericId() == ShopListItems::BOOST_PLUS_1 && !BoosterUse::checkPiecesForPlusOne()) return;
    if (UserBoosters::getCountById(booster->numericId()) < 1) return buyBooster(booster);
    if (!tryUseInstantBooster(*booster)) selectBooster(booster);
}

// Shows a spinner until the server has confirmed the use of the previous booster. Then handles the tap on this booster.
void GamePanel::postponeTouch(const std::shared_ptr<Booster>& booster) {
    const auto onUseConfirmed = [panel = rt::Weak<GamePanel>(this), booster] {
        LevelLoadingPanel::getInstance().hideSuperImmortalSpinner();
        if (panel) panel->proceedTouch(booster);
    };
    // Despite its name, this callback is called after the use of a booster, not after a purchase. It must hide the spinner even
    // if this panel no longer exists. So the owner of the callback is rt::permanentOwner().
    Connection::updBoosterAfterBuy_ = {rt::permanentOwner(), onUseConfirmed};
    LevelLoadingPanel::getInstance().showSuperImmortalSpinner(); // this spinner has no timeout
}

// Opens a window in which the player can buy the booster that they have tapped.
void GamePanel::buyBooster(const std::shared_ptr<Booster>& booster) {
    BubbleMain::getInstance()->stopCountdown();
    SoundManager::playSound(MSound::SELECT_BOOSTER);
    booster->isLevelBooster = true; // the window sells a single booster instead of a pack; it resets this flag when it closes
    KontagentApiWrapperMobile::instance().trackEvent("shop/ingame_booster_popup");
    const auto onBought = [this, booster] {
        const bool wasDelivered = UserBoosters::getCountById(booster->numericId()) > 0;
        if (wasDelivered) boughtBooster_ = booster; // until the player uses or deselects the booster
        updateBoosters();
        // Handle the player's tap again. Now the player owns the booster and can use it.
        rt::clock().afterSeconds(secondsAfterPurchase, this, [this, booster] { proceedTouch(booster); });
    };
    // Called when the window has closed, with or without a purchase. The countdown must stand still while a booster's animation
    // plays.
    const auto onClosed = [] {
        const bool isAnimationPlaying = BoosterEffect::boosterPlay();
        if (!isAnimationPlaying) BubbleMain::getInstance()->startCountdown();
    };
    PurchaseProofPopUp::getInstance().askToBuy(*booster, {this, onBought}, {this, onClosed});
}

// Uses the booster immediately if it needs no target cell. Otherwise, returns false.
bool GamePanel::tryUseInstantBooster(const Booster& booster) {
    if (booster.numericId() == ShopListItems::FIVE_MOVES) {
        BoosterUse::giveFiveMoves();
    } else if (booster.numericId() == ShopListItems::BOOST_PLUS_1) {
        GP::incrementQuestData(GP::PLUS_QUEST, 1); // for the quests of the device's game services
        BoosterUse::applyPlusOneBooster();
        HelperHF::setBoosterShown(booster.id); // the tutorial does not have to explain this booster again
    } else {
        return false;
    }
    boughtBooster_ = nullptr; // if the player had just bought this booster, they have now used it
    spendBooster(booster);
    return true;
}

void GamePanel::spendBooster(const Booster& booster) {
    Connection::updateBooster(booster.numericId(), {this, [this](bool) { updateBoosters(); }});
}

// -- Selecting a booster and choosing its cell

// Lets the player choose the cell on which the booster will be used.
void GamePanel::selectBooster(const std::shared_ptr<Booster>& booster) {
    selectedBooster_ = booster;
    SoundManager::playSound(MSound::SELECT_BOOSTER);
    endPurchase(*booster); // if the player has just bought the booster
    hideSpinner();         // so that the player can touch the field
    Display::dispEvent(GuiEvent::BOOSTER_CHOOSE, booster->id);

    // Show that the booster is selected.
    setBoosterButtonSelected(booster->name(), true);
    cursor_ = boosterLayer().add(rt::make<BoosterCursor>(*booster));
    cursor_->show();
    BubbleMain::getInstance()->fieldBackground->doLightAnim2(); // a wave of light over the field
    BoosterUse::hideTutorialGuide();

    // All timers and listeners of `aimingOwner_` end when the booster is deselected.
    aimingOwner_ = std::make_unique<rt::Owner>();
    listenToAiming();
    rt::timers().afterMilliseconds(boosterNameDelayMilliseconds, aimingOwner_.get(),
                                   [booster] { FloatingWordsLayer::showBigText("booster_name_" + booster->id); });
}

// Called when a booster is selected. If the player has just bought the booster, shows the new number of boosters.
void GamePanel::endPurchase(Booster& booster) {
    const bool wasJustBought = booster.isLevelBooster; // true until the purchase window has disappeared
    if (!wasJustBought) return;
    booster.isLevelBooster = false;
    updateBoosters();
}

// Listens for touches on the field. Waits a moment, so that the tap that has selected the booster does not also choose a cell.
void GamePanel::listenToAiming() {
    aimingTouchBegan_ = false;
    rt::timers().afterMilliseconds(aimingDelayMilliseconds, aimingOwner_.get(), [this] {
        boosterLayer().on(TOUCH, aimingOwner_.get(),
                          [this](rt::Event& event) { onAimingTouch(static_cast<rt::TouchEvent&>(event)); });
    });
}

// If `on` is true, shows only the button of the selected booster, between the buttons "decline" and "accept". Otherwise, shows
// the buttons of all boosters again.
void GamePanel::setBoosterButtonSelected(std::string_view name, bool on) {
    boosterIslelected = on;
    for (BoosterButton* const button : boosterButtons_) {
        const bool isSelected = on && button->name() == name;
        button->setSelected(isSelected);
        button->setVisible(isSelected || !on);
    }
    unselectBoosterTarget(); // the player has not chosen a cell yet, or no longer needs the chosen cell
    // During the tutorial, the player must use the booster.
    for (const char* decline : declineButtons) getChild(decline).setTouchable(!HelperHF::onScreen);
    onResize();                                 // moves the buttons to their new places
    buttonsMovedTime_ = rt::gameMilliseconds(); // so that a double click does not hit a button that has just moved
}

// Lets the player choose a cell by tapping it, or by moving a finger over the field.
void GamePanel::onAimingTouch(rt::TouchEvent& event) {
    if (!BoosterUse::isFieldReady()) return;
    if (event.began()) aimingTouchBegan_ = true;
    if (!aimingTouchBegan_) return; // the touch began before the booster was selected
    if (!event.moved() && !event.ended()) return;
    const BoosterLesson* const lesson = BoosterLesson::ofLevel(game().level);
    // During the tutorial, the player must not drag the booster's cursor away from the right cell.
    if (event.moved() && HelperHF::onScreen && lesson && lesson->isCursorInRightPosition) return;
    if (event.ended()) aimingTouchBegan_ = false;
    if (!pointOverButtons(event.touch.globalPosition)) selectBoosterTarget(event.touch.globalPosition);
}

bool GamePanel::pointOverButtons(rt::Point stagePoint) const {
    const rt::DisplayObject& accept = getChild(Dim::isPortrait() ? "boosterAcceptBtnPortr" : "boosterAcceptBtnLands");
    return accept.localBounds().contains(accept.toLocal(stagePoint));
}

void GamePanel::selectBoosterTarget(rt::Point stagePoint) {
    if (!selectedBooster_) return;
    BubbleCell* const cell = field().getCellByCoords(stagePoint);
    if (!cell || !cell->isNonEmpty() || !field().checkUseBooster(*cell)) return;
    // While the tutorial explains this booster, the player can only choose some of the cells.
    const BoosterLesson* const lesson = HelperHF::onScreen ? BoosterLesson::ofLevel(game().level) : nullptr;
    const bool isLessonForBooster = lesson && lesson->booster == selectedBooster_->numericId();
    if (isLessonForBooster && !lesson->isAllowedCell(*cell)) return;
    if (cell == boosterTarget_) return;
    markBoosterTarget(*cell);
    cursor_->pointAt(cell);
}

void GamePanel::markBoosterTarget(BubbleCell& cell) {
    boosterTarget_ = &cell;
    BubbleBallSelector::instance().selectOnCell(&cell);
    for (const char* accept : acceptButtons) getChild(accept).setAlpha(1);
}

void GamePanel::unselectBoosterTarget() {
    boosterTarget_ = nullptr;
    BubbleBallSelector::instance().unselect();
    for (const char* accept : acceptButtons) getChild(accept).setAlpha(alphaWithoutTarget);
}

// -- Using or deselecting the selected booster

void GamePanel::acceptBooster() {
    Log::add("acceptBoosterBtnAvailable", acceptBoosterBtnAvailable);
    Log::add("boosterTargetWasChosen", boosterTargetWasChosen());
    if (!selectedBooster_ || !boosterTarget_ || !BoosterUse::isFieldReady()) return;
    const std::string name = selectedBooster_->name(); // tryUseBooster() can deselect the booster
    const bool wasUsed = field().tryUseBooster(*boosterTarget_);
    if (!wasUsed) return SelectionCells::stopGroupSelection(); // removes the highlight from the chosen cells
    Userlevels::saveLevelStats(game().level, rt::Value::record({{"boostersUsed", 1}}));
    setBoosterButtonSelected(name, false);
    deselectTouchedPiece(); // also removes the highlight
}

void GamePanel::useBoosterComplete() {
    Log::add("BOOSTER use complete");
    BubbleMain::getInstance()->startCountdown();
    if (!instance || !instance->selectedBooster_) return;
    instance->spendBooster(*instance->selectedBooster_);
    instance->deselectBooster();
}

void GamePanel::declineBooster() {
    const bool wasJustBought = boughtBooster_ != nullptr;
    if (!isSecondClick()) deactivateManualBooster(wasJustBought);
}

void GamePanel::deactivateManualBooster(bool endsLevelPurchase) {
    Log::add("deactivateManualBooster", endsLevelPurchase);
    if (!selectedBooster_ || HelperHF::onScreen) return; // during the tutorial, the player must use the selected booster
    setBoosterButtonSelected(selectedBooster_->name(), false);
    if (endsLevelPurchase) selectedBooster_->isLevelBooster = false;
    deselectBooster();
    deselectTouchedPiece();
}

void GamePanel::deselectBooster() {
    boughtBooster_ = nullptr;
    if (!selectedBooster_) return;
    selectedBooster_ = nullptr;
    aimingOwner_ = nullptr; // ends all timers and listeners that wait for a touch on the field
    const std::shared_ptr<BoosterCursor> oldCursor = std::exchange(cursor_, nullptr);
    oldCursor->hide();
    Display::dispEvent(GuiEvent::BOOSTER_CHOOSE, 0); // 0: no booster is selected
}

} // namespace hollyfen
