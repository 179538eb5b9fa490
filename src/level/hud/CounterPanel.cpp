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

// Called when a level opens. Shows the targets of the level, for example ten tomatoes to collect. `places`: the parts of the
// panel that can show one target each. `bossStand`: the place for the boss; null if the level has no boss.
void CounterPanel::createCounterPanel(const std::vector<rt::Sprite*>& places, rt::Sprite* bossStand) {
    LevelTargets& targets = levelTargets();
    targetPlaces_ = places;

    // Show the boss.
    if (targets.isBossMode() && bossStand) bossPanel = std::make_unique<BossPanel>(*bossStand);

    // Create a layer in front of the targets. When a target is met, its check mark appears there.
    if (!targetPlaces_.empty() && targetPlaces_.front()->parent()) {
        checkmarksContainer = targetPlaces_.front()->parent()->add(rt::make<rt::Sprite>());
        checkmarksContainer->setTouchable(false);
    }

    // Hide all places. Then showTarget() shows the places that are needed.
    for (rt::Sprite* place : targetPlaces_) place->setVisible(false);
    const std::size_t shownCount = std::min(targets.requiredItems().size(), targetPlaces_.size());
    for (std::size_t i = 0; i < shownCount; ++i) showTarget(targets.requiredItems()[i], *targetPlaces_[i]);

    targets.setView(*this); // from now on, `targets` calls showCount() for each collected item
    instance = this;        // from now on, the rest of the game can find this panel
}

// Called for each target when a level opens. Shows the target in its place on the panel: an icon and a number, for example a
// tomato and "0/10".
void CounterPanel::showTarget(const RequiredItemVO& item, rt::Sprite& place) {
    // Show the icon.
    Counter& counter = counters_[item.key]; // creates the counter
    counter.image = place.add(makeTargetIcon(item)).get();
    counter.image->setScale(ELEMENT_SCALE);
    counter.image->setPosition(ELEMENT_SIZE, ELEMENT_SIZE);
    place.setVisible(true);
    if (rt::DisplayObject* const check = place.childNamed("check")) check->setVisible(false); // an unused part of the layout

    // On boss levels, only the total number of collected items counts. So the targets have no numbers and check marks.
    if (bossPanel) return;

    // Create the check mark. It is hidden until the target is met.
    counter.checkmark = place.add(rt::make<CheckmarkCounter>()).get();
    counter.checkmark->setPosition(checkmarkOffset, checkmarkOffset);
    counter.checkmark->setTouchable(false);
    counter.checkmark->setVisible(false);

    // Show the number in front of the icon.
    counter.label = dynamic_cast<rt::BitmapText*>(place.childNamed("count_text"));
    if (counter.label) counter.label->setText(countTextOf(item));
    moveLabelToFront(counter);
}

// Called when the level ends. Removes the targets and the boss from the panel beside the field.
void CounterPanel::removeCounters() {
    // This step must come first, because the counters point to objects that the next steps destroy.
    counters_.clear();

    // Remove the boss and the check marks.
    if (bossPanel) bossPanel->removeBoss();
    bossPanel.reset();
    if (checkmarksContainer) checkmarksContainer->dispose();
    checkmarksContainer.reset();

    // Empty the places that show the targets. `std::exchange` also clears the list, so a second call does nothing.
    for (rt::Sprite* place : std::exchange(targetPlaces_, {})) place->disposeChildren();

    // The rest of the game finds the panel through `instance`. It must not find an empty panel.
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

// Called when a collected item has arrived at its target. Shows the new number, for example "4/10", and lets the icon pulse.
void CounterPanel::showCount(const RequiredItemVO& item) {
    // On boss levels, the item has hit the boss instead.
    if (bossPanel) return bossPanel->updateBossImage();

    // Show the new number.
    if (!counters_.contains(item.key)) return;
    Counter& counter = counters_[item.key];
    if (counter.label) counter.label->setText(countTextOf(item));

    // Let the icon grow and shrink twice, unless it is still pulsing because of the previous item.
    const bool isPulsing = rt::clock().hasTweens(counter.image);
    if (!isPulsing)
        rt::clock()
            .tween(counter.image, pulseSeconds)
            .scaleTo(counter.image->scaleX() + pulseGrowth)
            .repeat(pulseRunCount)
            .alternateDirection();

    // Show a splash behind the icon. This moves the icon in front of the number, so move the number to the front again.
    if (!counter.splash) counter.splash = std::make_shared<CollectHitAnimation>(*counter.image);
    counter.splash->start();
    moveLabelToFront(counter);

    // Show the check mark when the player has collected enough items.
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
    const rt::Point place = counter.image->parent()->localToOther({checkmarkOffset, checkmarkOffset}, *checkmarksContainer);
    counter.checkmark->setPosition(place.x, place.y);
}

void CounterPanel::placeCheckmarks() {
    for (const auto& [key, counter] : counters_)
        if (counter.checkmark && counter.checkmark->parent() == checkmarksContainer.get()) placeCheckmark(counter);
}

} // namespace hollyfen
