#include "map/MapAnimatorHF.h"

#include "app/Main.h"
#include "assets/Root3dAsset.h"
#include "assets/Textures.h"
#include "base/Dim.h"
#include "base/log/Log.h"
#include "data/LocationList.h"
#include "map/Map.h"
#include "map/MapAnimElement.h"
#include "map/MapLevel.h"
#include "runtime/layout/Layout.h"
#include "toolkit/UIParser.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace hollyfen {
namespace {

constexpr int lastLocation = 26;
// The layout file of a location has y = 0 at the location's lower edge. The layer in which the game draws the location's
// decorations has y = 0 at the upper edge. This vector is the distance between the two edges.
constexpr rt::Point pivotYInMap{0, Map::locationHeight};
rt::Point fromLayoutToLayer(rt::Point position) { return position + pivotYInMap; }

constexpr const char* ROAD = "road";
constexpr double dotScale = 0.3, shadowScale = 0.9, shadowOffsetY = 4;

constexpr std::string_view HALLOWEEN_NAMES[] = {"candles", "ghost", "pupkin_1", "pupkin_2", "pupkin_3", "scarecrow",
                                                "spider",  "web_1", "web_2",    "web_3",    "web_4",    "web_5"};
constexpr std::string_view NY_NAMES[] = {"blo",       "candy",     "candy_2",   "cristmass_tree", "gift",     "gift2",
                                         "girlyanda", "ice",       "snow_1",    "snow_1_new",     "snow_2",   "snow_2_new",
                                         "snow_3",    "snowman_1", "snowman_2", "snowman_3",      "snowman_4"};

// The layers with the decorations of the locations. Index 0 is location 1. A layer is null until it is created.
std::array<rt::SpritePtr, lastLocation> decorationLayers;
std::weak_ptr<rt::Picture> bossImage;

rt::SpritePtr& decorationLayerOf(int location) { return decorationLayers[std::size_t(location - 1)]; }

// Disposing the layer also ends its animations.
void removeAnimationFromtLocation(int location) {
    const rt::SpritePtr layer = std::exchange(decorationLayerOf(location), nullptr);
    if (layer) layer->dispose();
}

rt::PicturePtr addPicture(rt::Sprite& layer, const std::string& name, rt::TexturePtr texture, rt::Point at) {
    const auto picture = layer.add(rt::make<rt::Picture>(std::move(texture)));
    picture->setName(name);
    picture->setPosition(at.x, at.y);
    return picture;
}

rt::PicturePtr addPicture(rt::Sprite& layer, const std::string& name, rt::Point at) {
    return addPicture(layer, name, textureOf(Root3dAsset::ATLAS_MAP, name), at);
}

void createAnimationBoss(rt::Sprite& layer, const rt::Layout& layout) {
    const auto& children = layout.children(/*frame=*/0);
    const auto anchor = std::ranges::find(children, "boss", &rt::LayoutChild::name);
    if (anchor == children.end()) {
        Log::e(layout.classPath() + " has no position for the boss");
        return;
    }
    const rt::Point foot = fromLayoutToLayer({anchor->x, anchor->y});

    const auto shadow = addPicture(layer, "shadow", foot);
    shadow->setPivot(shadow->width() / 2, shadow->height() / 2 + shadowOffsetY);
    shadow->setScale(shadowScale);
    const auto figure = addPicture(layer, "boss", foot);
    figure->setPivot(figure->width() / 2, figure->height());
    bossImage = figure;
}

// Draws a row of dots from `start` to `finish`. The first dot is exactly at `start`, but there is no dot at `finish`.
void drawDottedLine(rt::Sprite& layer, rt::Point start, rt::Point finish) {
    const rt::Point way = finish - start;
    const double steps = std::hypot(way.x, way.y) / MapAnimatorHF::LENGHT_CAT_STEP;
    const int dotCount = steps < 1 ? 0 : int(std::lround(steps));
    for (int i = 0; i < dotCount; ++i) {
        const auto dot = addPicture(layer, "waypoint", start + way * (double(i) / dotCount));
        dot->setScale(dotScale);
        // width() includes the scale, but setPivot() does not. So the dots are slightly too far to the lower right. Keep
        // this, so that the road does not change its look.
        dot->setPivot(dot->width() / 2, dot->height() / 2);
    }
}

// Draws the dotted road between the levels that the player has reached in this location,
// and on to the first level of the next location.
void createLevelConnectors(rt::Sprite& layer, int location) {
    const int first = LocationList::firstLevelOfLocation(location);
    const int last = std::min({LocationList::lastLevelOfLocation(location) + 1, Map::LVLNUM(), Main::player.level()});
    if (first >= last) return;
    const Map& map = Map::getInstance();
    const MapLevel* from = map.getMapLevelByID(first);
    if (!from) return;
    // The dots are in `layer`, which begins at the location's upper edge. The buttons' positions are relative to the whole map.
    const rt::Point layerPosition{0, -double(Map::locationHeight * location)};
    const rt::Point buttonCentre{std::trunc(from->width() / 2), std::trunc(from->height() / 2)};
    const auto centreInLayer = [&](const MapLevel& button) { return button.position() + buttonCentre - layerPosition; };
    for (int level = first + 1; level <= last; ++level) {
        const MapLevel* const to = map.getMapLevelByID(level);
        if (!to) return;
        drawDottedLine(layer, centreInLayer(*from), centreInLayer(*to));
        from = to;
    }
}

bool isDisabledDecoration(std::string_view picture) {
    const auto isIn = [picture](const auto& names) { return std::ranges::find(names, picture) != std::end(names); };
    if (picture == "waypoint") return true; // createLevelConnectors() draws the dots of the road
    if (isIn(HALLOWEEN_NAMES)) return !UIParser::HELLOWEEN_DECORATION;
    return isIn(NY_NAMES) && !UIParser::NY_DECORATION;
}

void cteateAnimElement(rt::Sprite& layer, const MapAnimElement& element) {
    if (isDisabledDecoration(element.textureName)) return;
    const rt::AtlasPtr atlas = Root3dAsset::getAtlas(element.atlasName);
    const rt::TexturePtr texture = atlas ? atlas->find(element.textureName) : nullptr;
    if (!texture) return;
    const auto picture = addPicture(layer, element.textureName, texture, fromLayoutToLayer(element.position));
    element.applyLook(*picture);
    element.animate(*picture, Map::animationClock());
}

// Creates the layer with a location's decorations. The layout file "animation_in_location_N" defines them.
rt::SpritePtr createAnimationToLocationNum(int location) {
    const auto layer = rt::make<rt::Sprite>();
    layer->setName("decorations");
    layer->setTouchable(false);
    const std::string name = "animation_in_location_" + std::to_string(location);
    const rt::LayoutPtr layout = rt::layoutExists(name) ? rt::loadLayout(name) : nullptr;
    if (!layout) {
        Log::e(name + " not found! ");
        return layer;
    }
    const bool isPlayerHere = location == Map::locationOf(Main::player.level());
    if (isPlayerHere) createAnimationBoss(*layer, *layout);
    const bool hasLevels = location <= Main::MAX_LOC_AVAILABLE;
    // Reserve a place for the road between the levels. The road is drawn later, because it grows with the player's progress.
    if (hasLevels) layer->add(rt::make<rt::Sprite>())->setName(ROAD);
    for (const rt::LayoutChild& child : layout->children(/*frame=*/0))
        if (const auto element = MapAnimElement::fromLayoutChild(child)) cteateAnimElement(*layer, *element);
    return layer;
}

} // namespace

void MapAnimatorHF::init() {
    for (int location = 1; location <= lastLocation; ++location) removeAnimationFromtLocation(location);
}

// Returns the layer with a location's decorations: the boss, the road between the levels, and animated pictures.
rt::SpritePtr MapAnimatorHF::returnAnimationToLocation(int location) {
    if (location < 1 || location > lastLocation) return nullptr;
    rt::SpritePtr& layer = decorationLayerOf(location);
    if (!layer) layer = createAnimationToLocationNum(location);
    if (auto* const road = static_cast<rt::Sprite*>(layer->childNamed(ROAD))) {
        // The road leads to the player's level. Draw it again, because the player may have reached a new level.
        road->disposeChildren();
        createLevelConnectors(*road, location);
    }
    return layer;
}

void MapAnimatorHF::removeAnimationExceptLocation(int low, int high) {
    for (int location = 1; location <= lastLocation; ++location)
        if (location < low || location > high) removeAnimationFromtLocation(location);
}

// Deletes the decorations of all locations with levels.
void MapAnimatorHF::deleteAllAnimation() { removeAnimationExceptLocation(LocationList::maxLocation() + 1, lastLocation); }

rt::PicturePtr MapAnimatorHF::currentBossImage() {
    const rt::PicturePtr figure = bossImage.lock();
    return figure && !figure->isDisposed() ? figure : nullptr;
}

} // namespace hollyfen
