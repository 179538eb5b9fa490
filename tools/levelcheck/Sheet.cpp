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

// Writes the heading of a card. A card is a picture that shows the start of a level. The heading contains the number of the
// level, the limit of moves or seconds, and the targets.
void addHeading(rt::Sprite& card, const Game& level) {
    // Write the number and the limit, for example "7   25 moves".
    std::string heading = level.type == Game::ON_TIME ? fmt::format("{}   {} seconds", level.level, level.timeLimit)
                                                      : fmt::format("{}   {} moves", level.level, level.maxMoves);

    // Add a word if the level has a boss or begins with a lesson. `lessonHighlightMaps[0]` contains the cells that the first step
    // of the lesson highlights. It is empty if there is no lesson.
    if (level.type == Game::ON_BOSS)
        heading += ", boss";
    else if (level.lessonHighlightMaps[0])
        heading += ", lesson";
    addText(card, heading, margin, 0);

    // Add the icon of each target, and the number that the player must collect.
    double x = margin;
    for (const RequiredItemVO& item : level.questRequirements) {
        const auto icon = card.add(rt::make<rt::Picture>(textureOf(Root3dAsset::ATLAS_ICONS, item.iconName())));
        icon->setScale(iconSize / std::max(icon->width(), icon->height()));
        icon->setPosition(x, headingHeight / 2);

        // The player must collect pieces, or remove glass or obstacles. `ballPrimeType` describes the pieces. It is empty if the
        // player must remove something.
        //
        // A piece can be a plain vegetable, a bomb or a super vegetable. They all have the same icon. So add a letter to the
        // number of bombs and super vegetables. `subtype` contains this form of the piece.
        const bool isPiece = item.ballPrimeType.has_value();
        const int form = isPiece ? item.ballPrimeType->subtype : BallSubtype::DEFAULT;
        const char* letter = "";
        if (form == BallSubtype::L_BOMB)
            letter = "L";
        else if (form == BallSubtype::T_BOMB)
            letter = "T";
        else if (form == BallSubtype::SUPERBOMB)
            letter = "S";

        addText(card, fmt::format("{}{}", item.requiredCount, letter), x + iconSize + 6, headingHeight / 2);
        x += (cardWidth - margin) / 4; // there are at most four targets
    }
}

// Draws the card of one level, which is a picture that shows the start of the level. `record` is the data of the level.
rt::Bitmap drawCard(const rt::Value& record) {
    rt::seedRandom(1); // always use the same random pieces, so that the card stays the same

    // Put an empty card on the stage. The stage contains everything that the game draws.
    const auto card = rt::stage().overlay().add(rt::make<rt::Sprite>());
    card->add(rt::make<rt::Quad>(cardWidth, cardHeight, backgroundColor));

    // Start the level on this card. Move the level so that its field is below the heading.
    const auto level = card->add(rt::make<BubbleMain>(rt::Value::record({{"level", record}})));
    level->setPosition(margin - BubbleMain::FIELD_X, headingHeight + 4 - BubbleMain::FIELD_Y);
    level->init();

    // Add the heading last, so that it is in front of the level.
    addHeading(*card, *level->gameState);

    constexpr double secondsAfterStart = 1; // the picture shows the level at this time
    rt::app().runFor(secondsAfterStart);

    // Draw the card, and remove it from the stage.
    rt::Bitmap picture = rt::stage().snapshot(card.get());
    card->dispose();
    return picture;
}

} // namespace

// Draws a picture with a card for each level. A card shows the start of the level.
rt::Bitmap drawLevelOverview(const rt::Value& levels) {
    startGame(); // loads the pictures of the pieces and obstacles

    // Calculate the size of the picture. If there are many levels, each card is smaller.
    const bool few = levels.size() <= maxLargeCards;
    const int columns = few ? 5 : 15, rows = (int(levels.size()) + columns - 1) / columns;
    const double scale = few ? 0.6 : 0.3, width = cardWidth * scale, height = cardHeight * scale;
    rt::Bitmap all(int(columns * width), int(std::max(rows, 1) * height));
    all.fill(backgroundColor);

    // Draw the cards in rows, from left to right.
    int index = 0;
    for (const auto& [number, record] : levels.members()) {
        all.draw(drawCard(record), {scale, 0, 0, scale, index % columns * width, index / columns * height});
        ++index;
    }
    return all;
}

} // namespace levelcheck
