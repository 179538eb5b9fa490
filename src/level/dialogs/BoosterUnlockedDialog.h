#pragma once

#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

class Booster;

// Announces a newly unlocked booster or amulet, or gifts from a link in an advertisement.
class BoosterUnlockedDialog : public SingleDialog<BoosterUnlockedDialog> {
public:
    // Opens the dialog if the level after `wonLevel` unlocks a booster or amulet.
    // Call this function only for the first win of `wonLevel`.
    static void checkBoosterOpen(int wonLevel);
    static void showBooster(std::shared_ptr<Booster> booster);
    static void showAdLinkGift(const rt::Value& gifts); // `gifts`: list of records {type, id, count, image, days}

protected:
    std::string parseUIClass() const override { return "BoosterUnlockedDialogMobile"; }
    void fill() override;
    bool closesWithScreen() const override { return false; }
    void onShowCompleteHandler() override;
    void onCloseTriggeredHandler() override;

private:
    static BoosterUnlockedDialog& newWindow() { return isOpen() ? another() : getInstance(); }
    bool isAmulet() const;
    void fillBooster();
    void fillGifts();
    void onShare();

    std::shared_ptr<Booster> booster_; // null if the dialog shows gifts
    bool boasts_ = false;              // true if the dialog has a button that tells the player's friends about the booster
    rt::Value gifts_;
};

} // namespace hollyfen
