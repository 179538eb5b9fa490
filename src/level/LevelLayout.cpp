#include "level/LevelLayout.h"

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

// Calculates the field's position along the long side of the screen, in device pixels. Each intermediate result is truncated to
// whole pixels.
struct LongSideLayout {
    int screenLength;
    double scorePanelLength; // size of the score panel along the long side of the screen, in interface units
    int margin, fieldShift;

    int fieldPosition(int field, double score, double rootScale) const {
        const int beyond = int(screenLength - designedBoosterStart * (screenLength / designedLongSide) + margin);
        const int before = int(score + scorePanelLength * rootScale);
        const int free = screenLength - (beyond + before);
        return int(before + (free - field) / 2.0 - fieldShift);
    }
};

} // namespace

LevelLayout LevelLayout::of(const Screen& screen, const Level& level) {
    LevelLayout result;
    const int shortSide = screen.hasPortraitFormat ? screen.widthInUnits : screen.heightInUnits;
    result.panelScale = shortSide / designedShortSide;
    result.scale = shortSide / (screen.hasPortraitFormat ? level.frameWidth : level.frameHeight);
    if (screen.fitScale < 1) {
        result.scale *= screen.fitScale;
        result.panelScale *= screen.fitScale;
    }

    const int emptyAcross = screen.hasPortraitFormat ? level.emptyColumnDifference : level.emptyRowDifference,
              emptyAlong = screen.hasPortraitFormat ? level.emptyRowDifference : level.emptyColumnDifference;
    const int extent = int((framedFieldSize + BubbleCell::CELL_SIZE * emptyAcross) * result.scale);
    const double across = (shortSide - extent + 20) / 2.0;
    const int field = int(BubbleCell::CELL_SIZE * (8 + emptyAlong) * screen.pixelsPerUnit * result.scale);
    // On screens that are closer to a square than 4:3, the score panel is smaller. The field moves up, so that it does not cover
    // the boosters.
    const double scoreHeight = 235 * std::min(1.0, screen.fitScale / tabletFitScale);
    const LongSideLayout side =
        screen.hasPortraitFormat ? LongSideLayout{screen.height, scoreHeight, 15, 13} : LongSideLayout{screen.width, 210, 10, 5};
    const double along = side.fieldPosition(field, level.scorePanelPosition, screen.pixelsPerUnit) / screen.pixelsPerUnit;

    result.x = (screen.hasPortraitFormat ? across : along) - BubbleMain::FIELD_X * result.scale;
    result.y = (screen.hasPortraitFormat ? along : across) - BubbleMain::FIELD_Y * result.scale;
    return result;
}

} // namespace hollyfen
