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

constexpr int maxLocationCount = 26;
// The layout file of a location has y = 0 at the location's lower edge. The layer in which the game draws the location's
// decorations has y = 0 at the upper edge. This vector is the distance between the two edges.
constexpr rt::Point pivotYInMap{0, Map::locationHeight};
rt::Point fromLayoutToLayer(rt::Point position) { return position + pivotYInMap; }
// The map has y = 0 at the lower edge of location 1, and all locations lie above this edge. So the upper edge of location 3 is
// three locations higher, and this is y = 0 in the layer of location 3.
rt::Point fromMapToLayer(rt::Point position, int location) {
    return position + rt::Point{0, double(location * Map::locationHeight)};
}

constexpr const char* ROAD = "road";
constexpr double dotScale = 0.3, shadowScale = 0.9, shadowOffsetY = 4;

constexpr std::string_view HALLOWEEN_NAMES[] = {"candles", "ghost", "pupkin_1", "pupkin_2", "pupkin_3", "scarecrow",
                                                "spider",  "web_1", "web_2",    "web_3",    "web_4",    "web_5"};
constexpr std::string_view NY_NAMES[] = {"blo",       "candy",     "candy_2",   "cristmass_tree", "gift",     "gift2",
                                         "girlyanda", "ice",       "snow_1",    "snow_1_new",     "snow_2",   "snow_2_new",
                                         "snow_3",    "snowman_1", "snowman_2", "snowman_3",      "snowman_4"};

// The layers with the decorations of the locations. Index 0 is location 1. A layer is null until it is created.
std::array<rt::SpritePtr, maxLocationCount> decorationLayers;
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

// Adds the boss and its shadow to the decorations of a location. The boss stands in the location that the player has reached.
void createAnimationBoss(rt::Sprite& layer, const rt::Layout& layout) {
    // Find the boss's position in the layout.
    const auto& children = layout.children(/*frame=*/0);
    const auto anchor = std::ranges::find(children, "boss", &rt::LayoutChild::name);
    if (anchor == children.end()) {
        Log::e(layout.classPath() + " has no position for the boss");
        return;
    }
    const rt::Point foot = fromLayoutToLayer({anchor->x, anchor->y}); // the point on which the boss stands

    // Add the shadow first, so that it is behind the boss.
    const auto shadow = addPicture(layer, "shadow", foot);
    shadow->setPivot(shadow->width() / 2, shadow->height() / 2 + shadowOffsetY);
    shadow->setScale(shadowScale);

    // Add the boss. The middle of its lower edge is at `foot`.
    const auto figure = addPicture(layer, "boss", foot);
    figure->setPivot(figure->width() / 2, figure->height());
    bossImage = figure; // for currentBossImage()
}

// Draws a part of the dotted road between the levels on the map. The first dot is exactly at `start`, but there is no dot at
// `finish`.
void drawDottedLine(rt::Sprite& layer, rt::Point start, rt::Point finish) {
    // Calculate the number of dots. LENGHT_CAT_STEP is the distance between two dots. For example, if this distance is 30, a line
    // of 100 units has 3 dots.
    const rt::Point way = finish - start;
    const double steps = std::hypot(way.x, way.y) / MapAnimatorHF::LENGHT_CAT_STEP;
    const int dotCount = steps < 1 ? 0 : int(std::lround(steps));

    // Draw the dots at equal distances.
    for (int i = 0; i < dotCount; ++i) {
        const auto dot = addPicture(layer, "waypoint", start + way * (double(i) / dotCount));
        dot->setScale(dotScale);
        // width() includes the scale, but setPivot() does not. So the dots are slightly too far to the lower right. Keep
        // this, so that the road does not change its look.
        dot->setPivot(dot->width() / 2, dot->height() / 2);
    }
}

// Draws the dotted road between the levels of one location. `layer` is the location's layer. The road ends at the player's level.
// If the player has already won the whole location, the road leads to the first level of the next location, if there is one.
void createLevelConnectors(rt::Sprite& layer, int location) {
    // Find the first and the last level of the road.
    const int first = LocationList::firstLevelOfLocation(location);
    const int firstOfNextLocation = LocationList::lastLevelOfLocation(location) + 1;
    const int last = std::min({firstOfNextLocation, Map::LVLNUM(), Main::player.level()});
    if (first >= last) return; // a road needs two levels

    const Map& map = Map::getInstance();
    const MapLevel* from = map.getMapLevelByID(first);
    if (!from) return;

    // Returns the middle of a level's button, relative to `layer`.
    const rt::Point buttonCentre{std::trunc(from->width() / 2), std::trunc(from->height() / 2)};
    const auto centreInLayer = [&](const MapLevel& button) {
        const rt::Point centreOnMap = button.position() + buttonCentre;
        return fromMapToLayer(centreOnMap, location);
    };

    // Draw a line of dots from each level to the next level.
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

// Adds a decoration, for example a bird, to the layer with a location's decorations.
void cteateAnimElement(rt::Sprite& layer, const MapAnimElement& element) {
    if (isDisabledDecoration(element.textureName)) return; // for example a Halloween decoration

    // Find the decoration's picture.
    const rt::AtlasPtr atlas = Root3dAsset::getAtlas(element.atlasName);
    const rt::TexturePtr texture = atlas ? atlas->find(element.textureName) : nullptr;
    if (!texture) return;

    // Add the picture to the layer, and start its animations.
    const auto picture = addPicture(layer, element.textureName, texture, fromLayoutToLayer(element.position));
    element.applyLook(*picture);                      // for example the scale
    element.animate(*picture, Map::animationClock()); // this clock is paused while a window covers the map
}

// Creates the layer with a location's decorations, for example animated pictures. The layout "animation_in_location_N" defines
// the decorations of location N.
rt::SpritePtr createAnimationToLocationNum(int location) {
    // Create an empty layer.
    const auto layer = rt::make<rt::Sprite>();
    layer->setName("decorations");
    layer->setTouchable(false);

    // Load the layout.
    const std::string name = "animation_in_location_" + std::to_string(location);
    const rt::LayoutPtr layout = rt::layoutExists(name) ? rt::loadLayout(name) : nullptr;
    if (!layout) {
        Log::e(name + " not found! ");
        return layer;
    }

    // Add the boss, but only in the location of the player's level.
    const bool isPlayerHere = location == Map::locationContaining(Main::player.level());
    if (isPlayerHere) createAnimationBoss(*layer, *layout);

    // Add an empty container for the road between the levels. returnAnimationToLocation() draws the road, because the road grows
    // with the player's progress.
    const bool hasLevels = location <= Main::MAX_LOC_AVAILABLE;
    if (hasLevels) layer->add(rt::make<rt::Sprite>())->setName(ROAD);

    // Add the pictures. fromLayoutChild() returns an empty value if a child of the layout is not a picture.
    for (const rt::LayoutChild& child : layout->children(/*frame=*/0))
        if (const auto element = MapAnimElement::fromLayoutChild(child)) cteateAnimElement(*layer, *element);
    return layer;
}

} // namespace

void MapAnimatorHF::init() {
    for (int location = 1; location <= maxLocationCount; ++location) removeAnimationFromtLocation(location);
}

// Called when a location appears on the screen. Returns the layer with its decorations: the boss, the road between the levels,
// and animated pictures.
rt::SpritePtr MapAnimatorHF::returnAnimationToLocation(int location) {
    if (location < 1 || location > maxLocationCount) return nullptr;

    // Create the layer if it does not exist yet.
    rt::SpritePtr& layer = decorationLayerOf(location);
    if (!layer) layer = createAnimationToLocationNum(location);

    // Draw the road to the player's level again, because the player may have reached a new level.
    if (auto* const road = static_cast<rt::Sprite*>(layer->childNamed(ROAD))) {
        road->disposeChildren();
        createLevelConnectors(*road, location);
    }
    return layer;
}

void MapAnimatorHF::removeAnimationExceptLocation(int low, int high) {
    for (int location = 1; location <= maxLocationCount; ++location)
        if (location < low || location > high) removeAnimationFromtLocation(location);
}

// Deletes the decorations of all locations with levels.
void MapAnimatorHF::deleteAllAnimation() { removeAnimationExceptLocation(LocationList::maxLocation() + 1, maxLocationCount); }

rt::PicturePtr MapAnimatorHF::currentBossImage() {
    const rt::PicturePtr figure = bossImage.lock();
    return figure && !figure->isDisposed() ? figure : nullptr;
}

} // namespace hollyfen
