#pragma once

#include "shop/wheel/WheelOfFortuneManager.h"
#include "toolkit/windows/SingleDialog.h"

#include <optional>

namespace hollyfen {

class FortuneWheel;

// The window of the wheel of fortune, or of the action wheel. It does not come without prizes, and nothing closes it during a
// spin.
class WheelDialog : public SingleDialog<WheelDialog> {
public:
    static inline bool isRoll = false; // from the request to the server until the prize is shown

    void addToShow();  // through the queue; fetches the prizes when it has none
    void showNow();    // as a start window
    void showAction(); // the action wheel
    void hide() override;
    void refresh() override; // the server has news, or a pop-up has gone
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
    double nextFreeTurn_ = 0, nextQuestion_ = 0; // seconds of the wall clock
    double turns_ = 0;                           // where the wheel rests
    int gold_ = 0;                               // as shown: a prize comes on the plate when the wheel has stopped
    std::vector<int> owned_;                     // when the spin began, of what each of `prizes_` brings
    std::optional<std::size_t> won_;             // its place in `prizes_`
    bool isLost_ = false;                        // the last answer, and perhaps a prize that is still to come
    rt::Weak<FortuneWheel> wheel_;
};

} // namespace hollyfen
