#pragma once

#include "toolkit/windows/Dialog.h"

namespace hollyfen {

// Shows the player which items a gift contained. The player already owns these items when the window opens. Each gift needs its
// own window: rt::make<GiftContentDialog>(gift)->show().
class GiftContentDialog : public Dialog {
public:
    // `gift`: a record with `content` and an optional `sender` (a friend's id)
    // `content` maps the name of each item to its amount, see GiftContentItemView.
    explicit GiftContentDialog(rt::Value gift, bool isGameServiceGift = false)
        : giftContent_(std::move(gift)), isGPGgift_(isGameServiceGift) {}

protected:
    std::string parseUIClass() const override { return "GiftOpenedDialog"; }
    void fillLayout() override;
    bool closesWithScreen() const override { return false; }
    bool canShowOnScreen() const override;
    virtual std::string headerText() const;
    virtual void onAccept() {} // called once, when the player has pressed the button and before the window closes

    const rt::Value giftContent_;
    const bool isGPGgift_; // true if the gift has come through the device's game services

private:
    void showItems();
};

} // namespace hollyfen
