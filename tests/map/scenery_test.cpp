#include "play/GameTest.h"

#include "Project.h"
#include "assets/Root3dAsset.h"
#include "map/Map.h"
#include "map/MapAnimElement.h"
#include "map/MapAnimatorHF.h"
#include "map/MapLevel.h"
#include "play/Progress.h"
#include "runtime/layout/Layout.h"

#include <cmath>

using namespace hollyfen;

namespace {

double distance(rt::Point a, rt::Point b) { return std::hypot(a.x - b.x, a.y - b.y); }

struct MapSceneryTest : GameTest {
    void openMapAsGuest(int level) {
        driver.preparations.push_back([level] { storeGuestProgress(level, 0); });
        start();
        driver.press("btnPlay");
        driver.run(5);
        ASSERT_TRUE(Map::getInstance().isOnStage());
    }
    static rt::SpritePtr decorationsOf(int location) { return MapAnimatorHF::returnAnimationToLocation(location); }
    static rt::Point centreOfLevel(int level, int location) {
        return Map::getInstance().getMapLevelByID(level)->bounds().centre() + rt::Point{0, 760.0 * location};
    }
    static std::vector<rt::Point> roadDotsOf(const rt::Sprite& layer) {
        std::vector<rt::Point> dots;
        for (const rt::DisplayObjectPtr& dot : dynamic_cast<const rt::Sprite&>(*layer.childNamed("road")).childList())
            dots.push_back(dot->position());
        return dots;
    }
    static std::vector<double> poseOf(const rt::Sprite& layer) {
        std::vector<double> pose;
        for (const rt::DisplayObjectPtr& child : layer.childList())
            pose.insert(pose.end(), {child->x(), child->y(), child->scaleY(), child->alpha()});
        return pose;
    }
};

} // namespace

TEST_F(MapSceneryTest, DottedRoadEndsAtThePlayersLevel) {
    openMapAsGuest(16);
    const rt::SpritePtr first = decorationsOf(1), second = decorationsOf(2);
    const std::vector<rt::Point> dots = roadDotsOf(*first);
    std::size_t dot = 0;
    for (int level = 1; level < 16; ++level) {
        ASSERT_LT(dot, dots.size());
        EXPECT_LT(distance(dots[dot], centreOfLevel(level, 1)), 1.5) << "there must be a dot in the middle of level " << level;
        dot += std::size_t(std::lround(distance(centreOfLevel(level, 1), centreOfLevel(level + 1, 1)) / 30));
    }
    EXPECT_EQ(dot, dots.size());
    EXPECT_TRUE(roadDotsOf(*second).empty());

    EXPECT_FALSE(first->childNamed("boss"));
    EXPECT_EQ(second->childAt(0)->name(), "shadow");
    EXPECT_EQ(second->childAt(1), MapAnimatorHF::currentBossImage().get());
    MapAnimatorHF::removeAnimationExceptLocation(1, 1);
    EXPECT_FALSE(MapAnimatorHF::currentBossImage());
    EXPECT_FALSE(first->isDisposed());
}

TEST_F(MapSceneryTest, DottedRoadDoesNotContinueBeyondFinalLevel) {
    openMapAsGuest(120);
    const double gap = distance(roadDotsOf(*decorationsOf(8)).back(), centreOfLevel(120, 8));
    EXPECT_GT(gap, 20);
    EXPECT_LT(gap, 40);
    const rt::SpritePtr beyond = decorationsOf(9);
    EXPECT_FALSE(beyond->childNamed("road"));
    EXPECT_FALSE(beyond->childNamed("boss"));
    MapAnimatorHF::deleteAllAnimation();
    EXPECT_GT(beyond->childCount(), 0) << "the decorations of a location without levels must not be deleted";
}

TEST_F(MapSceneryTest, DecorationAnimationsStopWhileMapIsPaused) {
    openMapAsGuest(16);
    const auto& shown = dynamic_cast<const rt::Sprite&>(*driver.find("map_loc2/decorations"));
    Map::freezeMap();
    const std::vector<double> frozen = poseOf(shown);
    driver.run(10);
    EXPECT_EQ(poseOf(shown), frozen);
    Map::unfreezeMap();
    driver.run(0.3);
    const std::vector<double> flown = poseOf(shown);
    EXPECT_NE(flown, frozen);
    const std::size_t dots = roadDotsOf(shown).size();
    Main::player.setLevel(18);
    Map::getInstance().mapGo(0, 0, true);
    EXPECT_EQ(driver.find("map_loc2/decorations"), &shown);
    EXPECT_EQ(poseOf(shown), flown) << "scrolling must not restart the animations";
    EXPECT_GT(roadDotsOf(shown).size(), dots) << "the road must lead to the player's new level";

    const rt::DisplayObjectPtr old = shown.childList().back();
    ASSERT_TRUE(Map::animationClock().hasTweens(old.get()));
    MapAnimatorHF::deleteAllAnimation();
    EXPECT_FALSE(Map::animationClock().hasTweens(old.get()));
}

TEST_F(MapSceneryTest, LayoutDefinesHowDecorationsLookAndMove) {
    openMapAsGuest(16);
    for (const char* const seasonal : {"pupkin_1", "snowman_2"})
        Root3dAsset::getAtlas(Root3dAsset::ATLAS_MAP)->add(seasonal, {0, 0, 8, 8});
    rt::setLayoutFolder(PROJECT_FOLDER + "/tests/fixtures/layouts");
    const rt::SpritePtr tenth = decorationsOf(10);
    ASSERT_EQ(tenth->childCount(), 2);
    const rt::DisplayObject &star = *tenth->childAt(0), &light = *tenth->childAt(1);
    EXPECT_EQ(star.bounds().right(), 100);
    EXPECT_EQ(star.bounds().y, 60);
    EXPECT_EQ(star.scaleX(), 2);
    EXPECT_EQ(light.blend(), rt::Blend::Add);

    // The expected x, y, scaleY and alpha after each second. In the layout, the animation of scaleY ends at -0.5, but scaleY must
    // not become negative.
    const std::vector<double> poses[] = {{120, 40, 0.25, 0.2}, {140, 60, 0, 1}, {120, 40, 0, 0.2}, {100, 60, 0, 1}};
    for (const std::vector<double>& expected : poses) {
        driver.run(1);
        for (std::size_t i = 0; i < expected.size(); ++i) EXPECT_NEAR(poseOf(*tenth)[i], expected[i], 0.02 * expected[i] + 0.02);
        EXPECT_EQ(light.x(), 50) << "the light must not move, because its layout does not enable animations";
    }

    EXPECT_EQ(decorationsOf(11)->childCount(), 0) << "location 11 has no layout, so it must have no decorations";
    EXPECT_FALSE(decorationsOf(0));
    EXPECT_FALSE(decorationsOf(27));
}

TEST_F(MapSceneryTest, DecorationTexturesExistAndLevelButtonsDoNotOverlap) {
    openMapAsGuest(16);
    for (int location = 1; location <= Map::LOCNUM() + 1; ++location)
        for (const rt::LayoutChild& child : rt::loadLayout("animation_in_location_" + std::to_string(location))->children(0)) {
            const auto element = MapAnimElement::fromLayoutChild(child);
            EXPECT_TRUE(element ? Root3dAsset::getAtlas(element->atlasName)->has(element->textureName) : child.name == "boss")
                << "the texture of " << child.name << " in location " << location << " must exist";
        }
    for (int level = 1; level <= Map::LVLNUM(); ++level) {
        const rt::Rect button = Map::getInstance().getMapLevelByID(level)->bounds();
        EXPECT_TRUE(button.x >= 0 && button.right() <= 760) << "the button must be inside the map: level " << level;
        for (int other = 1; other < level; ++other)
            EXPECT_GT(distance(centreOfLevel(level, 0), centreOfLevel(other, 0)), 80)
                << "the buttons must not overlap: levels " << level << " and " << other;
    }
}
