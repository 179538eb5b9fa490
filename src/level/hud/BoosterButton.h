#pragma once

#include "toolkit/containers/Container.h"

namespace hollyfen {

class Booster;

// One booster in a bar, with the number that the player owns. Grey until his level unlocks it, and while only a full jug
// can be used.
class BoosterButton : public Container {
public:
    explicit BoosterButton(std::shared_ptr<Booster> booster) : booster_(std::move(booster)) {}
    const std::shared_ptr<Booster>& booster() const { return booster_; }
    bool hasPicture() const { return bool(selected_); } // without one it takes no taps
    void update();
    void setArmed(bool on);

protected:
    std::string parseUIClass() const override { return "BoosterItemHFMobile"; }
    void created() override;

private:
    std::shared_ptr<Booster> booster_;
    rt::Weak<rt::DisplayObject> selected_; // brightens the picture
    bool armed_ = false;
};

} // namespace hollyfen
