#include "level/hud/CounterPanel.h"

#include "assets/Root3dAsset.h"
#include "base/log/Log.h"
#include "base/sound/SoundManager.h"
#include "data/BallType.h"
#include "level/Textures.h"
#include "level/hud/BossPanel.h"
#include "level/hud/CheckmarkCounter.h"
#include "level/hud/CollectHitAnimation.h"
#include "runtime/anim/Clock.h"
#include "runtime/display/Picture.h"
#include "runtime/display/Text.h"

#include <algorithm>
#include <utility>

namespace hollyfen {

namespace {

constexpr double pulseGrowth = 0.1, pulseSeconds = 0.3;
constexpr int pulses = 4;
constexpr int checkInset = 5; // from the lower right corner of its place

struct Aura {
    int subtype;
    const char *back, *front; // none: null
    double backScale;
};
constexpr Aura auras[] = {
    {BallSubtype::T_BOMB, "aura_T_back", nullptr, 1},
    {BallSubtype::L_BOMB, "aura_L_back", "aura_L_front_new", 1.4},
    {BallSubtype::SUPERBOMB, "aura_S_back", "aura_S_front", 1},
};
const Aura* auraOf(int subtype) {
    const auto aura = std::ranges::find(auras, subtype, &Aura::subtype);
    return aura == std::end(auras) ? nullptr : aura;
}

// Wrong content must be seen: a picture that is missing shows as a square.
rt::DisplayPtr pictureOrSquare(rt::TexturePtr texture, double size, rt::Color color, const char* complaint, int subtype) {
    rt::DisplayPtr picture;
    if (texture) {
        picture = rt::make<rt::Picture>(std::move(texture));
    } else {
        Log::e(complaint, subtype);
        picture = rt::make<rt::Quad>(size, size, color);
    }
    const rt::Point centre = picture->localBounds().centre();
    picture->setPivot(centre.x, centre.y);
    return picture;
}

rt::SpritePtr makeIcon(const RequiredItemVO& item) {
    const auto group = rt::make<rt::Sprite>();
    group->setScale(CounterPanel::ELEMENT_SCALE);
    group->setPosition(CounterPanel::ELEMENT_SIZE, CounterPanel::ELEMENT_SIZE);
    const int subtype = item.ballPrimeType ? item.ballPrimeType->subtype : 0;
    const Aura* const aura = auraOf(subtype);

    const auto icon = pictureOrSquare(item.icon() ? textureOf(Root3dAsset::ATLAS_ICONS, item.icon()) : nullptr, 140, 0xff0000,
                                      "can not create icon element", subtype);
    icon->setName("counterPicture" + std::to_string(item.primeType));
    if (const auto texture = textureOf(Root3dAsset::ATLAS_ICONS, "shadow")) {
        const auto shadow = group->add(rt::make<rt::Picture>(texture));
        const rt::Rect size = shadow->localBounds();
        shadow->setPivot(size.centre().x, size.centre().y);
        shadow->setY((icon->height() - size.height) / 2);
        shadow->setAlpha(0.5);
    }
    if (aura) {
        const auto back = group->add(
            pictureOrSquare(CounterPanel::getItemAuraTexture(subtype), 170, 0x808080, "can not create back aura", subtype));
        back->setScale(aura->backScale);
    }
    group->add(icon);
    if (aura && aura->front)
        group->add(
            pictureOrSquare(CounterPanel::getItemFrontAuraTexture(subtype), 100, 0x00ff00, "can not create front aura", subtype));
    return group;
}

// Over the icon's aura and splash, which reach into it.
void raiseLabel(const CounterPanel::Counter& counter) {
    if (counter.label) counter.label->parent()->add(counter.label->shared());
}

std::string labelOf(const RequiredItemVO& item) { return std::to_string(item.count) + "/" + std::to_string(item.target); }

} // namespace

CounterPanel::CounterPanel() = default;
CounterPanel::~CounterPanel() { destructor(); }

void CounterPanel::createCounterPanel(const std::vector<rt::Sprite*>& places, rt::Sprite* bossStand) {
    LevelTargets& targets = levelTargets();
    places_ = places;
    if (targets.isBossMode() && bossStand) bossPanel = std::make_unique<BossPanel>(*bossStand);
    if (!places_.empty() && places_.front()->parent()) {
        checkmarksContainer = places_.front()->parent()->add(rt::make<rt::Sprite>());
        checkmarksContainer->setTouchable(false);
    }
    for (rt::Sprite* place : places_) place->setVisible(false);
    for (std::size_t i = 0; i < std::min(targets.elements().size(), places_.size()); ++i)
        showTarget(targets.elements()[i], *places_[i]);
    targets.showIn(*this);
    instance = this;
}

void CounterPanel::showTarget(const RequiredItemVO& item, rt::Sprite& place) {
    Counter& counter = counters_[item.key];
    counter.checkCorner = int(place.height()) - checkInset;
    counter.image = place.add(makeIcon(item)).get();
    place.setVisible(true);
    if (rt::DisplayObject* const check = place.childNamed("check")) check->setVisible(false);
    if (bossPanel) return;
    counter.check = place.add(rt::make<CheckmarkCounter>()).get();
    counter.check->setPosition(counter.checkCorner, counter.checkCorner);
    counter.check->setTouchable(false);
    counter.check->setVisible(false);
    counter.label = dynamic_cast<rt::BitmapText*>(place.childNamed("count_text"));
    if (counter.label) counter.label->setText(labelOf(item));
    raiseLabel(counter);
}

void CounterPanel::destructor() {
    counters_.clear(); // before what they point to
    if (bossPanel) bossPanel->derstructor();
    bossPanel.reset();
    if (checkmarksContainer) checkmarksContainer->dispose();
    checkmarksContainer.reset();
    for (rt::Sprite* place : std::exchange(places_, {})) place->removeChildren(true);
    if (instance == this) instance = nullptr;
}

rt::TexturePtr CounterPanel::getItemAuraTexture(int subtype) {
    const Aura* const aura = auraOf(subtype);
    return aura ? textureOf(Root3dAsset::ATLAS_ICONS, aura->back) : nullptr;
}

rt::TexturePtr CounterPanel::getItemFrontAuraTexture(int subtype) {
    const Aura* const aura = auraOf(subtype);
    if (!aura || !aura->front) return nullptr;
    Log::add("[CounterPanel] getItemFrontAuraTexture ::", aura->front);
    return textureOf(Root3dAsset::ATLAS_ICONS, aura->front);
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
    if (bossPanel) return bossPanel->updateBossImage();
    if (!counters_.contains(item.key)) return;
    Counter& counter = counters_[item.key];
    if (counter.label) counter.label->setText(labelOf(item));
    if (!rt::clock().hasTweens(counter.image))
        rt::clock().tween(counter.image, pulseSeconds).scale(counter.image->scaleX() + pulseGrowth).repeat(pulses).reverse();
    if (!counter.splash) counter.splash = std::make_shared<CollectHitAnimation>(*counter.image);
    counter.splash->start();
    raiseLabel(counter);
    if (item.isMet() && !counter.check->visible()) finish(counter);
}

void CounterPanel::finish(const Counter& counter) {
    checkmarksContainer->add(counter.check->shared<CheckmarkCounter>());
    placeCheckmark(counter);
    counter.check->setVisible(true);
    counter.check->startAnim();
    SoundManager::playSound(MSound::ADD_COLLECTED_ITEM);
}

void CounterPanel::placeCheckmark(const Counter& counter) {
    const double corner = counter.checkCorner;
    const rt::Point place = counter.image->parent()->convert({corner, corner}, *checkmarksContainer);
    counter.check->setPosition(place.x, place.y);
}

void CounterPanel::placeCheckmarks() {
    for (const auto& [key, counter] : counters_)
        if (counter.check && counter.check->parent() == checkmarksContainer.get()) placeCheckmark(counter);
}

} // namespace hollyfen
