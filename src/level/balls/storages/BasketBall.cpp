#include "level/balls/storages/BasketBall.h"

#include "assets/Root3dAsset.h"
#include "base/PivotPoint.h"
#include "level/AtlasTextures.h"
#include "level/balls/BallImage.h"
#include "runtime/anim/Clock.h"
#include "runtime/data/Random.h"
#include "toolkit/particles/ParticleManager.h"
#include "toolkit/particles/ParticlesPreset.h"

#include <numbers>

namespace hollyfen {

namespace {

constexpr double cellSize = BaseBall::SIZE;

constexpr const char* STAR_COLORS[] = { // one for each vegetable
    ParticlesPreset::STARFALL_BLUE, ParticlesPreset::STARFALL_GREEN,   ParticlesPreset::STARFALL_ORANGE,
    ParticlesPreset::STARFALL_RED,  ParticlesPreset::STARFALL_MAGENTA, ParticlesPreset::STARFALL_YELLOW};
// Probability that a new star appears in a frame, for each kind of vegetable that the basket still needs.
constexpr double starChance = 0.05;

// The place of a vegetable in a basket.
struct ItemPlace {
    double x, size, degrees;
};
// The three rows are for baskets that collect one, two or three kinds of vegetables.
constexpr ItemPlace MOCK_ITEMS[3][3] = {
    {{0, 1, 0}},
    {{-cellSize / 2.5, 1, -5}, {cellSize / 2.5, 1, 5}},
    {{-cellSize / 2, 0.9, -10}, {0, 1, 0}, {cellSize / 2, 0.9, 10}},
};
// Returns the places in a basket that collects this many kinds of vegetables, one place for each kind.
const ItemPlace* placesInBasket(std::size_t kindCount) { return MOCK_ITEMS[kindCount - 1]; }

constexpr double dropSeconds = 0.5, dropStartAlpha = 0.5;

rt::PicturePtr makeAtlasPicture(std::string_view name, double size = 1) {
    auto picture = rt::make<rt::Picture>(textureOf(Root3dAsset::ATLAS_CRYSTALS_MAIN, name));
    picture->setScale(size / BallImage::TEXTURE_SCALE_ATLAS_MAIN);
    return picture;
}

} // namespace

BasketBall::Layout BasketBall::layout() const {
    return {.backTexture = "basket_back",
            .frontTexture = "basket_front",
            .stickersPosition = {cellSize, 1.67 * cellSize},
            .itemsPosition = {cellSize, 0},
            .starsPosition = {cellSize, 0}};
}

// Called when a basket is created. A basket collects vegetables that are matched beside it. Creates everything that the player
// sees of the basket.
void BasketBall::onCreated() {
    StorageBall::onCreated();
    const Layout places = layout(); // large and small baskets have different pictures and positions
    const auto addLayer = [this](const rt::SpritePtr& layer, rt::Point position) {
        layer->setPosition(position.x, position.y);
        layer->setTouchable(false); // the layer reaches into the cells above and must not intercept touches there
        return view_->add(layer);
    };

    // Add the parts from back to front. The stars and the vegetables are between the back and the front of the basket.
    view_->add(makeAtlasPicture(places.backTexture));
    starLayer_ = addLayer(rt::make<rt::Sprite>(), places.starsPosition);
    basketItems_ = addLayer(rt::make<rt::Sprite>(), places.itemsPosition); // the collected vegetables
    view_->add(makeAtlasPicture(places.frontTexture));
    addLayer(stickerLayer_, places.stickersPosition); // the stickers show how many vegetables are missing
}

void BasketBall::init(const std::string& key, const LevelData::PieceStorage& config) {
    StorageBall::init(key, config);
    on(FRAME, this, &BasketBall::emitStars);
}

// Called in every game step. Now and then, lets a star fall into the basket for each kind of vegetable that is still missing. The
// star has the colour of this vegetable.
void BasketBall::emitStars() {
    for (std::size_t i = 0; i < items().size(); ++i) {
        // Create a star only in some steps, chosen at random.
        const StorageListItem& item = items()[i];
        const bool isMissingVegetable = item.requiredLeft > 0 && BallType::isBaseType(item.ballType);
        if (!isMissingVegetable || !rt::visualRandom().chance(starChance)) continue;

        // The star appears above the place of this vegetable in the basket, a little to the left or right.
        const ItemPlace& place = placesInBasket(items().size())[i];
        const double x = place.x + rt::visualRandom().between(-cellSize / 4, cellSize / 4);
        ParticleManager::createParticles(*starLayer_, STAR_COLORS[item.ballType - 1], x, 0);
    }
}

// Called when the basket has collected a vegetable. Lets the vegetable drop into the basket. A basket collects up to three kinds
// of vegetables. `item`: the index of this kind in items().
void BasketBall::putItemToStorage(std::size_t item) {
    // Create the picture of the vegetable above the basket. Each kind has its own place in the basket.
    const ItemPlace& place = placesInBasket(items().size())[item];
    const auto vegetable = makeAtlasPicture(BallImage::getClassName(items()[item].ballType), place.size);
    PivotPoint::center(*vegetable);
    vegetable->setPosition(place.x, 0);
    vegetable->setAlpha(dropStartAlpha);

    // If the basket collects three kinds, the middle vegetable lies in front of the two others.
    const bool isMiddleOfThree = items().size() == 3 && item == 1;
    basketItems_->addAt(vegetable, isMiddleOfThree ? basketItems_->childCount() : 0);

    // Let the vegetable drop and bounce. Meanwhile, it tilts and becomes fully visible.
    rt::clock()
        .tween(vegetable.get(), dropSeconds, rt::Ease::OutBounce)
        .moveYTo(cellSize)
        .rotateTo(place.degrees * std::numbers::pi / 180)
        .alphaTo(1);
}

} // namespace hollyfen
