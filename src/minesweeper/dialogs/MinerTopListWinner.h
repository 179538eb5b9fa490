#pragma once

#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

// The place that the player has won in a tournament, and its prize, which the server has credited.
class MinerTopListWinner : public SingleDialog<MinerTopListWinner> {
public:
    static void setPrize(const rt::Value& reward);     // place, count, type, id
    void show() override;                              // never to a guest
    static rt::TexturePtr pictureOfPrize(int booster); // 0: gold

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
