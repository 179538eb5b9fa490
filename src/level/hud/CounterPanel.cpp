#include "level/hud/CounterPanel.h"

#include "base/sound/SoundManager.h"
#include "level/hud/BossPanel.h"
#include "level/hud/CheckmarkCounter.h"
#include "level/hud/CollectHitAnimation.h"
#include "level/hud/TargetIcon.h"
#include "runtime/anim/Clock.h"
#include "runtime/display/Text.h"

#include <algorithm>
#include <utility>

namespace hollyfen {

namespace {

constexpr double pulseGrowth = 0.1, pulseSeconds = 0.3;
constexpr int pulseRunCount = 4;
constexpr double checkmarkOffset = 43; // x and y, relative to the counter of the completed target

// Moves the label with the number in front of the icon. Otherwise, the icon's aura or splash would cover the label.
void moveLabelToFront(const CounterPanel::Counter& counter) {
    if (counter.label) counter.label->parent()->add(counter.label->sharedPointer());
}

std::string countTextOf(const RequiredItemVO& item) {
    return std::to_string(item.collectedCount) + "/" + std::to_string(item.requiredCount);
}

} // namespace

CounterPanel::CounterPanel() = default;
CounterPanel::~CounterPanel() { removeCounters(); }

void CounterPanel::createCounterPanel(const std::vector<rt::Sprite*>& places, rt::Sprite* bossStand) {
    LevelTargets& targets = levelTargets();
    targetPlaces_ = places;
    if (targets.isBossMode() && bossStand) bossPanel = std::make_unique<BossPanel>(*bossStand);
    if (!targetPlaces_.empty() && targetPlaces_.front()->parent()) {
        checkmarksContainer = targetPlaces_.front()->parent()->add(rt::make<rt::Sprite>());
        checkmarksContainer->setTouchable(false);
    }
    for (rt::Sprite* place : targetPlaces_) place->setVisible(false); // showTarget() shows the places that are needed
    const std::size_t shownCount = std::min(targets.requiredItems().size(), targetPlaces_.size());
    for (std::size_t i = 0; i < shownCount; ++i) showTarget(targets.requiredItems()[i], *targetPlaces_[i]);
    targets.setView(*this);
    instance = this;
}

void CounterPanel::showTarget(const RequiredItemVO& item, rt::Sprite& place) {
    Counter& counter = counters_[item.key];
    counter.image = place.add(makeTargetIcon(item)).get();
    counter.image->setScale(ELEMENT_SCALE);
    counter.image->setPosition(ELEMENT_SIZE, ELEMENT_SIZE);
    place.setVisible(true);
    if (rt::DisplayObject* const check = place.childNamed("check")) check->setVisible(false);
    if (bossPanel) return; // only the total number of collected items counts, so the targets have no numbers and check marks
    counter.checkmark = place.add(rt::make<CheckmarkCounter>()).get();
    counter.checkmark->setPosition(checkmarkOffset, checkmarkOffset);
    counter.checkmark->setTouchable(false);
    counter.checkmark->setVisible(false);
    counter.label = dynamic_cast<rt::BitmapText*>(place.childNamed("count_text"));
    if (counter.label) counter.label->setText(countTextOf(item));
    moveLabelToFront(counter);
}

void CounterPanel::removeCounters() {
    counters_.clear(); // must come first, because the counters point to objects that the next lines destroy
    if (bossPanel) bossPanel->removeBoss();
    bossPanel.reset();
    if (checkmarksContainer) checkmarksContainer->dispose();
    checkmarksContainer.reset();
    for (rt::Sprite* place : std::exchange(targetPlaces_, {})) place->disposeChildren();
    if (instance == this) instance = nullptr;
}

const CounterPanel::Counter* CounterPanel::counterOf(const std::string& key) const {
    const auto found = counters_.find(key);
    return found == counters_.end() ? nullptr : &found->second;
}

rt::Point CounterPanel::getCounterPosition(const std::string& key) const {
    if (bossPanel) return bossPanel->getTargetPoint();
    const Counter* const counter = counterOf(key);
    return counter ? counter->image->parent()->toGlobal(counter->image->position()) : rt::Point();
}

void CounterPanel::showCount(const RequiredItemVO& item) {
    if (bossPanel) return bossPanel->updateBossImage(); // the item has hit the boss
    if (!counters_.contains(item.key)) return;
    Counter& counter = counters_[item.key];
    if (counter.label) counter.label->setText(countTextOf(item));
    const bool isPulsing = rt::clock().hasTweens(counter.image);
    if (!isPulsing)
        rt::clock()
            .tween(counter.image, pulseSeconds)
            .scaleTo(counter.image->scaleX() + pulseGrowth)
            .repeat(pulseRunCount)
            .alternateDirection();
    if (!counter.splash) counter.splash = std::make_shared<CollectHitAnimation>(*counter.image);
    counter.splash->start();
    moveLabelToFront(counter);
    if (item.isMet() && !counter.checkmark->isVisible()) showCheckmark(counter);
}

void CounterPanel::showCheckmark(const Counter& counter) {
    checkmarksContainer->add(counter.checkmark->sharedPointer<CheckmarkCounter>());
    placeCheckmark(counter);
    counter.checkmark->setVisible(true);
    counter.checkmark->startAnim();
    SoundManager::playSound(MSound::ADD_COLLECTED_ITEM);
}

void CounterPanel::placeCheckmark(const Counter& counter) {
    const rt::Point place = counter.image->parent()->convertPoint({checkmarkOffset, checkmarkOffset}, *checkmarksContainer);
    counter.checkmark->setPosition(place.x, place.y);
}

void CounterPanel::placeCheckmarks() {
    for (const auto& [key, counter] : counters_)
        if (counter.checkmark && counter.checkmark->parent() == checkmarksContainer.get()) placeCheckmark(counter);
}

} // namespace hollyfen
