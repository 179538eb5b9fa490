#include "level/LevelLayout.h"

#include "data/FieldMeasures.h"
#include "level/BubbleMain.h"
#include "level/cells/BubbleCell.h"
#include "runtime/display/Geometry.h"

#include <algorithm>
#include <cmath>

namespace hollyfen {
namespace {

constexpr double frameThickness = 8.5;       // in the coordinates of the field
constexpr double referenceShortSide = 650;   // GamePanel is designed for a screen whose short side has this length
constexpr double fitScaleOfTablet = 8.0 / 9; // `fitScale` of a 4:3 screen
// Along the long side of the screen, the boosters begin at 11/12 (`referenceBoosterPosition` / `referenceScreenLength`) of the
// length.
constexpr double referenceScreenLength = 960, referenceBoosterPosition = 880;
// Size of the score panel along the long side of the screen, in interface units.
constexpr double scorePanelHeight = 235, scorePanelWidth = 210;
// The visible cells do not lie exactly in the middle of the free space, but at these distances from the middle.
constexpr double fieldShiftAlongShortSide = 10;                             // to the right or down, in interface units
constexpr double shiftUpOnPortraitScreen = 20.5, shiftLeftOnLandscape = 10; // to the score panel, in device pixels

double roundDownToHalf(double length) { return int(2 * length) / 2.0; }

// Returns the middle of the visible cells, in cells from the upper left corner of the field. If, for example, the two upper rows
// are empty, this middle lies one cell below the middle of the whole field.
rt::Point middleOfVisibleCells(const LevelLayout::Level& level) {
    constexpr double middleOfField = FieldMeasures::FIELD_SIZE / 2.0;
    return {middleOfField + level.emptyColumnsLeftMinusRight / 2.0, middleOfField + level.emptyRowsTopMinusBottom / 2.0};
}

// Returns the position of the field on the short side of the screen, in interface units. The visible cells lie near the middle.
// `cellsToMiddle`: number of cells from the field's start to the middle of its visible cells
double centredFieldPosition(int screenLength, double cellsToMiddle, double scale) {
    const double fieldStartToMiddle = roundDownToHalf((frameThickness + BubbleCell::CELL_SIZE * cellsToMiddle) * scale);
    return screenLength / 2.0 - fieldStartToMiddle + fieldShiftAlongShortSide;
}

// Returns the end of the score panel on the long side of the screen, in device pixels.
int endOfScorePanel(const LevelLayout::Screen& screen, double scorePanelStart) {
    // On screens that are closer to a square than 4:3, the score panel is smaller.
    const double height = scorePanelHeight * std::min(1.0, screen.fitScale / fitScaleOfTablet);
    const double length = screen.hasPortraitFormat ? height : scorePanelWidth;
    // `scorePanelStart` is in interface units, but is not converted. All levels are laid out for this position.
    return int(scorePanelStart + length * screen.pixelsPerInterfaceUnit);
}

// Returns the start of the boosters on the long side of the screen, in device pixels.
double startOfBoosters(const LevelLayout::Screen& screen) {
    const int screenLength = screen.hasPortraitFormat ? screen.heightInPixels : screen.widthInPixels;
    return std::ceil(referenceBoosterPosition * (screenLength / referenceScreenLength));
}

// Returns the position of the field on the long side of the screen, in interface units. The visible cells lie between the score
// panel and the boosters. `cellsToMiddle`: number of cells from the field's start to the middle of its visible cells
double fieldPositionBetweenPanels(const LevelLayout::Screen& screen, double scorePanelStart, double cellsToMiddle, double scale) {
    const double middleOfFreeSpace = (endOfScorePanel(screen, scorePanelStart) + startOfBoosters(screen)) / 2;
    const double fieldStartToMiddle =
        roundDownToHalf(BubbleCell::CELL_SIZE * cellsToMiddle * screen.pixelsPerInterfaceUnit * scale);
    const double shiftToScorePanel = screen.hasPortraitFormat ? shiftUpOnPortraitScreen : shiftLeftOnLandscape;
    const int positionInPixels = int(middleOfFreeSpace - fieldStartToMiddle - shiftToScorePanel);
    return positionInPixels / screen.pixelsPerInterfaceUnit;
}

// Returns the position of the field's upper left corner, in interface units. Centres the visible cells, because rows and columns
// at the edges of the field can be empty. On the long side of the screen, the cells lie between the score panel and the boosters.
rt::Point positionOfField(const LevelLayout::Screen& screen, const LevelLayout::Level& level, double scale) {
    const rt::Point middle = middleOfVisibleCells(level); // in cells from the field's upper left corner
    if (screen.hasPortraitFormat)
        return {centredFieldPosition(screen.widthInInterfaceUnits, middle.x, scale),
                fieldPositionBetweenPanels(screen, level.scorePanelXOrY, middle.y, scale)};
    return {fieldPositionBetweenPanels(screen, level.scorePanelXOrY, middle.x, scale),
            centredFieldPosition(screen.heightInInterfaceUnits, middle.y, scale)};
}

// Returns how much of the screen's short side the field fills. Usually, it fills the whole side, and the result is 1. If the
// screen is nearly square, the field is smaller, so that the score and the boosters fit beside it. On a 4:3 screen, the result is
// 0.89.
double fieldShareOfScreen(const LevelLayout::Screen& screen) { return std::min(1.0, screen.fitScale); }

// Returns the position of the level (BubbleMain), in interface units. The field is a part of the level, and lies at (FIELD_X,
// FIELD_Y) in it.
rt::Point positionOfLevel(const LevelLayout::Screen& screen, const LevelLayout::Level& level, double scale) {
    const rt::Point field = positionOfField(screen, level, scale);
    return {field.x - BubbleMain::FIELD_X * scale, field.y - BubbleMain::FIELD_Y * scale};
}

} // namespace

// Called when a level appears or the size of the screen changes. Calculates how large the level is shown, and where.
LevelLayout LevelLayout::of(const Screen& screen, const Level& level) {
    LevelLayout result;

    // Let the field fill the short side of the screen, or a part of it if the screen is nearly square.
    const double shortSide = screen.hasPortraitFormat ? screen.widthInInterfaceUnits : screen.heightInInterfaceUnits;
    const double fieldSide = screen.hasPortraitFormat ? level.fieldWidth : level.fieldHeight;
    const double filledShare = fieldShareOfScreen(screen);
    result.fieldScale = shortSide / fieldSide * filledShare;

    // The panel around the field shows the score and the boosters. It fills the same part of the short side.
    result.panelScale = shortSide / referenceShortSide * filledShare;

    const rt::Point position = positionOfLevel(screen, level, result.fieldScale);
    result.x = position.x;
    result.y = position.y;
    return result;
}

} // namespace hollyfen
