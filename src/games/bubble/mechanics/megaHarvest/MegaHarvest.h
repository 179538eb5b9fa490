#pragma once

namespace hollyfen {

// "Hero mode": what is left of moves or time turns into bombs and points.
class MegaHarvest {
public:
    static constexpr int SECONDS_FOR_BOMB = 5;
    static MegaHarvest& getInstance();
    bool isAllowed() const; // from level 2 on
    static bool isActive(); // BubbleMain::megaHarvester
    void act();
};

} // namespace hollyfen
