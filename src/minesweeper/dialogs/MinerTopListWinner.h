#pragma once

#include "toolkit/windows/SingletonDialog.h"

namespace hollyfen {

// Shows the player's place and prize when a minesweeper tournament has ended. The server has already credited the prize.
class MinerTopListWinner : public SingletonDialog<MinerTopListWinner> {
public:
    static void setPrize(const rt::Value& reward); // `reward`: a record with the members "place", "count", "type" and "id"
    void show() override;                          // if the player is a guest, destroys the window without showing it
    // `booster`: id of the booster that the player has won; 0: the prize is gold.
    static rt::TexturePtr prizeTexture(int booster);

protected:
    std::string parseUIClass() const override { return "MinesWinnersDialog"; }
    void fillLayout() override;
    bool canShowOnScreen() const override;
    bool closesWithScreen() const override { return false; }
    void onHideCompleteHandler() override;

private:
    void onShare();

    static inline rt::Value reward_;
};

} // namespace hollyfen
