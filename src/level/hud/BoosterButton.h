#pragma once

#include "toolkit/containers/Container.h"

namespace hollyfen {

class Booster;

// A button for one booster, with the number that the player owns. It is grey until the player's level unlocks the booster, and
// while the player can only use a full jug.
class BoosterButton : public Container {
public:
    explicit BoosterButton(std::shared_ptr<Booster> booster) : booster_(std::move(booster)) {}
    const std::shared_ptr<Booster>& booster() const { return booster_; }
    bool hasPicture() const { return bool(selected_); } // a button without a picture ignores taps
    void update();
    void setArmed(bool on);

protected:
    std::string parseUIClass() const override { return "BoosterItemHFMobile"; }
    void created() override;

private:
    std::shared_ptr<Booster> booster_;
    rt::Weak<rt::DisplayObject> selected_; // brightens the picture of an armed booster
    bool armed_ = false;
};

} // namespace hollyfen
