#pragma once

#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

class Booster;

// Announces the booster or amulet that the next level unlocks, or shows the gifts from the link that has opened the game.
class BoosterUnlockedDialog : public SingleDialog<BoosterUnlockedDialog> {
public:
    static void checkBoosterOpen(int wonLevel); // call it only for the first win of a level
    static void showBooster(std::shared_ptr<Booster> booster);
    static void showAdLinkGift(const rt::Value& gifts); // list of {type, id, count, image, days}, as the server sends it

protected:
    std::string parseUIClass() const override { return "BoosterUnlockedDialogMobile"; }
    void fill() override;
    bool leavesWithScreen() const override { return false; }
    void onShowCompleteHandler() override;
    void onCloseTriggeredHandler() override;

private:
    static BoosterUnlockedDialog& unused() { return isOpen() ? another() : getInstance(); }
    bool isAmulet() const;
    void fillBooster();
    void fillGifts();
    void onShare();

    std::shared_ptr<Booster> booster_; // null if the dialog shows gifts
    bool boasts_ = false;
    rt::Value gifts_;
};

} // namespace hollyfen
