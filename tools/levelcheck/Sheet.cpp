#include "Sheet.h"

#include "app/Display.h"
#include "app/HollyfenLauncherMobile.h"
#include "app/Main.h"
#include "app/PrePreloaderMobile.h"
#include "assets/Root3dAsset.h"
#include "assets/Textures.h"
#include "data/BallType.h"
#include "level/BubbleMain.h"
#include "runtime/app/App.h"
#include "runtime/data/Random.h"
#include "runtime/display/Picture.h"
#include "runtime/display/Stage.h"
#include "runtime/display/Text.h"

#include <fmt/format.h>

namespace levelcheck {

using namespace hollyfen;

namespace {

constexpr int margin = 16, headingHeight = 92, iconSize = 44;
constexpr std::size_t maxLargeCards = 30; // if there are at most this many levels, each level is drawn larger
constexpr rt::Color backgroundColor = 0x3d5230, textColor = 0xfffbe6;

void startGame() {
    rt::stage().overlay().add(rt::make<PrePreloaderMobile>());
    const auto isReady = [] { return Main::instance && Display::isMenu() && !HollyfenLauncherMobile::isLoading(); };
    for (int second = 0; second < 30 && !isReady(); ++second) rt::app().runFor(1);
    if (!isReady()) throw std::runtime_error("The game does not start. Its assets may be missing: build the target \"assets\".");
    Root3dAsset::loadGameBitmapFont();
}

void addText(rt::Sprite& card, const std::string& text, double x, double y) {
    card.add(rt::make<rt::Text>(cardWidth, headingHeight / 2, text, rt::TextFormat{"FontLat", 34, textColor}))->setPosition(x, y);
}

void addHeading(rt::Sprite& card, const Game& level) {
    std::string heading = level.type == Game::ON_TIME ? fmt::format("{}   {} seconds", level.level, level.timeLimit)
                                                      : fmt::format("{}   {} moves", level.level, level.maxMoves);
    if (level.type == Game::ON_BOSS)
        heading += ", boss";
    else if (level.helperCellMaps[0])
        heading += ", lesson";
    addText(card, heading, margin, 0);
    double x = margin;
    for (const RequiredItemVO& item : level.questRequirements) {
        const auto icon = card.add(rt::make<rt::Picture>(textureOf(Root3dAsset::ATLAS_ICONS, item.iconName())));
        icon->setScale(iconSize / std::max(icon->width(), icon->height()));
        icon->setPosition(x, headingHeight / 2);
        // Add a letter to the icon of a bomb or super vegetable, because the plain vegetable has the same icon.
        const bool isPiece = item.ballPrimeType.has_value(); // otherwise, the player must remove glass or an overlay
        const int form = isPiece ? item.ballPrimeType->subtype : BallSubtype::DEFAULT;
        const char* letter = "";
        if (form == BallSubtype::L_BOMB)
            letter = "L";
        else if (form == BallSubtype::T_BOMB)
            letter = "T";
        else if (form == BallSubtype::SUPERBOMB)
            letter = "S";
        addText(card, fmt::format("{}{}", item.requiredCount, letter), x + iconSize + 6, headingHeight / 2);
        x += (cardWidth - margin) / 4;
    }
}

rt::Bitmap drawCard(const rt::Value& record) {
    rt::seedRandom(1);
    const auto card = rt::stage().overlay().add(rt::make<rt::Sprite>());
    card->add(rt::make<rt::Quad>(cardWidth, cardHeight, backgroundColor));
    const auto level = card->add(rt::make<BubbleMain>(rt::Value::record({{"level", record}})));
    level->setPosition(margin - BubbleMain::FIELD_X, headingHeight + 4 - BubbleMain::FIELD_Y);
    level->init();
    addHeading(*card, *level->gameState);
    constexpr double secondsAfterStart = 1; // the picture shows the level at this time
    rt::app().runFor(secondsAfterStart);
    rt::Bitmap picture = rt::stage().snapshot(card.get());
    card->dispose();
    return picture;
}

} // namespace

rt::Bitmap drawLevelSheet(const rt::Value& levels) {
    startGame(); // loads the pictures of the pieces and obstacles
    const bool few = levels.size() <= maxLargeCards;
    const int columns = few ? 5 : 15, rows = (int(levels.size()) + columns - 1) / columns;
    const double scale = few ? 0.6 : 0.3, width = cardWidth * scale, height = cardHeight * scale;
    rt::Bitmap all(int(columns * width), int(std::max(rows, 1) * height));
    all.fill(backgroundColor);
    int index = 0;
    for (const auto& [number, record] : levels.members()) {
        all.draw(drawCard(record), {scale, 0, 0, scale, index % columns * width, index / columns * height});
        ++index;
    }
    return all;
}

} // namespace levelcheck
