#include "app/Main.h"
#include "base/Dim.h"
#include "level/hud/BoosterButton.h"
#include "level/hud/CounterPanel.h"
#include "level/hud/GamePanel.h"
#include "level/hud/VegetablesPanel.h"
#include "map/SettingsPanelMobile.h"
#include "toolkit/buttons/Button.h"

#include <algorithm>

// Arranges the parts of the panel, which is designed for 975 by 650 units. If the screen's long side is more than 1.5 times its
// short side (`fitScale` above 1), the parts are farther apart.
namespace hollyfen {

namespace {

constexpr int counterCount = 4;
constexpr double counterStep = 43; // distance between two counters of an ordinary level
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

// Places the booster buttons at the right edge of a landscape screen, or at the bottom of a portrait screen. On a nearly square
// screen, the whole panel is scaled down, which would move the buttons away from the edge. Dividing by the scale prevents this.
void GamePanel::placeBoosters() {
    const double panelScale = std::min(Dim::fitScale, 1.0);
    const auto placeOnScreen = [&](const char* name, double x, double y) { placeChild(name, x / panelScale, y / panelScale); };
    const double rightEdge = 882 * Dim::fitScale;
    placeOnScreen("boosterDeclineBtnLands", rightEdge, 164);
    placeOnScreen("boosterAcceptBtnLands", rightEdge, 396);
    const double bottomEdge = 890 * Dim::fitScale;
    placeOnScreen("boosterDeclineBtnPortr", 30, bottomEdge);
    placeOnScreen("boosterAcceptBtnPortr", 445, bottomEdge);

    const bool isPortrait = Dim::isPortrait();
    for (const char* name : {"boosterDeclineBtnLands", "boosterAcceptBtnLands"})
        getChild(name).setVisible(boosterIslelected && !isPortrait);
    for (const char* name : {"boosterDeclineBtnPortr", "boosterAcceptBtnPortr"})
        getChild(name).setVisible(boosterIslelected && isPortrait);
    if (isPortrait)
        placeOnScreen("panelBoosters", 25, 884 * Dim::fitScale);
    else
        placeOnScreen("panelBoosters", rightEdge, 25);
    placeBoosterButtons();
}

// If a booster is selected, only its button is visible, between the buttons "decline" and "accept".
void GamePanel::placeBoosterButtons() {
    const bool isPortrait = Dim::isPortrait();
    const double panelScale = std::min(Dim::fitScale, 1.0);
    const double selectedOffset = (isPortrait ? selectedOffsetPortrait : selectedOffsetLandscape) / panelScale;
    const double buttonStep = isPortrait ? buttonStepPortrait : buttonStepLandscape;
    for (std::size_t i = 0; i < boosterButtons_.size(); ++i) {
        const double offset = boosterIslelected ? selectedOffset : double(i) * buttonStep;
        boosterButtons_[i]->setPosition(isPortrait ? offset : 0, isPortrait ? 0 : offset);
    }
}

// Places the plate, and the counters of the targets on this plate.
void GamePanel::placeCounters() {
    const CounterLayout layout = counterLayouts[vegetablesPanel_->countVeg];
    if (Dim::isPortrait())
        vegetablesPanel_->setPosition(260, 13 * Dim::fitScale + layout.panelShift);
    else
        vegetablesPanel_->setPosition(18, 420 + layout.panelShift);
    const double x = vegetablesPanel_->x() + 14;
    const double firstY = vegetablesPanel_->y() + layout.firstCounterOffset;
    for (int i = 0; i < counterCount; ++i) placeChild(counterName(i), x, firstY + i * counterStep);
    counters_->checkmarksContainer->setPosition(vegetablesPanel_->x(), vegetablesPanel_->y());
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

// Places two counters in each row. If the last row contains only one counter, this counter lies in the middle.
void GamePanel::placeBossCountersInTwoRows() {
    const int targetCount = vegetablesPanel_->countVeg;
    const double gap = 22 * Dim::fitScale - 34; // on a longer screen, everything lies farther away from the edge
    vegetablesPanel_->setPosition(22 * Dim::fitScale - 8, 487);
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
