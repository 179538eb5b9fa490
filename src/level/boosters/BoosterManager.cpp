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
constexpr int listenDelay = 50;
constexpr int noBooster = -1;

// Code of the booster whose use was last reported to the server, such as BOOST_PICK. The code is kept when the level ends.
int lastBooster = noBooster;
std::shared_ptr<rt::DelayedCall> guard;

OwnedCall<bool> whenReported() {
    return [](bool) { BoosterManager::onUpdateDone(); };
}

BubbleField& field() { return *BubbleField::getInstance(); }

class Flow : public LevelPart {
public:
    void proceedTouch(const ShopListItems::Item& booster);
    void disarm(); // deselects the booster, even while the tutorial is visible

    rt::Weak<BoosterCursor> cursor;
    rt::Weak<SeveralStepBooster> actor;
    int useCount = 0;

private:
    bool tryUseInstantBooster();
    void arm();
    void listen();
    void highlight();
    void onTouch(rt::TouchEvent& event);
    bool step(BubbleCell& cell);
    void payThen(std::function<void()> use);
    void useOn(BubbleCell& cell);
    void useBoosterComplete();

    ShopListItems::Item armed_;
    bool mustBuy_ = false, buying_ = false;
    rt::TimerId listenTimer_ = 0;
};

void Flow::proceedTouch(const ShopListItems::Item& booster) {
    if (buying_ || !BoosterUse::mayTake(*booster) || (armed_ && HelperHF::onScreen)) return;
    const bool wasArmed = armed_ == booster;
    BoosterManager::deactivateManualBooster();
    if (wasArmed || armed_) return;
    if (BoosterManager::purchaiseBoosterOnServer) {
        CustomPopup::getInstance().showMessage(LangManager::get("no_internet"));
        return BoosterManager::refreshLastUseBooster();
    }
    field().resetSelectBeforeUseBooster();
    mustBuy_ = UserBoosters::getCountById(booster->number()) < 1;
    if (mustBuy_) SoundManager::playSound(MSound::SELECT_BOOSTER);
    if (mustBuy_ && !Main::player.canBuy(booster->getLevelPrice())) return;
    armed_ = booster;
    if (!tryUseInstantBooster()) arm();
}

bool Flow::tryUseInstantBooster() {
    if (armed_->number() == ShopListItems::FIVE_MOVES && !mustBuy_) {
        BoosterUse::giveFiveMoves();
        Connection::updateBooster(std::exchange(armed_, nullptr)->number(), whenReported());
        return true;
    }
    if (armed_->number() != ShopListItems::BOOST_PLUS_1) return false;
    if (!BoosterUse::plusOneHasPieces()) {
        armed_ = nullptr;
        return true;
    }
    payThen([this] {
        BoosterUse::playPlusOne();
        useBoosterComplete();
    });
    return true;
}

void Flow::arm() {
    Log::add("BOOSTER begin:", armed_->name());
    Root3dAsset::unloadRes_BOOSTERS();
    SoundManager::playSound(MSound::SELECT_BOOSTER);
    Display::dispEvent(GuiEvent::BOOSTER_CHOOSE, armed_->id);
    cursor = boosterLayer().add(rt::make<BoosterCursor>(*armed_)).get();
    cursor->show();
    if (GamePanel::instance) GamePanel::instance->setBoosterButtonSelected(armed_->name(), true);
    FloatingWordsLayer::superwords("booster_name_" + armed_->id);
    BubbleMain::getInstance()->fieldBackground->doLightAnim2();
    listenTimer_ = rt::timers().after(listenDelay, this, [this] { listen(); });
    BoosterUse::hideTutorialGuide();
}

void Flow::listen() {
    field().on(rt::DisplayObject::FRAME, this, &Flow::highlight);
    boosterLayer().on(rt::DisplayObject::TOUCH, this, &Flow::onTouch);
}

void Flow::highlight() {
    BubbleCell* const cell = cursor && cursor->visible() ? cursor->cell() : nullptr;
    if (cell == SelectionCells::currentCell()) return;
    SelectionCells::updateSingleSelection(cell);
    if (cell && armed_->number() == ShopListItems::BOOST_LOCUST) SelectionCells::selectRow(cell->y);
}

void Flow::onTouch(rt::TouchEvent& event) {
    if (buying_ || !BoosterUse::isFieldReady() || LevelLoadingPanel::shownWithoutCook) return;
    rt::Point point = event.touch.global;
    BubbleCell* const cell = field().getCellByCoords(point);
    if (!cell || cell->isClosed()) return;
    if (cursor) cursor->pointAt(cell);
    if (!event.began()) return;
    field().resetSelectBeforeUseBooster();
    if (Booster::severalStepBoosters(armed_->number()) && !step(*cell)) return;
    if (field().checkUseBooster(*cell)) payThen([this, cell] { useOn(*cell); });
}

// Handles a tap for a booster that needs several cells. Returns true when the player has chosen all these cells.
bool Flow::step(BubbleCell& cell) {
    if (!actor) actor = makePart<BoosterHand>().get();
    auto& hand = static_cast<BoosterHand&>(*actor.get());
    if (hand.busy()) return false;
    if (field().checkUseBooster(cell) && (hand.firstCell() || !cell.isEmpty())) hand.step(cell, cursor.get());
    Log::add("BoosterManager.onBoosterUpSeveralStep", hand.stateName());
    if (hand.currentState() == SeveralStepBooster::STATE_NEED_DEACTIVATE) BoosterManager::deactivateManualBooster();
    return hand.currentState() == SeveralStepBooster::STATE_READY_TO_USE;
}

// Calls `use`, but first buys the booster if the player has none. If the field is locked after the purchase, the player keeps the
// booster.
void Flow::payThen(std::function<void()> use) {
    if (!mustBuy_) return use();
    const auto bought = [this, use] {
        buying_ = mustBuy_ = false;
        if (armed_ && BoosterUse::isFieldReady())
            use();
        else
            disarm();
        Connection::GLOBAL_DISPATCHER().dispatch(NetworkEvent(NetworkEvent::UPDATE_USER));
    };
    const auto failed = [this] {
        buying_ = false;
        disarm();
    };
    buying_ = true;
    if (!Connection::buyLevelBooster(armed_, {this, bought}, {this, failed})) failed();
}

void Flow::useOn(BubbleCell& cell) {
    if (!field().tryUseBooster(cell)) return;
    actor = nullptr; // from now on, the field controls the booster's animation
    useBoosterComplete();
}

void Flow::useBoosterComplete() {
    ++useCount;
    lastBooster = armed_->number();
    disarm();
    // This variable must be set before the request is sent, because the response may come immediately.
    BoosterManager::purchaiseBoosterOnServer = true;
    BoosterManager::startTimerWait();
    Connection::updateBooster(lastBooster, whenReported());
}

void Flow::disarm() {
    if (!armed_) return;
    if (actor) actor->clean();
    if (cursor) cursor->hide();
    if (GamePanel::instance) GamePanel::instance->setBoosterButtonSelected(armed_->name(), false);
    armed_ = nullptr;
    Display::dispEvent(GuiEvent::BOOSTER_CHOOSE, 0);
    rt::timers().cancel(listenTimer_);
    boosterLayer().off(rt::DisplayObject::TOUCH, this);
    field().off(rt::DisplayObject::FRAME, this);
    SelectionCells::updateSingleSelection(nullptr);
}

} // namespace

void BoosterManager::refreshLastUseBooster() {
    Log::add("BoosterManager.refreshLastUseBooster");
    if (guard) return;
    if (lastBooster == noBooster)
        onUpdateDone();
    else
        Connection::reportBoosterUse(lastBooster, whenReported());
    Display::dispEvent(GuiEvent::BOOSTER_CHOOSE, 0);
}

void BoosterManager::startTimerWait() {
    Log::add("BoosterManager.startTimerWait");
    rt::clock().remove(guard);
    guard = rt::clock().after(TIMER_WAIT_DELAY / 1000.0, rt::forever(), &completeTimerWait);
}

void BoosterManager::completeTimerWait() {
    Log::add("BoosterManager.completeTimerWait");
    rt::clock().remove(std::exchange(guard, nullptr));
}

void BoosterManager::onUpdateDone() {
    Log::add("BoosterManager.onUpdateDone");
    purchaiseBoosterOnServer = false;
    if (GamePanel::instance) GamePanel::instance->updateBoosters();
}

void BoosterManager::proceedTouch(const std::shared_ptr<Booster>& booster) { levelPart<Flow>().proceedTouch(booster); }

void BoosterManager::deactivateManualBooster() {
    if (!HelperHF::onScreen && !HelperHF::noNoGodPleasesNoNoooooClick) levelPart<Flow>().disarm();
}

void BoosterManager::upCursor() {
    const Flow& flow = levelPart<Flow>();
    if (flow.cursor) boosterLayer().add(flow.cursor->shared());
    if (flow.actor) flow.actor->upCursor();
}

BoosterCursor* BoosterManager::getCursor() { return levelPart<Flow>().cursor.get(); }
int BoosterManager::useCount() { return levelPart<Flow>().useCount; }

void BoosterManager::destructor() {
    levelPart<Flow>().disarm();
    purchaiseBoosterOnServer = false;
    completeTimerWait();
}

} // namespace hollyfen
