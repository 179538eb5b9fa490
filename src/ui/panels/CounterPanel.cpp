/*
 * Counts what a level collects against its quest targets and turns that into Game::score.
 * createCounterPanel builds elements from the level's requirements; the addCollected methods pass
 * a key to count, which ends in updateScore when the key is a target. Targets are found by key, so
 * both sides must write keys in the same form. Apart from this, a set shared by all panels tells
 * how many objects are still on their way.
 */
#include "ui/panels/CounterPanel.h"

#include "Display.h"
#include "data/Random.h"
#include "games/bubble/BubbleMain.h"
#include "ui/event/GuiEvent.h"

#include <algorithm>

// The counting without its pictures. Not built yet.
namespace hollyfen {

namespace {
// A set, so registering an object twice counts it once. The pointers are compared, not followed.
std::set<const rt::DisplayObject*> flying;
}

void CounterPanel::registerFlyingToCounterElement(rt::DisplayObject& object) {
    flying.insert(&object);
    countFlyElementsNow = int(flying.size());
}

void CounterPanel::unregisterFlyingToCounterElement(rt::DisplayObject& object) {
    flying.erase(&object);
    countFlyElementsNow = int(flying.size());
}

void CounterPanel::createCounterPanel(const std::vector<rt::Sprite*>&, rt::Sprite*) {
    flying.clear();
    countFlyElementsNow = 0;
    const Game& level = *BubbleMain::getInstance()->gdata;
    isBossMode = level.type == Game::ON_BOSS;
    for (const auto& [key, target] : level.questRequirements) elements.emplace_back(key).target = target;
    // Cell targets have primeType 0 and so stand before piece targets of a positive type; being
    // stable, the sort keeps equal ones in the order of questRequirements.
    std::ranges::stable_sort(elements, {}, &RequiredItemVO::primeType);
    instance = this;
}

void CounterPanel::destructor() {
    elements.clear();
    flying.clear();
    countFlyElementsNow = 0;
    // Another panel may have taken instance already, and it must stay.
    if (instance == this) instance = nullptr;
}

bool CounterPanel::checkTargets() const {
    // Outside boss mode each target must be met. Targets 10 and 20 with counts 25 and 5 fail here,
    // while the sum below, 30 of 30, passes. Without targets both ways return true.
    if (!isBossMode) return std::ranges::all_of(elements, [](const RequiredItemVO& item) { return item.count >= item.target; });
    int counted = 0, required = 0;
    for (const RequiredItemVO& item : elements) counted += item.count, required += item.target;
    return counted >= required;
}

bool CounterPanel::checkKeyRequiredForQuest(const std::string& key) const {
    return std::ranges::find(elements, key, &RequiredItemVO::key) != elements.end();
}

bool CounterPanel::checkPrimitiveTypeRequiredForQuest(int type) const {
    return BallType::isBaseType(type) && checkKeyRequiredForQuest(getQuestBallKey(type));
}

bool CounterPanel::checkTypeForExtraValue(int type, int subtype) const {
    static constexpr int never[] = {BallType::PEPPERBOX, BallType::WORM,         BallType::SNAIL,       BallType::GOO,
                                    BallType::BASKET,    BallType::STORAGE_PART, BallType::MINI_BASKET, BallType::CAULDRON,
                                    BallType::PIZZA,     BallType::FLASK_GREEN,  BallType::FLASK_RED};
    return subtype != BaseBall::CHERRY_BOMB && subtype != BaseBall::BUG_BALL &&
           std::ranges::find(never, type) == std::end(never) && checkKeyRequiredForQuest(getQuestBallKey(type));
}

rt::Point CounterPanel::getCounterPosition(const std::string&) const { return {}; }

int CounterPanel::getRandomTransformColorForGreenFlask() const {
    std::vector<int> wanted;
    for (const RequiredItemVO& item : elements)
        if (BallType::isBaseType(item.primeType)) wanted.push_back(item.primeType);
    // Without a base type among the targets, the level's enabled types decide.
    if (wanted.empty()) return BubbleMain::getInstance()->gdata->getRandomBaseTypeFromEnabled();
    return wanted[std::size_t(rt::rules().below(int(wanted.size())))];
}

void CounterPanel::addCollectedItem(BaseBall& piece) {
    // A bug counts as BUG_PEPPER whatever its own type. A piece with an extra value of 2 counts 3.
    count(getQuestBallKey(piece.isBug() ? BallType::BUG_PEPPER : piece.type), 1 + piece.extraValueTotal());
    unregisterFlyingToCounterElement(piece);
}

void CounterPanel::addCollectedFlower(rt::DisplayObject& view, int code) {
    count(getQuestCellKey(code), 1);
    unregisterFlyingToCounterElement(view);
}

void CounterPanel::addCollectedSuperItem(const BaseBall& piece) {
    count(getQuestBallKey(BallPrimeType::fromComplex(piece.type, piece.getSubType()).prime), 1);
}

void CounterPanel::count(const std::string& key, int amount) {
    const auto item = std::ranges::find(elements, key, &RequiredItemVO::key);
    // A key that is no target changes nothing, so callers need not check first.
    if (item == elements.end()) return;
    item->count += amount;
    counted_ += amount;
    updateScore();
}

void CounterPanel::addingScore(int points) {
    bonus_ += points;
    updateScore();
}

void CounterPanel::updateScore() {
    int required = 0;
    for (const RequiredItemVO& item : elements) required += item.target;
    // Whole percent, rounded down, plus the bonus: 7 of 30 gives 23, and a bonus of 5 makes it 28.
    // With nothing required the division is skipped and the bonus stands alone.
    Game::score = (required ? counted_ * 100 / required : 0) + bonus_;
    Display::dispEvent(GuiEvent::UPDATE_SCORE);
}

} // namespace hollyfen
