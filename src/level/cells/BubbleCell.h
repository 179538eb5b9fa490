#pragma once

#include "data/BubblePosition.h"
#include "data/CellGroundType.h"
#include "data/CellType.h"
#include "level/field/BubbleActionVO.h"
#include "runtime/data/Owner.h"

#include <functional>
#include <string>

namespace hollyfen {

class BubbleCellBackground;

// One of the 64 places of the field: its ground, what lies over it, its key, its snow and the piece in it. It belongs to the
// field, which shows it: the cell only asks to be redrawn. Its later calls end with it.
class BubbleCell : public rt::Owner {
public:
    static constexpr int CELL_SIZE = FieldMeasures::CELL_SIZE;
    static constexpr int MUSHROOM_INFECTION_PHASE = CellType::MUSHROOM_5; // also the power code of the infection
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
    int keyType = 0;                                  // a KeyCellType, or 0
    bool isReserved = false;                          // an effect in flight has taken the cell; it counts as blocked
    std::function<void()> onMeltSnowCompleteCallback; // called once, 100 ms after the next thaw of this cell

    int getGroundType() const { return ground_; }
    int getCellType() const { return overlay_; }
    const BallPtr& ball() const { return ball_; }
    void setBall(BallPtr ball);
    int snow() const { return snow_; }
    void setSnow(int level);                // 0 to 3
    BubbleCellBackground* cellView() const; // of the overlay; none on a blank cell

    bool isClosed() const { return ground_ == CellGroundType::CLOSE; }
    bool isOpened() const { return ground_ == CellGroundType::OPEN; }
    bool isRich() const { return ground_ == CellGroundType::RICH; }
    bool isGlass() const;
    bool isGlassFull() const {
        return ground_ == CellGroundType::GLASS_4_1 || ground_ == CellGroundType::GLASS_4_2;
    } // about to break
    bool isBlank() const { return overlay_ == CellType::BLANK; }
    bool isFlower() const { return isFlowerType(overlay_); }
    bool isCloud() const { return isCloudType(overlay_); }
    bool isLeaves() const { return isLeavesType(overlay_); }
    bool isSwamp() const { return isSwampType(overlay_); }
    bool isSwampGenerator() const { return isSwampGeneratorType(overlay_); }
    bool isSpiderWeb() const { return isSpiderWebType(overlay_); }
    bool isSpider() const { return isSpiderType(overlay_); }
    bool isMushroom() const { return isMushroomType(overlay_); }
    bool isSnowCovered() const { return snow_ > 0; }
    bool isFrozen() const { return isLeaves() || isSwamp() || isSnowCovered(); } // the piece is held and cannot match
    bool isSticky() const { return isSpiderWeb(); }
    bool isAntiMove() const { return isClosed() || isFrozen() || isSticky(); }
    bool isBlocked() const {
        return isFlower() || isMushroom() || isSwampGenerator() || isSpider() || isReserved;
    } // no piece can be here
    bool isClean() const { return isBlank() && !isClosed(); }
    bool isEmpty() const { return isClean() && !ball_; }
    bool isNonEmpty() const { return !isClosed() && (ball_ || !isBlank()); }
    bool isFree() const { return !ball_ && !isClosed() && !isBlocked() && !isFrozen(); } // a piece may land here
    bool isEnabledForMove() const;                                                       // its piece may be swapped or fall out
    bool isImmuneToExtraBonus() const { return isLeaves() || isSwamp(); }
    bool isImmuneToSuperEffects() const { return isMushroom(); }

    // May an effect choose this cell?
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
    void updateGroundType(); // one hit on glass
    void changeCellType(int code);
    void updateView();
    void upgradeCellType();                           // one hit on the overlay
    void collectCloud(int stage = CellType::CLOUD_3); // clears it at once, whatever its stage
    void destroySpiderWeb() { upgradeCellType(); }
    bool collectElement(int delay = 0); // milliseconds; true when a piece was collected now
    void upgradeElement(int delay = 0); // one hit on the piece
    void applySnowball(int level = SNOW_AMOUNT_IN_SNOWBALL);
    void meltSnow();
    void clearFromBall();    // takes the piece off cell and display without collecting it
    BubbleCell copy() const; // for simulations: the same piece, no events

    rt::Point getZeroPoint() const { return {double(CELL_SIZE) * x, double(CELL_SIZE) * y}; } // field pixels
    rt::Point getCenterPoint() const { return {CELL_SIZE * (x + 0.5), CELL_SIZE * (y + 0.5)}; }
    std::string toString() const;

private:
    void giveSnowBonus();
    void reportCollected();
    void changeCloud(int stage);
    void collectItem(int code); // flies a picture of what was cleared to its counter
    void clearSwamp();
    void clearWeb();
    void raiseDust();

    int ground_, overlay_;
    BallPtr ball_;
    int snow_ = 0;
};

} // namespace hollyfen
