#pragma once

#include "shop/wheel/WheelOfFortuneManager.h"
#include "toolkit/containers/Container.h"

namespace hollyfen {

// The turning wheel in the window `WheelDialog`. The wheel turns until the server has chosen a prize. Then the wheel slows down
// and stops at this prize.
class FortuneWheel : public Container {
public:
    using Prize = WheelOfFortuneManager::Prize;
    using Prizes = WheelOfFortuneManager::Prizes;

    static rt::TexturePtr prizeTexture(const Prize& prize);
    static std::string amountText(const Prize& prize); // returns for example "500" for gold, "x3" for boosters, or "7 days"

    explicit FortuneWheel(Prizes prizes, double turns = 0) : prizes_(std::move(prizes)), wheelRotation_(turns) {}
    double turns() const { return wheelRotation_; } // returns the wheel's position: the number of clockwise turns made so far
    const Prize& prizeAtThePointer() const { return prizes_[std::size_t(sectorAtThePointer()) % prizes_.size()]; }

    void start();
    // Stops the wheel at a prize, and then calls `stopped`. `prize` is the prize's index in the list that the constructor got.
    void stopAtPrize(std::size_t prize, std::function<void()> stopped);
    void stopWithoutPrize(); // stops the wheel at any position; called if the player has not won a prize

protected:
    std::string parseUIClass() const override { return byOrientation("FortuneWheelPort", "FortuneWheelLand"); }
    void onCreated() override;

private:
    int sectorCount() const;
    int sectorAtThePointer() const;
    void buildWheelDisc();
    void addPrizes(int count, double sectorAngle);
    void buildLamps();
    void lightLamps(int step);
    double turnsUntilSectorIsAtPointer(double sector, double minTurns) const;
    void slowDown(double distance, std::function<void()> stopped);
    void turnTo(double turns);

    const Prizes prizes_;
    double wheelRotation_;
    double speed_ = 0; // turns per second
    rt::SpritePtr disc_, lamps_;
    rt::PicturePtr blur_;
};

} // namespace hollyfen
