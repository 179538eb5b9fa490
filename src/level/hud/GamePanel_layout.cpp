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
constexpr double counterStep = 43;
// The booster buttons lie in a row on portrait screens and in a column on landscape screens.
constexpr double buttonStepPortrait = 120, buttonStepLandscape = 98; // distance between two booster buttons
constexpr double selectedOffsetPortrait = 242,
                 selectedOffsetLandscape = 238; // position of the selected booster, when all other boosters are hidden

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

void GamePanel::onResize() {
    const double fit = Dim::fitScale;
    const bool upright = Dim::isPortrait();
    placeSettings();
    if (upright) {
        const double apart = 23 * std::max(fit, 1.0) - 23;
        placeChild("panelPoints", 15, 22 * std::max(fit, 1.0)); // leaves space for the lid of the jar that shows the score
        placeChild("panelMoves", isBossMode_ ? 44 : 40, (isBossMode_ ? 155 : 135) + apart);
    } else {
        const double apart = 25 * fit - 25;
        placeChild("panelPoints", 21 * fit, 22);
        placeChild("panelMoves", (isBossMode_ ? 49 : 43) + apart, isBossMode_ ? 155 : 135);
    }
    if (findChild("cook")) placeChild("cook", upright ? 430 : 28, upright ? 20 * fit : 222);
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
    settingsButton_->setPosition(Dim::W_S - 1.1 * width, Dim::H_S - 1.1 * height);
    Main::settingsPanelInstance->placeBehind(*settingsButton_, width, Dim::guiScale);
    settingsButton_->setVisible(!boosterIslelected);
    if (boosterIslelected) Main::settingsPanelInstance->setVisible(false);
}

// On a nearly square screen, the whole panel is scaled down, which would move the boosters away from the edge of the screen.
// Dividing their positions by the scale cancels this effect.
void GamePanel::placeBoosters() {
    const double fit = Dim::fitScale, shrunk = std::min(fit, 1.0);
    const bool upright = Dim::isPortrait();
    const auto put = [&](const char* name, double x, double y) { placeChild(name, x / shrunk, y / shrunk); };
    put("boosterDeclineBtnLands", 882 * fit, 164);
    put("boosterAcceptBtnLands", 882 * fit, 396);
    put("boosterDeclineBtnPortr", 30, 890 * fit);
    put("boosterAcceptBtnPortr", 445, 890 * fit);
    for (const char* name : {"boosterDeclineBtnLands", "boosterAcceptBtnLands"})
        getChild(name).setVisible(boosterIslelected && !upright);
    for (const char* name : {"boosterDeclineBtnPortr", "boosterAcceptBtnPortr"})
        getChild(name).setVisible(boosterIslelected && upright);
    if (upright)
        put("panelBoosters", 25, 884 * fit);
    else
        put("panelBoosters", 882 * fit, 25);
    placeBoosterButtons();
}

// If a booster is selected, only its button is visible, between the buttons "decline" and "accept".
void GamePanel::placeBoosterButtons() {
    const bool upright = Dim::isPortrait();
    const double armed = (upright ? selectedOffsetPortrait : selectedOffsetLandscape) / std::min(Dim::fitScale, 1.0);
    for (std::size_t i = 0; i < boosterButtons_.size(); ++i) {
        const double along = boosterIslelected ? armed : double(i) * (upright ? buttonStepPortrait : buttonStepLandscape);
        boosterButtons_[i]->setPosition(upright ? along : 0, upright ? 0 : along);
    }
}

void GamePanel::placeCounters() {
    const CounterLayout drop = counterLayouts[vegetablesPanel_->countVeg];
    if (Dim::isPortrait())
        vegetablesPanel_->setPosition(260, 13 * Dim::fitScale + drop.panelShift);
    else
        vegetablesPanel_->setPosition(18, 420 + drop.panelShift);
    for (int i = 0; i < counterCount; ++i)
        placeChild(counterName(i), vegetablesPanel_->x() + 14, vegetablesPanel_->y() + drop.firstCounterOffset + i * counterStep);
    counters_->checkmarksContainer->setPosition(vegetablesPanel_->x(), vegetablesPanel_->y());
    counters_->placeCheckmarks();
}

void GamePanel::placeBossCounters() {
    updateVegetablesPanel();
    const int targets = vegetablesPanel_->countVeg;
    if (Dim::isPortrait()) { // all counters in one row, in the middle of the screen
        vegetablesPanel_->setPosition(185, 142);
        for (int i = 0; i < counterCount; ++i) placeChild(counterName(i), 296.5 + (i - (targets - 1) / 2.0) * 65, 150);
        placeChild("boss_stand", 325, 154);
    } else { // two counters per row
        const double apart = 22 * Dim::fitScale - 34;
        vegetablesPanel_->setPosition(22 * Dim::fitScale - 8, 487);
        const int first = targets > 2 ? 506 : 522; // y of the first row, which lies lower if it is the only row
        for (int i = 0; i < counterCount; ++i) {
            const bool alone = i % 2 == 0 && i + 1 == targets;
            placeChild(counterName(i), 51 + apart + (alone ? 30.5 : i % 2 * 61), first + i / 2 * 57);
        }
        placeChild("boss_stand", 106 + apart, 456); // the boss stands on top of the plate with the target counters
    }
}

} // namespace hollyfen
