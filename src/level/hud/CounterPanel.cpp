#include "level/hud/CounterPanel.h"

#include "app/Display.h"
#include "assets/Root3dAsset.h"
#include "base/GuiEvent.h"
#include "base/log/Log.h"
#include "base/sound/SoundManager.h"
#include "data/GameCounters.h"
#include "level/BubbleMain.h"
#include "level/Textures.h"
#include "level/balls/BaseBall.h"
#include "level/balls/ingredients/FlaskBall.h"
#include "level/hud/BossPanel.h"
#include "level/hud/CheckmarkCounter.h"
#include "level/hud/CollectHitAnimation.h"
#include "level/mechanics/BossHitManager.h"
#include "level/mechanics/IngredientsManager.h"
#include "quests/QuestEvent.h"
#include "quests/QuestManager.h"
#include "runtime/anim/Clock.h"
#include "runtime/anim/Timers.h"
#include "runtime/data/Random.h"
#include "runtime/display/Picture.h"
#include "runtime/display/Text.h"

#include <algorithm>
#include <numeric>
#include <utility>

namespace hollyfen {

namespace {

constexpr double pulseGrowth = 0.1, pulseSeconds = 0.3;
constexpr int pulses = 4;
constexpr int checkInset = 5; // from the lower right corner of its place

struct Flights : rt::Owner {
    std::map<const rt::DisplayObject*, rt::OwnerRef> flying; // an object made later may lie at the same address
    std::set<const rt::DisplayObject*> arrived;
};
std::unique_ptr<Flights> flights; // of the running level

void land(const rt::DisplayObject* object) {
    flights->flying.erase(object);
    flights->arrived.insert(object);
    CounterPanel::countFlyElementsNow = int(flights->flying.size());
}

// -- Icons

struct CellIcon {
    int cellType;
    const char* picture;
};
constexpr CellIcon cellIcons[] = {
    {20, "flower_3_idle"}, {19, "flowerRed_4_idle"}, {71, "icon_swamp"}, {81, "icon_web"}, {21, "icon_cloud"}, {51, "icon_glass"},
};

struct PieceIcon {
    int type;
    const char* picture;
};
constexpr PieceIcon pieceIcons[] = {
    {BallType::WORM, "worm_3_icon"},
    {BallType::PEPPERBOX, "pepperbox"},
    {BallType::BASKET, "basket_icon"},
    {BallType::MINI_BASKET, "miniBasket_icon"},
    {BallType::CAULDRON, "icon_cauldron"},
    {BallType::PIZZA, "icon_pizza"},
    {BallType::SNAIL, "icon_snail"},
    {BallType::GOO, "icon_goo"},
    {BallType::FLASK_GREEN, "flask_normal_green"},
    {BallType::FLASK_RED, "flask_normal_red"},
    {BallType::SHIVERS_GREEN, "flask_bang_green"},
    {BallType::SHIVERS_RED, "flask_bang_red"},
};

std::string pictureOf(const RequiredItemVO& item) {
    if (!item.ballPrimeType) {
        const auto icon = std::ranges::find(cellIcons, item.cellType, &CellIcon::cellType);
        return icon == std::end(cellIcons) ? "" : icon->picture;
    }
    if (item.ballPrimeType->subtype == BallSubtype::BUG_BALL) return "icon_bug";
    const int type = item.ballPrimeType->type;
    if (BallType::isBaseType(type)) return "Crystal_" + std::to_string(type) + "_icon";
    const auto icon = std::ranges::find(pieceIcons, type, &PieceIcon::type);
    return icon == std::end(pieceIcons) ? "" : icon->picture;
}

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

    const std::string name = pictureOf(item);
    const auto icon = pictureOrSquare(name.empty() ? nullptr : textureOf(Root3dAsset::ATLAS_ICONS, name), 140, 0xff0000,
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

// -- What quests count

struct QuestRule {
    int type;
    const char *event, *common; // common to both kinds, or null
};
constexpr QuestRule collectRules[] = {
    {BallType::FLASK_GREEN, QuestEvent::COLLECT_FLASK_GREEN, QuestEvent::COLLECT_FLASK},
    {BallType::FLASK_RED, QuestEvent::COLLECT_FLASK_RED, QuestEvent::COLLECT_FLASK},
    {BallType::SNAIL, QuestEvent::COLLECT_SNAIL, nullptr},
    {BallType::GOO, QuestEvent::COLLECT_JELLY, nullptr},
    {BallType::PIZZA, QuestEvent::COLLECT_PIZZA, nullptr},
    {BallType::MINI_BASKET, QuestEvent::COLLECT_MINI_BASKET, nullptr},
};

QuestManager& quests() { return QuestManager::instance(); }

void trackSpecialPiece(const BaseBall& piece) {
    const int subtype = piece.getSubType();
    const auto track = [](const char* inLevel, const char* whenWon) {
        quests().QueueTrackProgress(inLevel, 1);
        quests().queueTrackProgressWinLevel(whenWon, 1);
    };
    if (BallType::isSuperType(subtype)) track(QuestEvent::FIVE_IN_LINE, QuestEvent::COLLECT_SUPER_BALL);
    if (subtype == BallSubtype::L_BOMB) track(QuestEvent::L_BOMB, QuestEvent::COLLECT_L_BOMB);
    if (subtype == BallSubtype::T_BOMB) track(QuestEvent::T_BOMB, QuestEvent::COLLECT_T_BOMB);
}

void trackItem(int type, int amount) {
    quests().QueueTrackProgress(QuestEvent::ON_FIELD_ITEM, amount, type);
    GameCounters::collect(GameCounters::BALL, amount, type);
}

} // namespace

CounterPanel::CounterPanel() = default;
CounterPanel::~CounterPanel() { destructor(); }

// -- From the level's start to its end

void CounterPanel::createCounterPanel(const std::vector<rt::Sprite*>& places, rt::Sprite* bossStand) {
    const Game& level = *BubbleMain::getInstance()->gdata;
    flights = std::make_unique<Flights>();
    countFlyElementsNow = 0;
    places_ = places;
    isBossMode = level.type == Game::ON_BOSS;
    if (isBossMode) bossPanel = std::make_unique<BossPanel>(bossStand);
    if (!places_.empty() && places_.front()->parent()) {
        checkmarksContainer = places_.front()->parent()->add(rt::make<rt::Sprite>());
        checkmarksContainer->setTouchable(false);
    }
    for (rt::Sprite* place : places_) place->setVisible(false);
    readTargets(level);
    for (std::size_t i = 0; i < std::min(elements.size(), places_.size()); ++i) showTarget(elements[i], *places_[i]);
    for (const RequiredItemVO& item : elements) BubbleMain::getInstance()->gdata->updateElement(item.primeType, item.target, 0);
    instance = this;
}

void CounterPanel::readTargets(const Game& level) {
    for (const auto& [key, target] : level.questRequirements) {
        RequiredItemVO& item = elements.emplace_back(key);
        item.target = target;
        required_ += target;
        if (!item.ballPrimeType) continue;
        const auto& [prime, type, subtype] = *item.ballPrimeType;
        requiredTypes_.insert(subtype == BallSubtype::BUG_BALL ? prime : type);
        if (BallType::isBaseType(type) && subtype == 0) plainVegetables_.push_back(type);
    }
    std::ranges::stable_sort(elements, {}, &RequiredItemVO::primeType);
}

void CounterPanel::showTarget(RequiredItemVO& item, rt::Sprite& place) {
    item.checkCorner = int(place.height()) - checkInset;
    item.image = place.add(makeIcon(item)).get();
    place.setVisible(true);
    if (rt::DisplayObject* const check = place.childNamed("check")) check->setVisible(false);
    if (isBossMode) return;
    item.check = place.add(rt::make<CheckmarkCounter>()).get();
    item.check->setPosition(item.checkCorner, item.checkCorner);
    item.check->setTouchable(false);
    item.check->setVisible(false);
    item.label = dynamic_cast<rt::BitmapText*>(place.childNamed("count_text"));
    if (item.label) item.label->setText("0/" + std::to_string(item.target));
}

void CounterPanel::destructor() {
    splashes_.clear();
    elements.clear(); // before what they point to
    if (bossPanel) bossPanel->derstructor();
    bossPanel.reset();
    if (checkmarksContainer) checkmarksContainer->dispose();
    checkmarksContainer.reset();
    for (rt::Sprite* place : std::exchange(places_, {})) place->removeChildren(true);
    requiredTypes_.clear();
    plainVegetables_.clear();
    required_ = counted_ = 0;
    bonus_ = 0;
    if (instance != this) return;
    instance = nullptr;
    flights.reset();
    countFlyElementsNow = 0;
}

// -- What flies

void CounterPanel::registerFlyingToCounterElement(rt::DisplayObject& object) {
    if (!flights) return;
    const auto known = flights->flying.find(&object);
    if (known != flights->flying.end() && known->second.alive())
        return Log::e("Reinclusion Flying To Counter Element:", object.name());
    flights->flying[&object] = object.ref();
    flights->arrived.erase(&object);
    countFlyElementsNow = int(flights->flying.size());
    // One that is lost on its way would hold up the turn for ever. If it only changes layers it is back at once.
    object.on(rt::DisplayObject::REMOVED_FROM_STAGE, flights.get(), [&object] {
        rt::timers().after(0, flights.get(), [lost = &object, life = object.ref()] {
            const auto flight = flights->flying.find(lost);
            if (flight != flights->flying.end() && flight->second == life && !(life.alive() && lost->onStage())) land(lost);
        });
    });
}

void CounterPanel::unregisterFlyingToCounterElement(rt::DisplayObject& object) {
    if (!flights) return;
    if (flights->flying.contains(&object)) return land(&object);
    Log::w(flights->arrived.contains(&object) ? "repeated removal element:" : "removal unregistered element:", object.name());
}

// -- Questions

RequiredItemVO* CounterPanel::find(const std::string& key) {
    const auto item = std::ranges::find(elements, key, &RequiredItemVO::key);
    return item == elements.end() ? nullptr : &*item;
}

bool CounterPanel::checkTargets() const {
    if (!isBossMode) return std::ranges::all_of(elements, [](const RequiredItemVO& item) { return item.count >= item.target; });
    return std::accumulate(elements.begin(), elements.end(), 0,
                           [](int sum, const RequiredItemVO& item) { return sum + item.count; }) >= required_;
}

bool CounterPanel::checkKeyRequiredForQuest(const std::string& key) const {
    return std::ranges::find(elements, key, &RequiredItemVO::key) != elements.end();
}

bool CounterPanel::checkPrimitiveTypeRequiredForQuest(int type) const {
    return std::ranges::find(plainVegetables_, type) != plainVegetables_.end();
}

bool CounterPanel::checkElementForExtraValue(const BaseBall& piece) const {
    return checkTypeForExtraValue(piece.type, piece.getSubType());
}

bool CounterPanel::checkTypeForExtraValue(int type, int subtype) const {
    constexpr int never[] = {BallType::PEPPERBOX, BallType::WORM,         BallType::SNAIL,       BallType::GOO,
                             BallType::BASKET,    BallType::STORAGE_PART, BallType::MINI_BASKET, BallType::CAULDRON,
                             BallType::PIZZA,     BallType::FLASK_GREEN,  BallType::FLASK_RED};
    if (subtype == BallSubtype::CHERRY_BOMB || subtype == BallSubtype::BUG_BALL) return false;
    return std::ranges::find(never, type) == std::end(never) && checkKeyRequiredForQuest(getQuestBallKey(type));
}

bool CounterPanel::hasAnyQuestVegetableIncomplete() const {
    return std::ranges::any_of(elements, [](const RequiredItemVO& item) {
        return item.ballPrimeType && BallType::isBaseType(item.ballPrimeType->type) && item.count < item.target;
    });
}

bool CounterPanel::isQuestElementTypeComplete(int type) const {
    return std::ranges::none_of(elements, [type](const RequiredItemVO& item) {
        return item.ballPrimeType && item.ballPrimeType->type == type && item.count < item.target;
    });
}

rt::Point CounterPanel::getCounterPosition(const std::string& key) const {
    if (bossPanel) return bossPanel->getTargetPoint();
    const auto item = std::ranges::find(elements, key, &RequiredItemVO::key);
    if (item == elements.end() || !item->image) return {};
    return item->image->parent()->toGlobal(item->image->position());
}

rt::Value CounterPanel::getCurrentQuestValues() const {
    rt::Value values = rt::Value::list();
    for (const RequiredItemVO& item : elements) values.push(rt::Value::record({{"id", item.key}, {"count", item.count}}));
    return values;
}

int CounterPanel::getRandomTransformColorForGreenFlask() const {
    if (plainVegetables_.empty()) return BubbleMain::getInstance()->gdata->getRandomBaseTypeFromEnabled();
    return plainVegetables_[std::size_t(rt::rules().below(int(plainVegetables_.size())))];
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

// -- Counting

void CounterPanel::addCollectedItem(BaseBall& piece) {
    const bool finale = BubbleMain::megaHarvester;
    if (piece.isShivers()) { // counted when the flask broke
        const bool red = piece.type == BallType::SHIVERS_RED;
        quests().queueTrackProgressWinLevel(red ? QuestEvent::COLLECT_SHIVERS_RED : QuestEvent::COLLECT_SHIVERS_GREEN, 1);
        quests().queueTrackProgressWinLevel(QuestEvent::COLLECT_SHIVERS, 1);
        return unregisterFlyingToCounterElement(piece);
    }
    if (!finale) trackSpecialPiece(piece);

    const int type = piece.isBug() ? BallType::BUG_PEPPER : piece.type, amount = 1 + piece.extraValueTotal();
    const std::string key = getQuestBallKey(type);
    if (!checkKeyRequiredForQuest(key)) return;
    count(key, amount);
    unregisterFlyingToCounterElement(piece);
    if (piece.isCherryBomb())
        quests().QueueTrackProgress(QuestEvent::ON_FIELD_CHERRY, amount);
    else
        trackItem(type, amount);
    const auto rule = std::ranges::find(collectRules, type, &QuestRule::type);
    if (finale || rule == std::end(collectRules)) return;
    const int counted = type == BallType::MINI_BASKET ? 1 : amount;
    quests().queueTrackProgressWinLevel(rule->event, counted);
    if (rule->common) quests().queueTrackProgressWinLevel(rule->common, counted);
}

void CounterPanel::addCollectedBug() {
    count(getQuestBallKey(BallType::BUG_PEPPER), 1);
    trackItem(BallType::BUG_PEPPER, 1);
}

void CounterPanel::addCollectedIngredient(BaseBall& piece) {
    Log::add("Add collected ingredient :", piece.toString());
    count(getQuestBallKey(piece.type), 1);
    unregisterFlyingToCounterElement(piece);
    trackItem(piece.type, 1);
}

void CounterPanel::addCollectedFlower(rt::DisplayObject& view, int code) {
    count(getQuestCellKey(code), 1);
    unregisterFlyingToCounterElement(view);
    constexpr std::pair<int, const char*> won[] = {{BallType::FLOWER_RED, QuestEvent::COLLECT_RED_FLOWER},
                                                   {BallType::CLOUD, QuestEvent::COLLECT_CLOUD},
                                                   {51, QuestEvent::COLLECT_GLASS}};
    if (code == BallType::FLOWER) quests().QueueTrackProgress(QuestEvent::FLOWER, 1, code);
    for (const auto& [kind, event] : won)
        if (kind == code) quests().queueTrackProgressWinLevel(event, 1);
}

void CounterPanel::addCollectedSwamp(rt::DisplayObject& view) {
    count(getQuestCellKey(71), 1);
    unregisterFlyingToCounterElement(view);
}

void CounterPanel::addCollectedWeb(rt::DisplayObject& view) {
    count(getQuestCellKey(81), 1);
    unregisterFlyingToCounterElement(view);
}

void CounterPanel::addCollectedSuperItem(const BaseBall& piece) {
    if (piece.isFlask() || piece.isBox())
        if (IngredientsManager* const supply = BubbleMain::getInstance()->gdata->getIngredientsManager())
            supply->addIngredientCollected(piece.type);
    if (const auto* const flask = dynamic_cast<const FlaskBall*>(&piece)) return addCollectedShivers(*flask);
    count(getQuestBallKey(BallPrimeType::fromComplex(piece.type, piece.getSubType()).prime), 1);
}

void CounterPanel::addCollectedShivers(const FlaskBall& flask) { count(getQuestBallKey(flask.shiversType()), 1); }

void CounterPanel::count(const std::string& key, int amount) {
    RequiredItemVO* const item = find(key);
    if (!item) return;
    if (isBossMode) amount += Game::extraDamageToBoss;
    item->count += amount;
    counted_ += amount;
    updateScore();
    BubbleMain::getInstance()->gdata->updateElement(item->primeType, item->target, item->count);
    if (isBossMode) {
        BossHitManager::hitOnBoss = true;
        bossPanel->updateBossImage();
    } else if (item->image) {
        showCount(*item);
    }
}

void CounterPanel::showCount(RequiredItemVO& item) {
    if (item.label) item.label->setText(std::to_string(item.count) + "/" + std::to_string(item.target));
    if (!rt::clock().hasTweens(item.image))
        rt::clock().tween(item.image, pulseSeconds).scale(item.image->scaleX() + pulseGrowth).repeat(pulses).reverse();
    auto& splash = splashes_[item.key];
    if (!splash) splash = std::make_shared<CollectHitAnimation>(*item.image);
    splash->start();
    if (item.count >= item.target && item.check && !item.check->visible()) finish(item);
}

void CounterPanel::finish(RequiredItemVO& item) {
    checkmarksContainer->add(item.check->shared<CheckmarkCounter>());
    placeCheckmark(item);
    item.check->setVisible(true);
    item.check->startAnim();
    SoundManager::playSound(MSound::ADD_COLLECTED_ITEM);
}

void CounterPanel::placeCheckmark(RequiredItemVO& item) {
    const double corner = item.checkCorner;
    const rt::Point place = item.image->parent()->convert({corner, corner}, *checkmarksContainer);
    item.check->setPosition(place.x, place.y);
}

void CounterPanel::placeCheckmarks() {
    for (RequiredItemVO& item : elements)
        if (item.check && item.check->parent() == checkmarksContainer.get()) placeCheckmark(item);
}

void CounterPanel::addingScore(int points) {
    bonus_ += points;
    updateScore();
}

void CounterPanel::updateScore() {
    Game::score = int((required_ ? counted_ * 100.0 / required_ : 0) + bonus_);
    Display::dispEvent(GuiEvent::UPDATE_SCORE);
}

} // namespace hollyfen
