#include "app/Main.h"
#include "base/Dim.h"
#include "level/hud/BoosterButton.h"
#include "level/hud/CounterPanel.h"
#include "level/hud/GamePanel.h"
#include "level/hud/VegetablesPanel.h"
#include "map/SettingsPanelMobile.h"
#include "toolkit/buttons/Button.h"

#include <algorithm>

// Arranges the parts of the panel, which is designed for 975 by 650 units. All numbers in the functions below are positions in
// this design. If the screen's long side is more than 1.5 times its short side (`fitScale` above 1), the parts are farther apart.
namespace hollyfen {

namespace {

constexpr int counterCount = 4;
constexpr double counterStep = 43;   // distance between two counters of an ordinary level
constexpr double counterMargin = 14; // distance between the left edge of the plate and these counters
// Distances between the counters of a boss level.
constexpr double bossCounterStepPortrait = 65;
constexpr double bossCounterStepLandscape = 61;
constexpr int bossCounterRowHeight = 57;
// The booster buttons lie in a row on portrait screens and in a column on landscape screens.
constexpr double buttonStepPortrait = 120, buttonStepLandscape = 98; // distance between two booster buttons
// Position of the selected booster in this row or column, when all other boosters are hidden.
constexpr double selectedOffsetPortrait = 242, selectedOffsetLandscape = 238;

// Positions of the plate with the target counters. If a level has fewer targets, the plate is smaller and lies lower.
struct CounterLayout {
    int panelShift;         // how far the plate is moved down
    int firstCounterOffset; // distance between the upper edge of the plate and the first counter
};
constexpr CounterLayout counterLayouts[] = {{0, 15}, {55, 35}, {30, 28}, {10, 15}, {0, 15}}; // the index is the number of targets

std::string counterName(int index) { return "count" + std::to_string(index + 1); }

// On a nearly square screen, the whole panel is scaled down.
double panelScale() { return std::min(Dim::fitScale, 1.0); }

} // namespace

void GamePanel::placeChild(std::string_view name, double x, double y) { getChild(name).setPosition(x, y); }

int GamePanel::countTargets() const {
    int shown = 0;
    for (int i = 0; i < counterCount; ++i) shown += getChild(counterName(i)).isVisible();
    return shown;
}

void GamePanel::updateVegetablesPanel() { vegetablesPanel_->showPanel(countTargets(), isBossMode_); }

// Places all parts of the panel. The numbers are positions on a 3:2 screen. On a longer screen, `fit` is greater than 1, and the
// parts lie farther from the edge of the screen.
void GamePanel::onResize() {
    const double fit = Dim::fitScale;
    const int movesY = isBossMode_ ? 155 : 135;
    const bool hasCookPicture = findChild("cook") != nullptr; // a boss level shows the boss instead
    placeSettings();
    if (Dim::isPortrait()) {
        const double topFit = std::max(fit, 1.0);   // the lid of the jar with the score always needs this space at the top
        const double movesShift = 23 * topFit - 23; // moves down together with the score
        placeChild("panelPoints", 15, 22 * topFit);
        placeChild("panelMoves", isBossMode_ ? 44 : 40, movesY + movesShift);
        if (hasCookPicture) placeChild("cook", 430, 20 * fit);
    } else {
        const double movesShift = 25 * fit - 25; // moves to the right together with the score
        placeChild("panelPoints", 21 * fit, 22);
        placeChild("panelMoves", (isBossMode_ ? 49 : 43) + movesShift, movesY);
        if (hasCookPicture) placeChild("cook", 28, 222);
    }
    placeBoosters();
    if (isBossMode_)
        placeBossCounters();
    else
        placeCounters();
}

void GamePanel::placeSettings() {
    if (!Main::settingsPanelInstance) return; // the settings are removed when the level has been won
    settingsButton_->setScale(Dim::guiScale);
    const int width = int(settingsButton_->width()), height = int(settingsButton_->height());
    // In the lower right corner of the screen. The distance to the edges is a tenth of the button's size.
    settingsButton_->setPosition(Dim::W_S - 1.1 * width, Dim::H_S - 1.1 * height);
    Main::settingsPanelInstance->placeBehind(*settingsButton_, width, Dim::guiScale);
    settingsButton_->setVisible(!boosterIslelected);
    if (boosterIslelected) Main::settingsPanelInstance->setVisible(false);
}

// Places the booster buttons in a column at the right edge of a landscape screen, or in a row at the bottom of a portrait screen.
void GamePanel::placeBoosters() {
    // Divide all positions by the panel's scale, so that the buttons lie at the edge of the screen even if the panel is smaller.
    const auto placeOnScreen = [this](const char* name, double x, double y) {
        placeChild(name, x / panelScale(), y / panelScale());
    };
    // The width of a landscape screen and the height of a portrait screen depend on the screen's shape (`fitScale`).
    const double columnX = 882 * Dim::fitScale;
    placeOnScreen("boosterDeclineBtnLands", columnX, 164);
    placeOnScreen("boosterAcceptBtnLands", columnX, 396);
    const double rowY = 890 * Dim::fitScale;
    placeOnScreen("boosterDeclineBtnPortr", 30, rowY);
    placeOnScreen("boosterAcceptBtnPortr", 445, rowY);

    const bool isPortrait = Dim::isPortrait(), isBoosterSelected = boosterIslelected;
    for (const char* name : {"boosterDeclineBtnLands", "boosterAcceptBtnLands"})
        getChild(name).setVisible(isBoosterSelected && !isPortrait);
    for (const char* name : {"boosterDeclineBtnPortr", "boosterAcceptBtnPortr"})
        getChild(name).setVisible(isBoosterSelected && isPortrait);
    if (isPortrait)
        placeOnScreen("panelBoosters", 25, 884 * Dim::fitScale);
    else
        placeOnScreen("panelBoosters", columnX, 25);
    placeBoosterButtons();
}

// Arranges the booster buttons in their row or column. If a booster is selected, only its button is visible, between the buttons
// "decline" and "accept".
void GamePanel::placeBoosterButtons() {
    const bool isPortrait = Dim::isPortrait(), isBoosterSelected = boosterIslelected;
    // Like "decline" and "accept", the selected button keeps its place on the screen if the panel is scaled down.
    const double selectedOffset = (isPortrait ? selectedOffsetPortrait : selectedOffsetLandscape) / panelScale();
    const double buttonStep = isPortrait ? buttonStepPortrait : buttonStepLandscape;
    for (std::size_t i = 0; i < boosterButtons_.size(); ++i) {
        const double offset = isBoosterSelected ? selectedOffset : double(i) * buttonStep;
        if (isPortrait)
            boosterButtons_[i]->setPosition(offset, 0);
        else
            boosterButtons_[i]->setPosition(0, offset);
    }
}

// Places the plate, and the counters of the targets on this plate, one below the other. The plate lies at the top of a portrait
// screen, or at the left edge of a landscape screen.
void GamePanel::placeCounters() {
    VegetablesPanel& plate = *vegetablesPanel_;
    const int targetCount = plate.countVeg;
    const CounterLayout layout = counterLayouts[targetCount];
    if (Dim::isPortrait()) {
        const double topMargin = 13 * Dim::fitScale; // larger on a longer screen
        plate.setPosition(260, topMargin + layout.panelShift);
    } else {
        plate.setPosition(18, 420 + layout.panelShift);
    }
    const double x = plate.x() + counterMargin;
    const double firstY = plate.y() + layout.firstCounterOffset;
    for (int i = 0; i < counterCount; ++i) placeChild(counterName(i), x, firstY + i * counterStep);
    counters_->checkmarksContainer->setPosition(plate.x(), plate.y());
    counters_->placeCheckmarks();
}

void GamePanel::placeBossCounters() {
    updateVegetablesPanel();
    if (Dim::isPortrait())
        placeBossCountersInOneRow();
    else
        placeBossCountersInTwoRows();
}

void GamePanel::placeBossCountersInOneRow() {
    constexpr double middleX = 296.5;
    const double middleIndex = (vegetablesPanel_->countVeg - 1) / 2.0;
    vegetablesPanel_->setPosition(185, 142);
    for (int i = 0; i < counterCount; ++i) placeChild(counterName(i), middleX + (i - middleIndex) * bossCounterStepPortrait, 150);
    placeChild("boss_stand", 325, 154);
}

// Places the boss, the plate below him, and the counters on this plate: two in each row. If the last row contains only one
// counter, this counter lies in the middle.
void GamePanel::placeBossCountersInTwoRows() {
    const double margin = 22 * Dim::fitScale; // on a longer screen, all these parts lie farther from the left edge
    const double left = margin - 34;          // the boss and the counters are placed relative to this position
    placeChild("boss_stand", left + 106, 456);
    vegetablesPanel_->setPosition(margin - 8, 487);

    const int targetCount = vegetablesPanel_->countVeg; // only the first `targetCount` of the four counters are visible
    const double firstX = left + 51;
    const int firstY = targetCount > 2 ? 506 : 522; // the first row lies lower if it is the only row
    for (int i = 0; i < counterCount; ++i) {
        const int row = i / 2, column = i % 2;
        const bool isAloneInRow = column == 0 && i == targetCount - 1;
        const double offset = isAloneInRow ? bossCounterStepLandscape / 2 : column * bossCounterStepLandscape;
        placeChild(counterName(i), firstX + offset, firstY + row * bossCounterRowHeight);
    }
}

} // namespace hollyfen
