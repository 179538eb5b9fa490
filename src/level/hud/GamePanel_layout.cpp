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

} // namespace

void GamePanel::placeChild(std::string_view name, double x, double y) { getChild(name).setPosition(x, y); }

int GamePanel::countTargets() const {
    int shown = 0;
    for (int i = 0; i < counterCount; ++i) shown += getChild(counterName(i)).isVisible();
    return shown;
}

void GamePanel::updateVegetablesPanel() { vegetablesPanel_->showPanel(countTargets(), isBossMode_); }

// Places all parts of the panel. `fit` is 1 if the long side of the screen is 1.5 times its short side. On a longer screen, `fit`
// is greater than 1, and `gap` moves a part farther away from the edge of the screen.
void GamePanel::onResize() {
    const double fit = Dim::fitScale;
    const bool isPortrait = Dim::isPortrait();
    placeSettings();
    if (isPortrait) {
        const double longFit = std::max(fit, 1.0);
        const double gap = 23 * longFit - 23;
        placeChild("panelPoints", 15, 22 * longFit); // leaves space for the lid of the jar that shows the score
        placeChild("panelMoves", isBossMode_ ? 44 : 40, (isBossMode_ ? 155 : 135) + gap);
    } else {
        const double gap = 25 * fit - 25;
        placeChild("panelPoints", 21 * fit, 22);
        placeChild("panelMoves", (isBossMode_ ? 49 : 43) + gap, isBossMode_ ? 155 : 135);
    }
    if (findChild("cook")) placeChild("cook", isPortrait ? 430 : 28, isPortrait ? 20 * fit : 222);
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
    // On a nearly square screen, the whole panel is scaled down. Positions must be divided by this scale, so that the buttons
    // still lie at the edge of the screen.
    const double panelScale = std::min(Dim::fitScale, 1.0);
    const auto placeOnScreen = [&](const char* name, double x, double y) { placeChild(name, x / panelScale, y / panelScale); };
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

// Arranges the booster buttons in their row or column. If a booster is selected, only its button is visible, and lies between the
// buttons "decline" and "accept". All other buttons are invisible, so their positions do not matter.
void GamePanel::placeBoosterButtons() {
    const bool isPortrait = Dim::isPortrait();
    const double panelScale = std::min(Dim::fitScale, 1.0);
    // placeBoosters() divides the positions of "decline" and "accept" by the scale, so do the same here.
    const double selectedOffset = (isPortrait ? selectedOffsetPortrait : selectedOffsetLandscape) / panelScale;
    const double buttonStep = isPortrait ? buttonStepPortrait : buttonStepLandscape;
    for (std::size_t i = 0; i < boosterButtons_.size(); ++i) {
        const bool isBoosterSelected = boosterIslelected;
        const double offset = isBoosterSelected ? selectedOffset : double(i) * buttonStep;
        boosterButtons_[i]->setPosition(isPortrait ? offset : 0, isPortrait ? 0 : offset);
    }
}

// Places the plate, and the counters of the targets on this plate, one below the other.
void GamePanel::placeCounters() {
    VegetablesPanel& plate = *vegetablesPanel_;
    const int targetCount = plate.countVeg;
    const CounterLayout layout = counterLayouts[targetCount];
    if (Dim::isPortrait())
        plate.setPosition(260, 13 * Dim::fitScale + layout.panelShift);
    else
        plate.setPosition(18, 420 + layout.panelShift);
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

// Places the plate, and two counters in each row. If the last row contains only one counter, this counter lies in the middle.
void GamePanel::placeBossCountersInTwoRows() {
    VegetablesPanel& plate = *vegetablesPanel_;
    const int targetCount = plate.countVeg;     // only the first `targetCount` of the four counters are visible
    const double gap = 22 * Dim::fitScale - 34; // on a longer screen, everything lies farther away from the edge
    plate.setPosition(22 * Dim::fitScale - 8, 487);
    const double firstX = 51 + gap;
    const int firstY = targetCount > 2 ? 506 : 522; // the first row lies lower if it is the only row
    for (int i = 0; i < counterCount; ++i) {
        const int row = i / 2, column = i % 2;
        const bool isAloneInRow = column == 0 && i == targetCount - 1;
        const double offset = isAloneInRow ? bossCounterStepLandscape / 2 : column * bossCounterStepLandscape;
        placeChild(counterName(i), firstX + offset, firstY + row * bossCounterRowHeight);
    }
    placeChild("boss_stand", 106 + gap, 456); // the boss stands on top of the plate with the target counters
}

} // namespace hollyfen
