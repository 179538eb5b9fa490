#pragma once

#include "toolkit/windows/Dialog.h"

namespace hollyfen {

// Base class of all windows from which the player can start a game of minesweeper. If the player has no free games left, the game
// costs gold. The player cannot close the window while it waits for the server to start the game, because the player may have
// already paid.
class PlayOfferDialog : public Dialog {
protected:
    void offerPlay(const char* freeButton, const char* pricedButton); // connects both Play buttons; must be called in `fill`
    virtual bool isFree() const;
    virtual bool needsNetwork() const { return true; }
    // Override this function to update the texts that depend on whether the next game is free. It is called every second, because
    // the player may have received new free games.
    virtual void showOffer(bool /*free*/) {}
    virtual void play() = 0;
    // Returns a text for the player. If `free` is true, the text tells how many free games are left. Otherwise, the text tells
    // when the player gets new free games.
    static std::string freeGamesText(bool free);

    // Asks the server to start a game. If the server accepts, the window closes, and the game starts.
    void requestStart(int difficulty);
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
