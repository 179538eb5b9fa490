#pragma once

#include "data/BubblePosition.h"
#include "data/CellGroundType.h"
#include "data/CellType.h"
#include "level/field/BubbleActionVO.h"
#include "runtime/data/CallbackOwner.h"

#include <functional>
#include <string>

namespace hollyfen {

class BubbleCellBackground;

// One of the 64 cells of the field: its ground, overlay (such as leaves), snow and piece. The field draws the cells, see
// BubbleEvent::REDRAW_CELL.
class BubbleCell : public rt::CallbackOwner {
public:
    static constexpr int CELL_SIZE = FieldMeasures::CELL_SIZE;
    // The code for a fully grown mushroom, which infects other cells. To find the cells to infect, pass this code to
    // BubbleMatch::getCellsAffectedBySuperPower().
    static constexpr int MUSHROOM_INFECTION_PHASE = CellType::MUSHROOM_5;
    static constexpr int SNOW_AMOUNT_IN_SNOWBALL = 3;

    static constexpr bool isFlowerType(int code) { return code >= 31 && code <= 38 && code != 34; }
    static constexpr bool isLeavesType(int code) { return code >= CellType::LEAVES_1 && code <= CellType::LEAVES_3; }
    static constexpr bool isMushroomType(int code) { return code >= CellType::MUSHROOM_1 && code <= CellType::MUSHROOM_5; }
    static constexpr bool isSwampType(int code) { return code == CellType::SWAMP; }
    static constexpr bool isSwampGeneratorType(int code) { return code == CellType::SWAMP_GENERATOR; }
    static constexpr bool isSpiderWebType(int code) { return code == CellType::SPIDER_WEB; }
    static constexpr bool isSpiderType(int code) { return code == CellType::SPIDER; }
    static constexpr bool isCloudType(int code) { return code >= CellType::CLOUD_1 && code <= CellType::CLOUD_3; }

    BubbleCell(int ground, int overlay) : ground_(ground), overlay_(overlay) {}

    int x = 0, y = 0;
    void setPos(int column, int row) { x = column, y = row; }
    BubblePosition pos() const { return {x, y}; }
    int keyType = 0;         // special role of the cell, for example as an entrance for new pieces, see KeyCellType; 0: none
    bool isReserved = false; // true while a running effect aims at this cell; isBlocked() is then true
    std::function<void()> onMeltSnowCompleteCallback; // called once, 100 ms after the next meltSnow()

    int getGroundType() const { return ground_; }
    int getCellType() const { return overlay_; }
    const BallPtr& ball() const { return ball_; }
    void setBall(BallPtr ball);
    int snowDepth() const { return snowDepth_; }
    void setSnowDepth(int level);           // `level`: 0 (no snow) to 3
    BubbleCellBackground* cellView() const; // the display object of the cell's overlay; null if the cell has no overlay

    bool isClosed() const { return ground_ == CellGroundType::CLOSE; }
    bool isOpened() const { return ground_ == CellGroundType::OPEN; }
    bool isRich() const { return ground_ == CellGroundType::RICH; }
    bool isGlass() const;
    // True if the glass is in its last stage. In this stage, the glass breaks without another hit, see
    // BubbleField::animateChangeGround().
    bool isGlassFull() const { return ground_ == CellGroundType::GLASS_4_1 || ground_ == CellGroundType::GLASS_4_2; }
    bool isBlank() const { return overlay_ == CellType::BLANK; }
    bool isFlower() const { return isFlowerType(overlay_); }
    bool isCloud() const { return isCloudType(overlay_); }
    bool isLeaves() const { return isLeavesType(overlay_); }
    bool isSwamp() const { return isSwampType(overlay_); }
    bool isSwampGenerator() const { return isSwampGeneratorType(overlay_); }
    bool isSpiderWeb() const { return isSpiderWebType(overlay_); }
    bool isSpider() const { return isSpiderType(overlay_); }
    bool isMushroom() const { return isMushroomType(overlay_); }
    bool isSnowCovered() const { return snowDepth_ > 0; }
    // True if leaves, swamp or snow cover the cell. The piece in this cell can then be neither moved nor matched.
    bool isFrozen() const { return isLeaves() || isSwamp() || isSnowCovered(); }
    bool isSticky() const { return isSpiderWeb(); }
    bool isAntiMove() const { return isClosed() || isFrozen() || isSticky(); }
    // True if an obstacle fills the cell, or if a running effect has reserved the cell. Pieces cannot enter a blocked cell.
    bool isBlocked() const { return isFlower() || isMushroom() || isSwampGenerator() || isSpider() || isReserved; }
    bool isClean() const { return isBlank() && !isClosed(); }
    bool isEmpty() const { return isClean() && !ball_; }
    bool isNonEmpty() const { return !isClosed() && (ball_ || !isBlank()); }
    // True if a piece can fall into this cell. Also true for cells with a cloud: pieces fall through the cloud to the cell below.
    bool isFree() const { return !ball_ && !isClosed() && !isBlocked() && !isFrozen(); }
    bool isEnabledForMove() const; // true if the cell has a piece that can be swapped and can fall
    bool isImmuneToExtraBonus() const { return isLeaves() || isSwamp(); }
    bool isImmuneToSuperEffects() const { return isMushroom(); }

    // Each of the following functions returns true if the cell is a possible target of the effect in the function's name.
    static bool isVulnerableToSwamp(const BubbleCell& cell);
    static bool isVulnerableToBossShot(const BubbleCell& cell);
    static bool isVulnerableToMushroom(const BubbleCell& cell);
    static bool isVulnerableToSuperPepper(const BubbleCell& cell);
    static bool isVulnerableToBugSpawn(const BubbleCell& cell);
    static bool isVulnerableToBugMove(const BubbleCell& cell);
    static bool isVulnerableToDarkMagic(const BubbleCell& cell);
    static bool isVulnerableToLightMagic(const BubbleCell& cell);
    static bool isVulnerableToSnowball(const BubbleCell& cell);
    static bool isVulnerableToSpiderWeb(const BubbleCell& cell);
    static bool isVulnerableToCauldronPotion(const BubbleCell& cell);

    void changeGroundType(int code);
    void updateGroundType(); // changes the ground (the glass under the piece) to its next stage after a hit
    void changeCellType(int code);
    void updateView();
    void upgradeCellType(); // changes the overlay to its next stage after a hit
    // Removes the cloud. `stage` determines the picture that fades out: CellType::CLOUD_1, CLOUD_2 or CLOUD_3.
    void collectCloud(int stage = CellType::CLOUD_3);
    void destroySpiderWeb() { upgradeCellType(); }
    bool collectElement(int delay = 0); // delay in milliseconds; returns true if a piece was collected immediately
    void upgradeElement();              // takes one hit point from the piece; collects the piece if no hit point is left
    void damagePiece() { upgradeElement(); }
    void applySnowball(int level = SNOW_AMOUNT_IN_SNOWBALL);
    void meltSnow();
    void clearFromBall();    // removes the piece from the cell and the stage without collecting it
    BubbleCell copy() const; // for simulating how pieces fall; both cells then contain the same piece

    // Returns the position of the cell's top left corner, relative to the top left corner of the field.
    rt::Point getZeroPoint() const { return {double(CELL_SIZE) * x, double(CELL_SIZE) * y}; }
    rt::Point getCenterPoint() const { return {CELL_SIZE * (x + 0.5), CELL_SIZE * (y + 0.5)}; }
    std::string toString() const;

private:
    void giveThawBonus();
    void collectElementLater(int delay);
    void reportPieceCollected();
    void fadeOutOldCloud(int stage);
    // Shows the removed obstacle or glass flying to its counter at the edge of the screen. `code`: see ObstacleToRemove.
    void collectItem(int code);
    void playHitEffects(bool disappears);
    void collectFlower();
    void clearSwamp();
    void clearWeb();
    void removeOverlayFromPiece();
    void raiseDust();

    int ground_, overlay_;
    BallPtr ball_;
    int snowDepth_ = 0;
};

} // namespace hollyfen
