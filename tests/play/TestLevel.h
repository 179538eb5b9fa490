#pragma once

#include "level/balls/BaseBall.h"
#include "play/PlayedLevel.h"

#include <string>
#include <vector>

namespace hollyfen {

// Creates a level record from 8 lines of 8 piece codes, such as `fieldWithoutMatches`. "-" is a missing cell, and "." is a random
// piece. `more` contains further members of the record.
rt::Value levelRecord(const std::string& pieces, const rt::Value& more = {});

// A running level for tests of the field. The game's time only advances in run() and runUntilReady(). The test needs the fixture
// SteppedApp.
class TestLevel : public PlayedLevel {
public:
    explicit TestLevel(const std::string& pieces, const rt::Value& more = {}) : TestLevel(levelRecord(pieces, more)) {}
    explicit TestLevel(const rt::Value& record);
    ~TestLevel();

    void press(int column, int row);
    void swipe(int column, int row, int dirX, int dirY);
    void run(double seconds);
    // Runs the game until the field accepts input or the level has ended. Returns the number of frames. Fails the test after
    // maxTurnSeconds().
    int runUntilReady();
    void removePieceAndRefill(int column, int row); // removes a piece and lets the pieces above it fall

    BubbleCell& cell(int column, int row) { return field().cellAt(column, row); }
    int pieceType(int column, int row) { return cell(column, row).ball() ? cell(column, row).ball()->type : 0; }
    int pieceSubtype(int column, int row) { return cell(column, row).ball() ? cell(column, row).ball()->getSubType() : -1; }
    // Returns how many items are collected for this target, or -1 if the level has no such target.
    int collectedCount(const std::string& key) const;

    struct LogLine {
        int frame;
        std::string text;
    };
    std::vector<LogLine> log;                                             // all lines that the level has written to BubbleLog
    std::vector<std::string> loggedLines(const std::string& start) const; // returns the lines that begin with `start`
    int frame = 0;                                                        // number of frames since the start of the level
};

// Converts eight lines of eight numbers to a grid for a level record, such as `cellMap`. Words that are not numbers become 0.
rt::Value createGrid(const std::string& numbers);

} // namespace hollyfen
