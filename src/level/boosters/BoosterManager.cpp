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
constexpr int listenDelayMilliseconds = 50;
constexpr int noBooster = -1;

// Code of the booster whose use was last reported to the server, such as BOOST_PICK. The code is kept when the level ends.
int lastUsedBooster = noBooster;
std::shared_ptr<rt::DelayedCall> reportRetryTimer;

OwnedCallback<bool> updateDoneCallback() {
    return [](bool) { BoosterManager::onUpdateDone(); };
}

BubbleField& field() { return *BubbleField::getInstance(); }

class BoosterSelection : public LevelPart {
public:
    void proceedTouch(const ShopListItems::Item& booster);
    void deselectBooster(); // works even while the tutorial is visible

    rt::Weak<BoosterCursor> cursor;
    rt::Weak<SeveralStepBooster> severalStepBooster;
    int useCount = 0;

private:
    bool tryUseInstantBooster();
    void selectBooster();
    void listenToTouches();
    void highlightCells();
    void onTouch(rt::TouchEvent& event);
    bool chooseCell(BubbleCell& cell);
    void buyIfNeededAndUse(std::function<void()> use);
    void useOnCell(BubbleCell& cell);
    void useBoosterComplete();

    ShopListItems::Item selectedBooster_;
    bool mustBuy_ = false, isBuying_ = false;
    rt::TimerId listenTimer_ = 0;
};

void BoosterSelection::proceedTouch(const ShopListItems::Item& booster) {
    if (isBuying_ || !BoosterUse::canUse(*booster) || (selectedBooster_ && HelperHF::onScreen)) return;
    const bool wasArmed = selectedBooster_ == booster;
    BoosterManager::deactivateManualBooster();
    if (wasArmed || selectedBooster_) return;
    if (BoosterManager::purchaiseBoosterOnServer) {
        CustomPopup::getInstance().showMessage(LangManager::get("no_internet"));
        return BoosterManager::refreshLastUseBooster();
    }
    field().resetSelectBeforeUseBooster();
    mustBuy_ = UserBoosters::getCountById(booster->numericId()) < 1;
    if (mustBuy_) SoundManager::playSound(MSound::SELECT_BOOSTER);
    if (mustBuy_ && !Main::player.canBuy(booster->getLevelPrice())) return;
    selectedBooster_ = booster;
    if (!tryUseInstantBooster()) selectBooster();
}

bool BoosterSelection::tryUseInstantBooster() {
    if (selectedBooster_->numericId() == ShopListItems::FIVE_MOVES && !mustBuy_) {
        BoosterUse::giveFiveMoves();
        Connection::updateBooster(std::exchange(selectedBooster_, nullptr)->numericId(), updateDoneCallback());
        return true;
    }
    if (selectedBooster_->numericId() != ShopListItems::BOOST_PLUS_1) return false;
    if (!BoosterUse::checkPiecesForPlusOne()) {
        selectedBooster_ = nullptr;
        return true;
    }
    buyIfNeededAndUse([this] {
        BoosterUse::applyPlusOneBooster();
        useBoosterComplete();
    });
    return true;
}

void BoosterSelection::selectBooster() {
    Log::add("BOOSTER begin:", selectedBooster_->name());
    Root3dAsset::unloadRes_BOOSTERS();
    SoundManager::playSound(MSound::SELECT_BOOSTER);
    Display::dispEvent(GuiEvent::BOOSTER_CHOOSE, selectedBooster_->id);
    cursor = boosterLayer().add(rt::make<BoosterCursor>(*selectedBooster_)).get();
    cursor->show();
    if (GamePanel::instance) GamePanel::instance->setBoosterButtonSelected(selectedBooster_->name(), true);
    FloatingWordsLayer::showBigText("booster_name_" + selectedBooster_->id);
    BubbleMain::getInstance()->fieldBackground->doLightAnim2();
    listenTimer_ = rt::timers().afterMilliseconds(listenDelayMilliseconds, this, [this] { listenToTouches(); });
    BoosterUse::hideTutorialGuide();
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

void BoosterSelection::onTouch(rt::TouchEvent& event) {
    if (isBuying_ || !BoosterUse::isFieldReady() || LevelLoadingPanel::shownWithoutCook) return;
    rt::Point point = event.touch.globalPosition;
    BubbleCell* const cell = field().getCellByCoords(point);
    if (!cell || cell->isClosed()) return;
    if (cursor) cursor->pointAt(cell);
    if (!event.began()) return;
    field().resetSelectBeforeUseBooster();
    if (Booster::severalStepBoosters(selectedBooster_->numericId()) && !chooseCell(*cell)) return;
    if (field().checkUseBooster(*cell)) buyIfNeededAndUse([this, cell] { useOnCell(*cell); });
}

// Handles a tap for a booster that needs several cells. Returns true when the player has chosen all these cells.
bool BoosterSelection::chooseCell(BubbleCell& cell) {
    if (!severalStepBooster) severalStepBooster = makeLevelPart<BoosterHand>().get();
    auto& hand = static_cast<BoosterHand&>(*severalStepBooster.get());
    if (hand.isBusy()) return false;
    if (field().checkUseBooster(cell) && (hand.firstCell() || !cell.isEmpty())) hand.chooseNextCell(cell, cursor.get());
    Log::add("BoosterManager.onBoosterUpSeveralStep", hand.stateName());
    if (hand.currentState() == SeveralStepBooster::STATE_NEED_DEACTIVATE) BoosterManager::deactivateManualBooster();
    return hand.currentState() == SeveralStepBooster::STATE_READY_TO_USE;
}

// If the field is locked after the purchase, `use` is not called, and the player keeps the booster.
void BoosterSelection::buyIfNeededAndUse(std::function<void()> use) {
    if (!mustBuy_) return use();
    const auto bought = [this, use] {
        isBuying_ = mustBuy_ = false;
        if (selectedBooster_ && BoosterUse::isFieldReady())
            use();
        else
            deselectBooster();
        Connection::GLOBAL_DISPATCHER().dispatch(NetworkEvent(NetworkEvent::UPDATE_USER));
    };
    const auto failed = [this] {
        isBuying_ = false;
        deselectBooster();
    };
    isBuying_ = true;
    if (!Connection::buyLevelBooster(selectedBooster_, {this, bought}, {this, failed})) failed();
}

void BoosterSelection::useOnCell(BubbleCell& cell) {
    if (!field().tryUseBooster(cell)) return;
    severalStepBooster = nullptr; // from now on, the field controls the booster's animation
    useBoosterComplete();
}

void BoosterSelection::useBoosterComplete() {
    ++useCount;
    lastUsedBooster = selectedBooster_->numericId();
    deselectBooster();
    // This variable must be set before the request is sent, because the response may come immediately.
    BoosterManager::purchaiseBoosterOnServer = true;
    BoosterManager::startTimerWait();
    Connection::updateBooster(lastUsedBooster, updateDoneCallback());
}

void BoosterSelection::deselectBooster() {
    if (!selectedBooster_) return;
    if (severalStepBooster) severalStepBooster->cancel();
    if (cursor) cursor->hide();
    if (GamePanel::instance) GamePanel::instance->setBoosterButtonSelected(selectedBooster_->name(), false);
    selectedBooster_ = nullptr;
    Display::dispEvent(GuiEvent::BOOSTER_CHOOSE, 0);
    rt::timers().cancel(listenTimer_);
    boosterLayer().off(rt::DisplayObject::TOUCH, this);
    field().off(rt::DisplayObject::FRAME, this);
    SelectionCells::updateSingleSelection(nullptr);
}

} // namespace

void BoosterManager::refreshLastUseBooster() {
    Log::add("BoosterManager.refreshLastUseBooster");
    if (reportRetryTimer) return;
    if (lastUsedBooster == noBooster)
        onUpdateDone();
    else
        Connection::reportBoosterUse(lastUsedBooster, updateDoneCallback());
    Display::dispEvent(GuiEvent::BOOSTER_CHOOSE, 0);
}

void BoosterManager::startTimerWait() {
    Log::add("BoosterManager.startTimerWait");
    rt::clock().remove(reportRetryTimer);
    reportRetryTimer = rt::clock().afterSeconds(TIMER_WAIT_DELAY / 1000.0, rt::permanentOwner(), &completeTimerWait);
}

void BoosterManager::completeTimerWait() {
    Log::add("BoosterManager.completeTimerWait");
    rt::clock().remove(std::exchange(reportRetryTimer, nullptr));
}

void BoosterManager::onUpdateDone() {
    Log::add("BoosterManager.onUpdateDone");
    purchaiseBoosterOnServer = false;
    if (GamePanel::instance) GamePanel::instance->updateBoosters();
}

void BoosterManager::proceedTouch(const std::shared_ptr<Booster>& booster) {
    levelPart<BoosterSelection>().proceedTouch(booster);
}

void BoosterManager::deactivateManualBooster() {
    if (!HelperHF::onScreen && !HelperHF::noNoGodPleasesNoNoooooClick) levelPart<BoosterSelection>().deselectBooster();
}

void BoosterManager::upCursor() {
    const BoosterSelection& flow = levelPart<BoosterSelection>();
    if (flow.cursor) boosterLayer().add(flow.cursor->sharedPointer());
    if (flow.severalStepBooster) flow.severalStepBooster->upCursor();
}

BoosterCursor* BoosterManager::getCursor() { return levelPart<BoosterSelection>().cursor.get(); }
int BoosterManager::useCount() { return levelPart<BoosterSelection>().useCount; }

void BoosterManager::reset() {
    levelPart<BoosterSelection>().deselectBooster();
    purchaiseBoosterOnServer = false;
    completeTimerWait();
}

} // namespace hollyfen
