#pragma once

#include "toolkit/windows/Dialog.h"

namespace hollyfen {

// The base class of all windows from which the player can start a game of the tournament. The game is free while the player has
// free games left; otherwise it costs gold. The window cannot be closed while it waits for the server to accept the start,
// because the player may have already paid.
class PlayOfferDialog : public Dialog {
protected:
    void offerPlay(const char* freeButton, const char* pricedButton); // must be called in `fill`
    virtual bool isFree() const;
    virtual bool needsNetwork() const { return true; }
    // Updates other parts that depend on whether the game is free. Called once per second, because the player may get new free
    // games.
    virtual void showOffer(bool /*free*/) {}
    virtual void play() = 0;
    static std::string freeGamesText(bool free); // says how many free games are left, or when there will be new ones

    void requestStart(int difficulty); // closes the window and starts the game when the server has accepted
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
