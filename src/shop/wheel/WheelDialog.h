#pragma once

#include "shop/wheel/WheelOfFortuneManager.h"
#include "toolkit/windows/SingletonDialog.h"

#include <optional>

namespace hollyfen {

class FortuneWheel;

// The window with the wheel of fortune. During special offers, there is also a super wheel with better prizes. The code calls the
// super wheel "action".
class WheelDialog : public SingletonDialog<WheelDialog> {
public:
    // True during a spin: from the request to the server until the prize is shown or the spin has failed.
    static inline bool isRoll = false;

    void addToShow(); // opens the normal wheel; if its prizes are unknown, requests them first
    void showNow();   // opens the normal wheel; called by `StartWindowsManager`
    void showSuperWheel();
    void hide() override;
    void refresh() override; // called when the server has sent new data about the wheel, or when a pop-up has closed
    void destruct() override;

protected:
    std::string parseUIClass() const override { return byOrientation("WheelDialogPort", "WheelDialogLand"); }
    void fillLayout() override;
    void onShow() override;
    void onCloseTriggeredHandler() override;

private:
    using Spin = WheelOfFortuneManager::Spin;
    using Wheel = WheelOfFortuneManager::Wheel;
    // The spin that the player can get now. PaidSpin: the player has already bought a spin at the store. SpinFromStore: the
    // player can buy a spin there. NoSpin: the player cannot get a spin, and must wait for the next free spin.
    enum class Offer { FreeSpin, PaidSpin, SpinForGold, SpinFromStore, NoSpin };

    // Opens a wheel. If the wheel's prizes are unknown, destroys the window and returns false.
    bool open(Wheel wanted);
    bool isSuperWheel() const { return shownWheel_ == Wheel::Super; }
    void chooseWheelAndPrizes(Wheel wanted);
    Offer findOffer() const;
    void updateGoldAndButtons();
    const char* hintTextKey() const;
    void showHint();
    void onSecond();

    void onSpinButton();
    void updateAfterPayment();
    void buyInStore();
    void spin(Spin kind);
    void rememberOwnedItems();
    void onSpinAnswer(Spin kind, const rt::Value& answer);
    void onSpinRefused(Spin kind, const rt::Value& answer);
    void onSpinAnswerLost(Spin kind);
    void onPlayerDataReloaded(Spin kind, const rt::Value& wheelData);
    void onPrizeWon(Spin kind, std::size_t prizeIndex, const rt::Value& news);
    std::optional<std::size_t> readPrizeIndex(const rt::Value& answer) const;
    std::optional<std::size_t> findReceivedPrize(const rt::Value& answer) const;
    void stopWheelWithMessage(const char* textKey);
    void turnToPrize();
    void showPrize();
    void trackPromo(const char* event) const;

    Wheel shownWheel_ = Wheel::Normal;
    WheelOfFortuneManager::Prizes prizes_;
    Offer offer_ = Offer::NoSpin;
    // Time of the next free spin, and earliest time of the next request for the wheel's data. See rt::wallClock().
    double nextFreeSpinTime_ = 0, nextRequestTime_ = 0;
    double wheelRotation_ = 0; // position of the wheel after the last spin, as a number of clockwise turns
    int shownGold_ = 0;        // amount of gold that the window shows; during a spin, it does not include the prize
    // How much the player owned of each prize in `prizes_` (gold, lives or boosters) when the spin began.
    std::vector<int> ownedAmountsBeforeSpin_;
    std::optional<std::size_t> wonPrizeIndex_; // index in `prizes_`
    // True if the response to the last spin was lost, and the game has not found out whether the player has won a prize.
    bool isLastPrizeUnknown_ = false;
    rt::Weak<FortuneWheel> wheel_;
};

} // namespace hollyfen
