#pragma once

#include "toolkit/windows/Dialog.h"

namespace hollyfen {

// Base class of all windows from which the player can start a game of minesweeper.
class MinesweeperDialogBase : public Dialog {
protected:
    // Connects both Play buttons. Subclasses must call this function in their override of fillLayout().
    void connectPlayButtons(const char* freeButton, const char* pricedButton);
    virtual bool isFree() const;
    virtual bool needsNetwork() const { return true; }
    // Called every second. Override this function to update the texts that depend on whether the next game is free.
    virtual void updateOfferText(bool /*free*/) {}
    virtual void play() = 0;
    // Returns a text for the player. If `free` is true, the text says how many free games are left. Otherwise, it says when the
    // player gets new free games.
    static std::string freeGamesText(bool free);

    // Asks the server to start a game. If the server accepts, the window closes, and the game starts.
    void requestGameStart(int difficulty);
    bool isBusy() const { return isClosingOrClosed() || requestState_ != RequestState::None; }
    bool willStartGame() const { return requestState_ == RequestState::Accepted; }

    void onCreated() override;
    void onCloseTriggeredHandler() override;
    void onHideCompleteHandler() override;

private:
    enum class RequestState { None, Pending, Accepted };
    enum class PriceKind { Free, Gold }; // of the next game

    void updateOffer();
    void onPlay(PriceKind price);

    rt::Weak<Button> playForFreeButton_, playForGoldButton_;
    RequestState requestState_ = RequestState::None;
    int difficulty_ = 0;
};

} // namespace hollyfen
