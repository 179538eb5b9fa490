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
constexpr double shiftAcross = 10; // distance by which the field is moved from the middle of the screen's short side

// Calculates the field's position along the long side of the screen. All values are device pixels, unless stated otherwise. Each
// intermediate result is truncated to whole pixels.
struct LongSideLayout {
    int screenLength;
    double scorePanelLength; // interface units
    int boosterMargin;       // additional distance between the field and the boosters
    int shiftToScorePanel;   // distance by which the field is moved from the middle of the free space towards the score panel

    int fieldPosition(int fieldLength, double scorePanelStart, double pixelsPerUnit) const {
        const double boosterStart = designedBoosterStart * (screenLength / designedLongSide);
        const int boosterLength = int(screenLength - boosterStart + boosterMargin);
        const int scorePanelEnd = int(scorePanelStart + scorePanelLength * pixelsPerUnit);
        const int freeLength = screenLength - (boosterLength + scorePanelEnd);
        return int(scorePanelEnd + (freeLength - fieldLength) / 2.0 - shiftToScorePanel);
    }
};

} // namespace

// The short side of the screen decides how large the level is. Then the position is calculated separately for both sides:
// distances "across" are measured along the short side of the screen, and distances "along" are measured along the long side.
LevelLayout LevelLayout::of(const Screen& screen, const Level& level) {
    const bool isPortrait = screen.hasPortraitFormat;
    const int shortSide = isPortrait ? screen.widthInUnits : screen.heightInUnits;
    const double shrink = std::min(1.0, screen.fitScale); // less than 1 if the screen is nearly square
    LevelLayout result;
    result.panelScale = shortSide / designedShortSide * shrink;
    result.scale = shortSide / (isPortrait ? level.frameWidth : level.frameHeight) * shrink;

    // If there are, for example, two more empty rows at the top than at the bottom, treat the field as if it had two more rows at
    // the bottom. Its middle is then the middle of the visible cells.
    const int extraCellsAcross = isPortrait ? level.emptyColumnDifference : level.emptyRowDifference;
    const int extraCellsAlong = isPortrait ? level.emptyRowDifference : level.emptyColumnDifference;
    const int extentAcross = int((framedFieldSize + BubbleCell::CELL_SIZE * extraCellsAcross) * result.scale);
    const double across = (shortSide - extentAcross) / 2.0 + shiftAcross;

    const int cellsAlong = FieldMeasures::FIELD_SIZE + extraCellsAlong;
    const int extentAlong = int(BubbleCell::CELL_SIZE * cellsAlong * screen.pixelsPerUnit * result.scale); // device pixels
    // On screens that are closer to a square than 4:3, the score panel is smaller. The field moves up, so that it does not cover
    // the boosters.
    const double scoreHeight = scorePanelHeight * std::min(1.0, screen.fitScale / tabletFitScale);
    LongSideLayout longSide{
        .screenLength = screen.pixelWidth, .scorePanelLength = scorePanelWidth, .boosterMargin = 10, .shiftToScorePanel = 5};
    if (isPortrait)
        longSide = {
            .screenLength = screen.pixelHeight, .scorePanelLength = scoreHeight, .boosterMargin = 15, .shiftToScorePanel = 13};
    const int pixelsAlong = longSide.fieldPosition(extentAlong, level.scorePanelPosition, screen.pixelsPerUnit);
    const double along = pixelsAlong / screen.pixelsPerUnit; // interface units, like `across`

    // The field does not begin at the upper left corner of the level, so subtract its distance from this corner.
    result.x = (isPortrait ? across : along) - BubbleMain::FIELD_X * result.scale;
    result.y = (isPortrait ? along : across) - BubbleMain::FIELD_Y * result.scale;
    return result;
}

} // namespace hollyfen
