#pragma once

#include "shop/wheel/WheelOfFortuneManager.h"
#include "toolkit/containers/Container.h"

namespace hollyfen {

// The turning wheel inside the window `WheelDialog`. It spins until the server has chosen a prize, then slows down and stops at
// this prize.
class FortuneWheel : public Container {
public:
    using Prize = WheelOfFortuneManager::Prize;
    using Prizes = WheelOfFortuneManager::Prizes;

    static rt::TexturePtr pictureOf(const Prize& prize);
    static std::string amountOf(const Prize& prize); // "500" for gold, "x3" for boosters, or how long the prize lasts

    explicit FortuneWheel(Prizes prizes, double turns = 0) : prizes_(std::move(prizes)), turns_(turns) {}
    double turns() const { return turns_; } // full turns made so far, clockwise
    const Prize& prizeAtThePointer() const { return prizes_[std::size_t(sectorAtThePointer()) % prizes_.size()]; }

    void start();
    void stopAt(std::size_t prize, std::function<void()> stopped); // `prize`: index in the list of prizes
    void giveUp();                                                 // stops soon, at any sector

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
