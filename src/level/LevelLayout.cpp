#include "level/LevelLayout.h"

#include "data/FieldMeasures.h"
#include "level/BubbleMain.h"
#include "level/cells/BubbleCell.h"

#include <algorithm>
#include <cmath>

namespace hollyfen {
namespace {

constexpr int framedFieldSize = 585;       // width and height of a field of 8 by 8 cells, including its frame
constexpr double designedShortSide = 650;  // GamePanel is designed for a screen whose short side has this length
constexpr double tabletFitScale = 8.0 / 9; // `fitScale` of a 4:3 screen
// Along the long side of the screen, the boosters begin at 11/12 (`designedBoosterStart` / `designedLongSide`) of the length.
constexpr double designedLongSide = 960, designedBoosterStart = 880;
// Size of the score panel along the long side of the screen, in interface units.
constexpr double scorePanelHeight = 235, scorePanelWidth = 210;
constexpr double shiftFromMiddle = 10; // on the short side of the screen, the field lies this far from the middle

// Returns the position of the field on the short side of the screen, in interface units. The visible cells lie near the middle.
double positionOnShortSide(int screenLength, int moreEmptyCellsAtStart, double scale) {
    // Count as many additional cells at the end of the field, so that its visible cells are centred.
    const int fieldLength = int((framedFieldSize + BubbleCell::CELL_SIZE * moreEmptyCellsAtStart) * scale);
    return (screenLength - fieldLength) / 2.0 + shiftFromMiddle;
}

// Returns the position of the field on the long side of the screen, in interface units. The visible cells lie between the score
// panel and the boosters, a little nearer to the score panel.
double positionOnLongSide(const LevelLayout::Screen& screen, double scorePanelStart, int moreEmptyCellsAtStart, double scale) {
    const bool isPortrait = screen.hasPortraitFormat;
    // On screens that are closer to a square than 4:3, the score panel is smaller.
    const double scoreHeight = scorePanelHeight * std::min(1.0, screen.fitScale / tabletFitScale);
    const double scorePanelLength = isPortrait ? scoreHeight : scorePanelWidth;

    // The following lengths are whole device pixels.
    const int screenLength = isPortrait ? screen.pixelHeight : screen.pixelWidth;
    const int scorePanelEnd = int(scorePanelStart + scorePanelLength * screen.pixelsPerUnit);
    const int boosterStart = int(std::ceil(designedBoosterStart * (screenLength / designedLongSide)));
    const int cells = FieldMeasures::FIELD_SIZE + moreEmptyCellsAtStart; // centres the visible cells
    const int fieldLength = int(BubbleCell::CELL_SIZE * cells * screen.pixelsPerUnit * scale);

    const double middle = (scorePanelEnd + boosterStart - fieldLength) / 2.0;
    const double shiftToScorePanel = isPortrait ? 20.5 : 10;
    return int(middle - shiftToScorePanel) / screen.pixelsPerUnit;
}

} // namespace

// The short side of the screen decides how large the level is.
LevelLayout LevelLayout::of(const Screen& screen, const Level& level) {
    const bool isPortrait = screen.hasPortraitFormat;
    const int shortSide = isPortrait ? screen.widthInUnits : screen.heightInUnits;
    const double shrink = std::min(1.0, screen.fitScale); // less than 1 if the screen is nearly square
    LevelLayout result;
    result.panelScale = shortSide / designedShortSide * shrink;
    result.scale = shortSide / (isPortrait ? level.frameWidth : level.frameHeight) * shrink;

    double fieldX = 0, fieldY = 0;
    if (isPortrait) {
        fieldX = positionOnShortSide(shortSide, level.moreEmptyColumnsAtLeft, result.scale);
        fieldY = positionOnLongSide(screen, level.scorePanelPosition, level.moreEmptyRowsAtTop, result.scale);
    } else {
        fieldX = positionOnLongSide(screen, level.scorePanelPosition, level.moreEmptyColumnsAtLeft, result.scale);
        fieldY = positionOnShortSide(shortSide, level.moreEmptyRowsAtTop, result.scale);
    }
    // The field does not begin at the upper left corner of the level, so subtract its distance from this corner.
    result.x = fieldX - BubbleMain::FIELD_X * result.scale;
    result.y = fieldY - BubbleMain::FIELD_Y * result.scale;
    return result;
}

} // namespace hollyfen
