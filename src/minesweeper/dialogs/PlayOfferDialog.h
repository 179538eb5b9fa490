#pragma once

#include "toolkit/windows/Dialog.h"

namespace hollyfen {

// A window from which a game of the tournament is started: for nothing while a free game is left, else for gold. From the start's
// request to its answer it cannot be closed, because the game may have been paid already.
class PlayOfferDialog : public Dialog {
protected:
    void offerPlay(const char* freeButton, const char* pricedButton); // in `fill`
    virtual bool isFree() const;
    virtual bool needsNetwork() const { return true; }
    virtual void showOffer(bool /*free*/) {} // what else depends on it; also once a second, as new free games come
    virtual void play() = 0;
    static std::string freeGamesText(bool free); // how many are left, or when the next come

    void requestStart(int difficulty); // once the server has agreed the window hides, and the game follows
    bool isBusy() const { return closed() || start_ != Start::None; }
    bool startsGame() const { return start_ == Start::Granted; }

    void created() override;
    void onCloseTriggeredHandler() override;
    void onHideCompleteHandler() override;

private:
    enum class Start { None, Requested, Granted };

    void updateOffer();
    void onPlay(bool priced);

    rt::Weak<Button> freeButton_, pricedButton_;
    Start start_ = Start::None;
    int difficulty_ = 0;
};

} // namespace hollyfen
