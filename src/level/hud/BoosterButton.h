#pragma once

#include "toolkit/containers/Container.h"

namespace hollyfen {

class Booster;

// The button of one booster, with the number of boosters that the player owns. The button is grey if the player has not unlocked
// the booster yet. It is also grey if the player can make no more moves and can only win by pouring a potion
// (Phase::OnlyPotionAllowed).
class BoosterButton : public Container {
public:
    explicit BoosterButton(std::shared_ptr<Booster> booster) : booster_(std::move(booster)) {}
    const std::shared_ptr<Booster>& booster() const { return booster_; }
    bool hasPicture() const { return bool(selectionGlow_); }
    void update();
    void setSelected(bool on); // true while the player chooses a cell for this booster

protected:
    std::string parseUIClass() const override { return "BoosterItemHFMobile"; }
    void onCreated() override;

private:
    std::shared_ptr<Booster> booster_;
    rt::Weak<rt::DisplayObject> selectionGlow_; // a layer that makes the picture brighter while the booster is selected
    bool isSelected_ = false;
};

} // namespace hollyfen
