#pragma once

#include "shop/wheel/WheelOfFortuneManager.h"
#include "toolkit/containers/Container.h"

namespace hollyfen {

// The wheel itself. It turns for as long as the server takes, and then runs out on the prize that it is told.
class FortuneWheel : public Container {
public:
    using Prize = WheelOfFortuneManager::Prize;
    using Prizes = WheelOfFortuneManager::Prizes;

    static rt::TexturePtr pictureOf(const Prize& prize);
    static std::string amountOf(const Prize& prize); // or for how long it lasts

    explicit FortuneWheel(Prizes prizes, double turns = 0) : prizes_(std::move(prizes)), turns_(turns) {}
    double turns() const { return turns_; } // how far it has gone, clockwise
    const Prize& prizeAtThePointer() const { return prizes_[std::size_t(sectorAtThePointer()) % prizes_.size()]; }

    void start();
    void stopAt(std::size_t prize, std::function<void()> stopped); // by its place in the list
    void giveUp();                                                 // comes to rest soon, anywhere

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
    double speed_ = 0; // turns a second
    rt::SpritePtr disc_, lamps_;
    rt::PicturePtr blur_;
};

} // namespace hollyfen
