#pragma once

#include "shop/wheel/WheelOfFortuneManager.h"
#include "toolkit/windows/SingleDialog.h"

#include <optional>

namespace hollyfen {

class FortuneWheel;

// The window of the wheel of fortune or of the super wheel, which has better prizes and is only available during special offers.
// Names in the code call the super wheel "action". The window opens only if the prizes are known, and it cannot be closed during
// a spin.
class WheelDialog : public SingleDialog<WheelDialog> {
public:
    static inline bool isRoll = false; // true from the request for a spin until the prize is shown

    void addToShow();  // opens the normal wheel; requests the prizes first if they are unknown
    void showNow();    // opens the normal wheel; called by `StartWindowsManager`
    void showAction(); // opens the super wheel
    void hide() override;
    void refresh() override; // called when the server has sent new data or a pop-up has closed
    void destruct() override;

protected:
    std::string parseUIClass() const override { return byOrientation("WheelDialogPort", "WheelDialogLand"); }
    void fill() override;
    void onShow() override;
    void onCloseTriggeredHandler() override;

private:
    using Spin = WheelOfFortuneManager::Spin;
    enum class Offer { FreeSpin, PaidSpin, ForGold, InStore, Wait };

    bool open(bool action);
    void takePrizes();
    Offer findOffer() const;
    void showOffer();
    void showHint();
    void onSecond();

    void onButton();
    void buyInStore();
    void spin(Spin kind);
    void onAnswer(Spin kind, const rt::Value& answer);
    void onAnswerLost(Spin kind);
    std::optional<std::size_t> findWhatCame() const;
    void onSpinFailed(const char* textKey);
    void turnToPrize();
    void showPrize();
    void trackPromo(const char* event) const;

    bool action_ = false;
    WheelOfFortuneManager::Prizes prizes_;
    Offer offer_ = Offer::Wait;
    // Wall clock time in seconds of the next free spin and of the next request for the wheel's data.
    double nextFreeTurn_ = 0, nextQuestion_ = 0;
    double turns_ = 0;               // position at which the wheel has stopped, in turns
    int gold_ = 0;                   // the amount shown; won gold is added to it when the wheel has stopped
    std::vector<int> owned_;         // for each of `prizes_`: how much of it the player had when the spin began
    std::optional<std::size_t> won_; // index of the won prize in `prizes_`
    bool isLost_ = false;            // true if the last spin got no response: the server may have credited a prize
    rt::Weak<FortuneWheel> wheel_;
};

} // namespace hollyfen
