#pragma once

#include "shop/wheel/WheelOfFortuneManager.h"
#include "toolkit/containers/Container.h"

namespace hollyfen {

// The wheel of `WheelDialog`. Turns until the server has chosen a prize.
class FortuneWheel : public Container {
public:
    using Prize = WheelOfFortuneManager::Prize;
    using Prizes = WheelOfFortuneManager::Prizes;

    static rt::TexturePtr pictureOf(const Prize& prize);
    static std::string amountOf(const Prize& prize); // returns for example "500" for gold, "x3" for boosters, or "7 days"

    explicit FortuneWheel(Prizes prizes, double turns = 0) : prizes_(std::move(prizes)), turns_(turns) {}
    double turns() const { return turns_; } // returns the number of clockwise turns so far
    const Prize& prizeAtThePointer() const { return prizes_[std::size_t(sectorAtThePointer()) % prizes_.size()]; }

    void start();
    // Stops the wheel at a prize. `prize`: index in the constructor's list
    void stopAt(std::size_t prize, std::function<void()> stopped);
    void giveUp(); // stops the wheel at any position; called if the player has not won a prize

protected:
    std::string parseUIClass() const override { return byOrientation("FortuneWheelPort", "FortuneWheelLand"); }
    void created() override;

private:
    int sectors() const;
    int sectorAtThePointer() const;
    void buildDisc();
    void buildLamps();
    void lightLamps(int step);
    void runOut(double way, std::function<void()> stopped);
    void turnTo(double turns);

    const Prizes prizes_;
    double turns_;
    double speed_ = 0; // turns per second
    rt::SpritePtr disc_, lamps_;
    rt::PicturePtr blur_;
};

} // namespace hollyfen
