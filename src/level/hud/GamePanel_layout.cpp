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
constexpr double counterDistance = 43; // distance between two counters of an ordinary level
constexpr double counterMargin = 14;   // distance between the left edge of the plate and these counters
// Distances between the counters of a boss level.
constexpr double counterColumnWidthPortrait = 65;
constexpr double counterColumnWidthLandscape = 61;
constexpr int counterRowHeight = 57;
// The booster buttons lie in a row on portrait screens and in a column on landscape screens.
constexpr double buttonDistancePortrait = 120, buttonDistanceLandscape = 98; // distance between two booster buttons
// Position of the selected booster in this row or column, when all other boosters are hidden.
constexpr double selectedButtonOffsetPortrait = 242, selectedButtonOffsetLandscape = 238;
// Positions of the booster buttons, and of the buttons that appear beside them when a booster is selected.
constexpr rt::Point boostersPositionLandscape{882, 25}, declineButtonPositionLandscape{882, 164},
    acceptButtonPositionLandscape{882, 396};
constexpr rt::Point boostersPositionPortrait{25, 884}, declineButtonPositionPortrait{30, 890},
    acceptButtonPositionPortrait{445, 890};
// Position of the plate with the target counters. On a portrait screen, its y depends on the length of the screen.
constexpr int plateXPortrait = 260, plateXLandscape = 18, plateYLandscape = 420;

// Positions of the plate with the target counters. If a level has fewer targets, the plate is smaller and lies lower.
struct CounterLayout {
    int panelShift;         // how far the plate is moved down
    int firstCounterOffset; // distance between the upper edge of the plate and the first counter
};
constexpr CounterLayout counterLayouts[] = {{0, 15}, {55, 35}, {30, 28}, {10, 15}, {0, 15}}; // the index is the number of targets

std::string counterName(int index) { return "count" + std::to_string(index + 1); }

// On a nearly square screen, the whole panel is scaled down.
double panelScale() { return std::min(Dim::fitScale, 1.0); }

// Converts a position on the screen to the coordinates of the panel.
rt::Point fromScreen(rt::Point onScreen) { return {onScreen.x / panelScale(), onScreen.y / panelScale()}; }

// Adapts a position from the design of a landscape screen to the current screen, which can be wider.
rt::Point fromLandscapeDesign(rt::Point design) {
    const double widthFactor = Dim::fitScale; // 1.2 if the screen is 20 % wider than the design
    return fromScreen({design.x * widthFactor, design.y});
}

// Adapts a position from the design of a portrait screen to the current screen, which can be higher.
rt::Point fromPortraitDesign(rt::Point design) {
    const double heightFactor = Dim::fitScale; // 1.2 if the screen is 20 % higher than the design
    return fromScreen({design.x, design.y * heightFactor});
}

} // namespace

// Returns how many targets the level has. The panel has four counters for them, and hides the counters that it does not need.
int GamePanel::countTargets() const {
    int shown = 0;
    for (int i = 0; i < counterCount; ++i) shown += getChild(counterName(i)).isVisible();
    return shown;
}

void GamePanel::updateVegetablesPanel() { vegetablesPanel_->showPanel(countTargets(), isBossMode_); }

// Arranges all parts of the panel around the field. Called when a level opens, and whenever the size of the screen changes.
void GamePanel::onResize() {
    placeSettingsButton();
    placeScoreAndMoves();
    placeBoosters();

    // Place the counters, which show how many items the player has collected for each target of the level.
    if (isBossMode_)
        placeBossCounters();
    else
        placeCounters();
}

// Places the score, the remaining moves or seconds below it, and the picture of the cook.
void GamePanel::placeScoreAndMoves() {
    // Choose the positions. `fit` is 1 on a 3:2 screen, and greater on a longer screen.
    const double fit = Dim::fitScale;
    rt::Point score, moves, cook;
    if (Dim::isPortrait()) {
        // On a longer screen, all three lie lower.
        const double topFit = std::max(fit, 1.0); // at least 1, because the jar with the score needs this space at the top
        score = {15, 22 * topFit};
        moves = isBossMode_ ? rt::Point{44, 132 + 23 * topFit} : rt::Point{40, 112 + 23 * topFit};
        cook = {430, 20 * fit};
    } else {
        // On a longer screen, the score and the moves lie farther to the right.
        score = {21 * fit, 22};
        moves = isBossMode_ ? rt::Point{24 + 25 * fit, 155} : rt::Point{18 + 25 * fit, 135};
        cook = {28, 222};
    }

    placeChild("panelPoints", score);
    placeChild("panelMoves", moves);
    if (findChild("cook")) placeChild("cook", cook); // a boss level shows the boss instead
}

// Places the settings button in the lower right corner of the screen. The settings panel slides out when the player taps this
// button.
void GamePanel::placeSettingsButton() {
    if (!Main::settingsPanelInstance) return; // the settings are removed when the level has been won

    // Place the button. Its distance to the edges of the screen is a tenth of its size.
    settingsButton_->setScale(Dim::guiScale);
    const int width = int(settingsButton_->width()), height = int(settingsButton_->height());
    settingsButton_->setPosition(Dim::W_S - 1.1 * width, Dim::H_S - 1.1 * height);

    // Place the panel behind the button.
    Main::settingsPanelInstance->placeBehind(*settingsButton_, width, Dim::guiScale);

    // Hide the button and the panel while a booster is selected.
    settingsButton_->setVisible(!boosterIslelected);
    if (boosterIslelected) Main::settingsPanelInstance->setVisible(false);
}

// Places the booster buttons in a column at the right edge of a landscape screen, or in a row at the bottom of a portrait screen.
// When the player has selected a booster, the buttons "accept" and "decline" appear there too.
void GamePanel::placeBoosters() {
    // Place "accept" and "decline". There are two buttons of each kind: one for landscape screens and one for portrait screens.
    placeChild("boosterDeclineBtnLands", fromLandscapeDesign(declineButtonPositionLandscape));
    placeChild("boosterAcceptBtnLands", fromLandscapeDesign(acceptButtonPositionLandscape));
    placeChild("boosterDeclineBtnPortr", fromPortraitDesign(declineButtonPositionPortrait));
    placeChild("boosterAcceptBtnPortr", fromPortraitDesign(acceptButtonPositionPortrait));

    // Show them only while a booster is selected, and only the buttons for the current orientation of the screen.
    const bool isPortrait = Dim::isPortrait(), isBoosterSelected = boosterIslelected;
    for (const char* name : {"boosterDeclineBtnLands", "boosterAcceptBtnLands"})
        getChild(name).setVisible(isBoosterSelected && !isPortrait);
    for (const char* name : {"boosterDeclineBtnPortr", "boosterAcceptBtnPortr"})
        getChild(name).setVisible(isBoosterSelected && isPortrait);

    // Place the bar with the booster buttons, and then the buttons on this bar.
    placeChild("panelBoosters",
               isPortrait ? fromPortraitDesign(boostersPositionPortrait) : fromLandscapeDesign(boostersPositionLandscape));
    placeBoosterButtons();
}

// Arranges the booster buttons one after another: in a row on a portrait screen, or in a column on a landscape screen.
void GamePanel::placeBoosterButtons() {
    const bool isPortrait = Dim::isPortrait(), isBoosterSelected = boosterIslelected;

    // While a booster is selected, only its button is visible. It lies between the buttons "decline" and "accept". Divide its
    // position by the panel's scale, so that it stays between them if the panel is scaled down.
    const double selectedOffset = (isPortrait ? selectedButtonOffsetPortrait : selectedButtonOffsetLandscape) / panelScale();
    const double buttonStep = isPortrait ? buttonDistancePortrait : buttonDistanceLandscape; // distance between two buttons

    for (std::size_t i = 0; i < boosterButtons_.size(); ++i) {
        // If a booster is selected, all buttons can get the same place, because the other buttons are hidden.
        const double offset = isBoosterSelected ? selectedOffset : double(i) * buttonStep;
        if (isPortrait)
            boosterButtons_[i]->setPosition(offset, 0);
        else
            boosterButtons_[i]->setPosition(0, offset);
    }
}

// Places the counters of the level's targets, one below the other, and the plate behind them. Boss levels use placeBossCounters()
// instead. All positions are relative to the upper left corner of the panel.
void GamePanel::placeCounters() {
    VegetablesPanel& plate = *vegetablesPanel_;
    const int targetCount = plate.countVeg;
    const CounterLayout layout = counterLayouts[targetCount]; // with fewer targets, the plate is smaller and lies lower

    // Place the plate: near the upper edge of a portrait screen, or near the left edge of a landscape screen.
    const double topMargin = 13 * Dim::fitScale; // larger on a longer screen
    if (Dim::isPortrait())
        plate.setPosition(plateXPortrait, topMargin + layout.panelShift);
    else
        plate.setPosition(plateXLandscape, plateYLandscape + layout.panelShift);

    // Place all four counters on the plate. Those that the level does not need are invisible.
    const double x = plate.x() + counterMargin;
    const double firstY = plate.y() + layout.firstCounterOffset;
    for (int i = 0; i < counterCount; ++i) placeChild(counterName(i), x, firstY + i * counterDistance);

    // Move the check marks to the new positions of the counters. A check mark shows that a target is met.
    counterPanel_->checkmarksContainer->setPosition(plate.x(), plate.y());
    counterPanel_->placeCheckmarks();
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
    for (int i = 0; i < counterCount; ++i)
        placeChild(counterName(i), middleX + (i - middleIndex) * counterColumnWidthPortrait, 150);
    placeChild("boss_stand", 325, 154);
}

// Called for a boss level on a landscape screen. Places the boss, the plate below him, and the counters of the level's targets on
// this plate: two in each row.
void GamePanel::placeBossCountersInTwoRows() {
    // All these parts form a column below the score. On a wider screen, the whole column lies farther to the right, but its size
    // stays the same.
    const double columnLeft = 22 * Dim::fitScale;
    const rt::Point boss{columnLeft + 72, 456}, plate{columnLeft - 8, 487};
    placeChild("boss_stand", boss);
    vegetablesPanel_->setPosition(plate.x, plate.y);

    // Place the counters. If there is only one row, it lies lower. If the last row has only one counter, this counter lies in the
    // middle of the row.
    const int targetCount = vegetablesPanel_->countVeg; // only the first `targetCount` of the four counters are visible
    const rt::Point firstCounter{columnLeft + 17, targetCount > 2 ? 506.0 : 522.0};
    for (int i = 0; i < counterCount; ++i) {
        const int row = i / 2, column = i % 2;
        const bool isAloneInRow = column == 0 && i == targetCount - 1;
        const double offset = isAloneInRow ? counterColumnWidthLandscape / 2 : column * counterColumnWidthLandscape;
        placeChild(counterName(i), firstCounter.x + offset, firstCounter.y + row * counterRowHeight);
    }
}

} // namespace hollyfen
