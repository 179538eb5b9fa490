#pragma once

#include "toolkit/windows/Dialog.h"

namespace hollyfen {

// Shows the items that the player has received, in a row above one button. The window only informs the player. Each gift needs
// its own window: rt::make<GiftContentDialog>(gift)->show().
class GiftContentDialog : public Dialog {
public:
    // `gift`: a record. Its field `content` maps item names (see GiftContentItemView) to amounts. Its field `sender` is the
    // friend who sent the gift, if any.
    explicit GiftContentDialog(rt::Value gift, bool isGameServiceGift = false)
        : giftContent_(std::move(gift)), isGPGgift_(isGameServiceGift) {}

protected:
    std::string parseUIClass() const override { return "GiftOpenedDialog"; }
    void fill() override;
    bool leavesWithScreen() const override { return false; }
    bool canShowOnScreen() const override;
    virtual std::string header() const;
    virtual void onAccept() {} // called once, before the window hides

    const rt::Value giftContent_;
    const bool isGPGgift_;
};

} // namespace hollyfen
