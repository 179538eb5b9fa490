#pragma once

#include "level/balls/BaseBall.h"
#include "play/PlayedLevel.h"

#include <string>
#include <vector>

namespace hollyfen {

// The record of a level from a picture: eight lines of eight prime codes, as the driver prints them: "-" is no cell, "." a piece
// of chance. `more` adds to the record or replaces what stands there: moveLimit, questRequirements, cellMap ...
rt::Value levelRecord(const std::string& pieces, const rt::Value& more = {});

// A level played on stepped time without drawing; the test brings the runtime (SteppedApp).
class FieldBench : public PlayedLevel {
public:
    explicit FieldBench(const std::string& pieces, const rt::Value& more = {}) : FieldBench(levelRecord(pieces, more)) {}
    explicit FieldBench(const rt::Value& record);
    ~FieldBench();

    void press(int column, int row);
    void swipe(int column, int row, int dirX, int dirY);
    void run(double seconds);
    int
    settle(); // until the field is open or the level has ended; the frames that it took. 20 seconds of a locked field are a fault
    void removeAndFall(int column, int row); // a piece vanishes and the rest falls

    BubbleCell& cell(int column, int row) { return field().cellAt(column, row); }
    int type(int column, int row) { return cell(column, row).ball() ? cell(column, row).ball()->type : 0; }
    int subtype(int column, int row) { return cell(column, row).ball() ? cell(column, row).ball()->getSubType() : -1; }
    int count(const std::string& key) const; // of a target; -1 when it is none

    struct Line {
        int frame;
        std::string text;
    };
    std::vector<Line> log; // what the engine did, see BubbleLog
    std::vector<std::string> logged(const std::string& start) const;
    int frame = 0;
};

rt::Value mapOf(const std::string& numbers); // eight lines of eight numbers as a level map; other signs are 0

} // namespace hollyfen
