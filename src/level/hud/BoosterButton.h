#pragma once

#include "toolkit/containers/Container.h"

namespace hollyfen {

class Booster;

// The button of one booster, with the number of boosters that the player owns. The button is grey if the player has not unlocked
// the booster yet. It is also grey if the player can make no more moves and can only win by pouring a potion (Phase::LastPotion).
class BoosterButton : public Container {
public:
    explicit BoosterButton(std::shared_ptr<Booster> booster) : booster_(std::move(booster)) {}
    const std::shared_ptr<Booster>& booster() const { return booster_; }
    bool hasPicture() const { return bool(selected_); } // if this is false, the button ignores taps
    void update();
    void setArmed(bool on); // true: the player has selected this booster and is now choosing a cell for it

protected:
    std::string parseUIClass() const override { return "BoosterItemHFMobile"; }
    void created() override;

private:
    std::shared_ptr<Booster> booster_;
    rt::Weak<rt::DisplayObject> selected_; // a layer that makes the picture brighter while the booster is selected
    bool armed_ = false;
};

} // namespace hollyfen
