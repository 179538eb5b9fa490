#pragma once

#include "level/balls/BaseBall.h"

namespace hollyfen {

class BubbleCell;
class StorageSticker;

// A snail crawls after each move of the player, see SnailManager. The snail loses hit points through special pieces and through
// matches in neighbouring cells.
class SnailBall : public BaseBall {
public:
    static constexpr int SPECIAL_PIECE_DAMAGE = 3;
    // Called once when the snail has finished crawling. The callback must then reset the snail's pivot and store the snail in the
    // cell. If the snail has been disposed while crawling, the callback is still called, with the disposed snail.
    using ArrivalCallback = std::function<void(SnailBall& snail, BubbleCell& cell)>;

    void init(int hitPoints);
    int hitPoints() const override { return hitPoints_; }
    void setHitPoints(int points); // negative values become 0
    void weaken() override { setHitPoints(hitPoints_ - 1); }
    void upgradeFast() override { setHitPoints(hitPoints_ - SPECIAL_PIECE_DAMAGE); }

    bool isMovable() const override { return false; }
    void collect() override;
    // The snail shows its own clip instead of a BallImage.
    std::shared_ptr<BallImage> draw(const std::string&, int = BallType::INHERIT) override { return nullptr; }

    void moveLeft(ArrivalCallback onDone, BubbleCell& cell);
    void moveRight(ArrivalCallback onDone, BubbleCell& cell);
    void moveUp(ArrivalCallback onDone, BubbleCell& cell);
    void moveDown(ArrivalCallback onDone, BubbleCell& cell);

protected:
    void onCreated() override;

private:
    enum class Facing { Left, Right };
    struct Pose;

    void turnTo(Facing facing);
    void animateCrawl(rt::Point tail, rt::Point head);
    void animateHop(std::initializer_list<Pose> poses);
    void awaitArrival(ArrivalCallback onDone, BubbleCell& cell);

    int hitPoints_ = 0;
    std::shared_ptr<rt::FrameClip> idleClip_;
    std::shared_ptr<StorageSticker> hitPointsSticker_;
};

} // namespace hollyfen
