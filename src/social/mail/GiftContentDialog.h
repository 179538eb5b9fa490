#pragma once

#include "toolkit/windows/Dialog.h"

namespace hollyfen {

// Shows what the player has received, as a row over one button. It only informs, and each gift gets a window of its own:
// rt::make<GiftContentDialog>(gift)->show().
class GiftContentDialog : public Dialog {
public:
    // `content`: names to amounts, as GiftContentItemView knows them. `sender`: the friend who sent it, if one did.
    explicit GiftContentDialog(rt::Value gift, bool isGameServiceGift = false)
        : giftContent_(std::move(gift)), isGPGgift_(isGameServiceGift) {}

protected:
    std::string parseUIClass() const override { return "GiftOpenedDialog"; }
    void fill() override;
    bool leavesWithScreen() const override { return false; }
    bool canShowOnScreen() const override;
    virtual std::string header() const;
    virtual void onAccept() {} // once, before it hides

    const rt::Value giftContent_;
    const bool isGPGgift_;
};

} // namespace hollyfen
