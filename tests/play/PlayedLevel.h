#pragma once

#include "games/bubble/BubbleField.h"
#include "games/bubble/BubbleMain.h"
#include "ui/panels/CounterPanel.h"

#include <string>
#include <vector>

namespace hollyfen {

// One level on the stage, opened for play, with what a player does to it. Time is somebody else's: step it between two moves.
class PlayedLevel {
public:
    struct Move { // the piece goes to the right or down
        int column = 0, row = 0;
        bool down = false;
        bool operator==(const Move&) const = default;
    };

    explicit PlayedLevel(const rt::Value& record);
    ~PlayedLevel();
    PlayedLevel(const PlayedLevel&) = delete;

    std::shared_ptr<BubbleMain> main;
    CounterPanel counters;
    BubbleField& field() { return *main->field(); }

    bool hasEnded() const { return main->endCode() >= 0; }
    bool isOpen() { return !hasEnded() && field().weCanMove; } // waits for the player

    std::vector<Move> moves();  // row by row, to the right before down
    void make(const Move& move); // with a finger: press and swipe
    // A player who takes what serves the targets best, as far as the first match shows it. False when there is no move.
    bool makeGoodMove();

    std::string picture();       // eight lines of eight prime codes; 0 no piece, - no cell
    std::string cellPicture();   // overlay codes
    std::string groundPicture(); // ground codes
    std::string status();

private:
    int worth(const Move& move);
    template <class Code>
    std::string pictureOf(Code code);
};

} // namespace hollyfen
