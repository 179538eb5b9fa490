#pragma once

#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

// Shows the place that the player has reached in a tournament, and the prize for it. The server has already credited the prize.
class MinerTopListWinner : public SingleDialog<MinerTopListWinner> {
public:
    static void setPrize(const rt::Value& reward);     // a record with place, count, type and id
    void show() override;                              // destroys the window instead if the player is a guest
    static rt::TexturePtr pictureOfPrize(int booster); // `booster`: 0 for gold

protected:
    std::string parseUIClass() const override { return "MinesWinnersDialog"; }
    void fill() override;
    bool canShowOnScreen() const override;
    bool leavesWithScreen() const override { return false; }
    void onHideCompleteHandler() override;

private:
    void onShare();

    static inline rt::Value reward_;
};

} // namespace hollyfen
