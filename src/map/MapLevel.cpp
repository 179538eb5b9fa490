#include "map/MapLevel.h"

#include "app/Main.h"
#include "assets/Root3dAsset.h"
#include "base/TweenHelper.h"
#include "data/Userlevels.h"
#include "level/AtlasTextures.h"
#include "level/Game.h"
#include "map/Map.h"
#include "quests/CompleteCheckers.h"
#include "social/PellSocApi.h"

#include <algorithm>
#include <cmath>

namespace hollyfen {
namespace {

struct IconSet {
    std::string_view levelType;
    const char *forCurrentLevel, *forPassedLevel, *forLockedLevel;
};
constexpr std::string_view hardLevelKey = "tobrel"; // how the levels' data and the pictures name a hard level
constexpr IconSet iconSets[] = {
    {Game::ON_BOSS, "boss_unlock", "boss_select", "boss_lock"},
    {hardLevelKey, "tobrel_unlock", "tobrel_select", "tobrel_lock"},
    {Game::ON_TIME, "timel_unlock", "time_select", "time_lock"},
    {Game::ON_INGRID, "ingred_unlock", "ingred_select", "ingred_lock"},
    {Game::ON_QUEST, "normal_unlock", "normal_select", "normal_lock"},
};

// The stars above a won level, from left to right. Each star is larger and more tilted than the star to its left.
struct Star {
    rt::Point place;
    double scale;
};
constexpr Star starRow[] = {{{0, 3}, 0.5}, {{20, -1}, 0.65}, {{45, 1}, 0.9}};
constexpr int maxStars = int(std::size(starRow));
constexpr double starScale = 27.0 / 46, starTilt = TweenHelper::deg2rad(15);
constexpr int starRowWidth = 54;
constexpr int firstStarX = 13;          // distance from the left edge of the row to the centre of the first star
constexpr int starRowY = -3;            // relative to the button
constexpr int shiftPerMissingStar = 10; // a row of one or two stars begins further to the right

// Position of the beam of light, relative to the button.
constexpr rt::Point shineOffset{-8, -130};

rt::PicturePtr makeAtlasPicture(const char* name) { return rt::make<rt::Picture>(textureOf(Root3dAsset::ATLAS_MAP, name)); }

template <class Part>
void disposePart(std::shared_ptr<Part>& part) {
    if (const auto leaving = std::exchange(part, nullptr)) leaving->dispose();
}

// A won level has up to three stars above its button on the map. Lets a new star appear after `delay` seconds.
void animateNewStar(rt::Picture& star, double delay) {
    // All stars begin with the same tiny size, and grow to the same large size. At the end, each star has its own size again.
    constexpr double tiny = 0.1 * starScale, large = 1.5 * starScale;
    const double ownScale = star.scaleX();

    // At first, the star is invisible, tiny and too low.
    star.setAlpha(0);
    star.setY(star.y() + 30);
    star.setScale(tiny);

    // It rises and grows, and then shrinks to its own size. Use the global clock, because the map's clock is paused while a
    // window is open.
    const auto shrinkToOwnSize = [&star, ownScale] { rt::clock().tween(&star, 2, rt::Ease::OutBack).scaleTo(ownScale); };
    rt::clock()
        .tween(&star, 1, rt::Ease::OutBounce)
        .delay(delay)
        .alphaTo(1)
        .moveYTo(0) // not exactly its former height, because all new stars come to rest at the same height
        .scaleTo(large)
        .onComplete(shrinkToOwnSize); // not called if the star was disposed of in the meantime
}

} // namespace

// Called when a level's button on the map is created. Prepares the button itself. update() adds the icon, the number and the
// stars later.
void MapLevel::onCreated() {
    // Read which icon the level needs.
    const rt::Value record = Game::getLevelById(level_);
    type_ = record["type"].text();
    hasHardLevelIcon_ = record[hardLevelKey].integer() == 1;

    // Prepare the button's picture.
    setName(std::to_string(level_)); // the number of the level; also shown on the button
    updateTextures();
    setScale(mobileScale);

    // Prepare an empty container for the stars above the button.
    stars_ = rt::make<rt::Sprite>();
    stars_->setName("stars_" + name());
}

void MapLevel::updateTextures() { setTextureAndSize(textureOf(Root3dAsset::ATLAS_MAP, "levelBtn")); }

// Winning the last level of the map does not increase the player's level. After this win, no level is the current level.
bool MapLevel::isCurrent() const {
    const bool isWonForGood = level_ == Main::MAX_LVL_AVAILABLE && Userlevels::getLevelById(level_)["score"].integer() > 0;
    return level_ == Main::player.level() && !isWonForGood;
}

// Updates everything that a level's button on the map shows. Called when the button comes near the screen, and when the player
// may have reached a new level. `instant`: true to show new stars without an animation
void MapLevel::update(bool instant) {
    // If the player has reached this level, create a container for the beam of light that can shine on the button.
    if (enabled && !shineContainer) createShineContainer();

    // Update the button.
    showIcon();
    showBackground();
    showNumber();

    // Update the stars above the button. Some quests count these stars, so update the quests, too.
    CompleteCheckers::checkStarsContract();
    showStars(countStars(), instant);

    // If a friend has sent help for this level, show an icon for this help.
    showFriendHelpIcon();
}

void MapLevel::createShineContainer() {
    shineContainer = rt::make<rt::Sprite>();
    shineContainer->setPosition(x() + shineOffset.x, y() + shineOffset.y);
    map_.lvlShines->addAt(shineContainer, 0);
}

// Shows the button itself, which is the background of the icon. If removeFromMap() has removed the button, adds it to the map
// again.
void MapLevel::showBackground() {
    setTouchable(true);
    map_.lvlBacks->add(sharedPointer());
    updateTextures();
    on(TOUCH, this, &MapLevel::onTouch); // has no effect if the button already listens
    setAlpha(enabled ? 1 : 0.6);
}

// Called when a level's button is far from the screen, and when the player leaves the map. Removes the button from the map.
// update() adds it again.
void MapLevel::removeFromMap() {
    // Remove the button itself, but do not destroy it.
    off(TOUCH, this);
    pressPoint_.reset(); // the button is not pressed any more
    setTouchable(false);
    removeFromParent();

    // Take the beam of light out of its container before the container is destroyed. The map uses the beam again.
    if (shineContainer) shineContainer->removeChildren();

    // Destroy all other parts of the button.
    disposePart(shineContainer);
    disposePart(numberText_);
    disposePart(icon_);
    disposePart(friendHelpIcon_);
    stars_->disposeChildren();
}

void MapLevel::showShine(const std::shared_ptr<rt::FrameClip>& beam, double fadeSeconds) {
    rt::Clock& clock = Map::animationClock();
    shineContainer->add(beam);
    clock.add(*beam);
    clock.removeTweens(beam.get());
    beam->setAlpha(0);
    clock.tween(beam.get(), fadeSeconds).fadeTo(1);
}

// -- icon and number

const char* MapLevel::iconName() const {
    const bool isShownAsHard = hasHardLevelIcon_ && type_ != Game::ON_BOSS;
    const auto iconSet = std::ranges::find(iconSets, isShownAsHard ? hardLevelKey : type_, &IconSet::levelType);
    if (iconSet == std::end(iconSets)) return "normal_select";
    if (isCurrent()) return iconSet->forCurrentLevel;
    return enabled ? iconSet->forPassedLevel : iconSet->forLockedLevel;
}

void MapLevel::showIcon() {
    disposePart(icon_);
    icon_ = makeAtlasPicture(iconName());
    icon_->setName(fmt::format("{}_{}", iconName(), level_));
    icon_->setScale(mobileScale);
    placeIcon();
    map_.lvlIcons->addAt(icon_, 0);
}

// Places the icon in the middle of the button, or slightly lower while the player presses the button.
void MapLevel::placeIcon() {
    const int pressedOffset = pressPoint_ ? 2 : 0;
    icon_->setPosition(x() + (width() - icon_->width()) / 2, y() + (height() - icon_->height()) / 2 + pressedOffset);
}

void MapLevel::showNumber() {
    Root3dAsset::loadMapBitmapFont();
    disposePart(numberText_);
    numberText_ = rt::make<rt::BitmapText>(width() - 23, 25, name(), enabled ? Root3dAsset::MAP_FONT : Root3dAsset::MAP_WITE_FONT,
                                           numberFontSize);
    numberText_->setPosition(x() + 15, y() + 30);
    map_.lvlNums->addAt(numberText_, 0);
}

// -- stars

int MapLevel::countStars() const {
    const bool isWon = level_ <= Main::player.level() && !isCurrent();
    return isWon ? Userlevels::starsOfLevel(level_) : 0;
}

// Centres the row of stars on the button.
void MapLevel::placeStars(int count) {
    const double margin = (width() - starRowWidth) / 2; // from the button's edge to a row of three stars
    const int shift = shiftPerMissingStar * (maxStars - count);
    stars_->setPosition(std::round(x() + firstStarX + margin + shift), y() + starRowY);
}

// Shows `count` stars above the level's button on the map. `instant`: true to show new stars without an animation
void MapLevel::showStars(int count, bool instant) {
    // Show or hide the row of stars.
    placeStars(count);
    if (count > 0 && enabled)
        map_.lvlStars->addAt(stars_, 0);
    else
        stars_->removeFromParent();

    // If the number of stars is the same, keep the stars, because their animation may still be running.
    const int previousCount = stars_->childCount();
    if (count == previousCount && !instant) return;

    // Otherwise, create all stars again. Each star is larger and more tilted than the star to its left.
    stars_->disposeChildren();
    for (int i = 0; i < count; ++i) {
        const auto star = stars_->add(makeAtlasPicture("star"));
        star->setPivot(star->width() / 2, star->height() / 2);
        star->setRotation(i * starTilt);
        star->setScale(starRow[i].scale * starScale);
        star->setPosition(starRow[i].place.x, starRow[i].place.y);

        // Let the new stars appear one after the other. The first new star appears after 1.5 seconds, and the next after 2
        // seconds.
        const bool isNew = i >= previousCount;
        if (isNew && !instant) animateNewStar(*star, 1.5 + 0.5 * (i - previousCount));
    }
}

// If the player is stuck on this level and a friend has sent help, shows an icon for this help.
void MapLevel::showFriendHelpIcon() {
    const bool hasHelp = isCurrent() && !Main::player.haveHelpOnJammedLevel.empty() && PellSocApi::isFb();
    if (!hasHelp || friendHelpIcon_) return;
    friendHelpIcon_ = makeAtlasPicture(type_ == Game::ON_TIME ? "additional_time" : "additional_moves");
    friendHelpIcon_->setName("help_" + name());
    friendHelpIcon_->setPosition(stars_->x() + 10, stars_->y() + 20);
    map_.lvlStars->addAt(friendHelpIcon_, 0);
}

// -- taps

// Called when the player touches the level's button on the map, moves the finger or lifts it. If the touch was a tap, tells the
// map to open the level.
void MapLevel::onTouch(rt::TouchEvent& event) {
    const rt::Touch& touch = event.touch;

    // The touch begins: remember its place, and show the button as pressed.
    if (event.began() && enabled) {
        pressPoint_ = touch.globalPosition;
        return placeIcon(); // moves the icon slightly down
    }

    // Ignore the event if the button is not pressed.
    if (!pressPoint_ || touch.phase == rt::TouchPhase::Hover) return;

    // If the finger has moved too far, the player wants to scroll the map, not to open the level.
    const bool hasScrolled = (touch.globalPosition - *pressPoint_).length() > Container::SCROLL_THRESHOLD;
    const bool isCancelled = touch.cancelled || hasScrolled;
    if (!isCancelled && !event.ended()) return; // the finger is still on the button

    // The touch is over: show the button as released. If the touch was a tap, notify the map.
    pressPoint_.reset();
    placeIcon(); // moves the icon up again
    if (!isCancelled && enabled) dispatch(TRIGGERED);
}

} // namespace hollyfen
