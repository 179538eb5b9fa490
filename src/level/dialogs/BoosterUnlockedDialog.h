#pragma once

#include "toolkit/windows/SingletonDialog.h"

namespace hollyfen {

class Booster;

// Announces a newly unlocked booster or amulet. Also shows gifts that the player has received because they opened the game
// through a link in an advertisement.
class BoosterUnlockedDialog : public SingletonDialog<BoosterUnlockedDialog> {
public:
    // Opens the dialog if the level after `wonLevel` unlocks a booster or amulet. Must only be called when the player has won
    // `wonLevel` for the first time.
    static void checkBoosterOpen(int wonLevel);
    static void showBooster(std::shared_ptr<Booster> booster);
    static void showAdLinkGift(const rt::Value& gifts); // `gifts`: list of records {type, id, count, image, days}

protected:
    std::string parseUIClass() const override { return "BoosterUnlockedDialogMobile"; }
    void fillLayout() override;
    bool closesWithScreen() const override { return false; }
    void onShowCompleteHandler() override;
    void onCloseTriggeredHandler() override;

private:
    static BoosterUnlockedDialog& newWindow() { return isOpen() ? createAnother() : getInstance(); }
    bool isAmulet() const;
    void showBoosterDetails();
    void showGiftDetails();
    void onShare();

    std::shared_ptr<Booster> booster_; // null if the dialog shows gifts
    bool hasShareButton_ = false;      // the button tells the player's friends about the booster
    rt::Value gifts_;
};

} // namespace hollyfen
