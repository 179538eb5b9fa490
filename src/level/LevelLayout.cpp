#include "level/LevelLayout.h"

#include "data/FieldMeasures.h"
#include "level/BubbleMain.h"
#include "level/cells/BubbleCell.h"

#include <algorithm>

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

// If, for example, two more rows are empty at the top than at the bottom, the next two functions treat the field as if it had two
// more rows at the bottom (`extraCells`). Its middle is then the middle of the visible cells.

// Returns the position of the field on the short side of the screen, in interface units. The field lies near the middle.
double positionOnShortSide(int screenLength, int extraCells, double scale) {
    const int fieldLength = int((framedFieldSize + BubbleCell::CELL_SIZE * extraCells) * scale);
    return (screenLength - fieldLength) / 2.0 + shiftFromMiddle;
}

// Returns the position of the field on the long side of the screen, in interface units. The field lies between the score panel
// and the boosters. Calculates in device pixels and truncates most results to whole pixels.
double positionOnLongSide(const LevelLayout::Screen& screen, double scorePanelStart, int extraCells, double scale) {
    const bool isPortrait = screen.hasPortraitFormat;
    const int screenLength = isPortrait ? screen.pixelHeight : screen.pixelWidth;
    // On screens that are closer to a square than 4:3, the score panel is smaller. The field moves up, so that it does not cover
    // the boosters.
    const double scoreHeight = scorePanelHeight * std::min(1.0, screen.fitScale / tabletFitScale);
    const double scorePanelLength = isPortrait ? scoreHeight : scorePanelWidth;
    const int scorePanelEnd = int(scorePanelStart + scorePanelLength * screen.pixelsPerUnit);

    const int gapBeforeBoosters = isPortrait ? 15 : 10;
    const double boosterStart = designedBoosterStart * (screenLength / designedLongSide);
    const int boosterLength = int(screenLength - boosterStart + gapBeforeBoosters);

    const int freeLength = screenLength - (boosterLength + scorePanelEnd);
    const int cells = FieldMeasures::FIELD_SIZE + extraCells;
    const int fieldLength = int(BubbleCell::CELL_SIZE * cells * screen.pixelsPerUnit * scale);
    const int shiftToScorePanel = isPortrait ? 13 : 5; // from the middle of the free space
    const int position = int(scorePanelEnd + (freeLength - fieldLength) / 2.0 - shiftToScorePanel);
    return position / screen.pixelsPerUnit;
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
        fieldX = positionOnShortSide(shortSide, level.emptyColumnDifference, result.scale);
        fieldY = positionOnLongSide(screen, level.scorePanelPosition, level.emptyRowDifference, result.scale);
    } else {
        fieldX = positionOnLongSide(screen, level.scorePanelPosition, level.emptyColumnDifference, result.scale);
        fieldY = positionOnShortSide(shortSide, level.emptyRowDifference, result.scale);
    }
    // The field does not begin at the upper left corner of the level, so subtract its distance from this corner.
    result.x = fieldX - BubbleMain::FIELD_X * result.scale;
    result.y = fieldY - BubbleMain::FIELD_Y * result.scale;
    return result;
}

} // namespace hollyfen
