#pragma once

#include "level/balls/BaseBall.h"
#include "play/PlayedLevel.h"

#include <string>
#include <vector>

namespace hollyfen {

// Creates a level record from a text picture: eight rows with eight piece codes each, as the driver's command `field` prints
// them. "-" is a missing cell, "." a random piece. `more` adds or replaces members of the record: moveLimit, questRequirements,
// cellMap ...
rt::Value levelRecord(const std::string& pieces, const rt::Value& more = {});

// Plays a level in stepped time without drawing. The test must start the runtime (SteppedApp).
class FieldBench : public PlayedLevel {
public:
    explicit FieldBench(const std::string& pieces, const rt::Value& more = {}) : FieldBench(levelRecord(pieces, more)) {}
    explicit FieldBench(const rt::Value& record);
    ~FieldBench();

    void press(int column, int row);
    void swipe(int column, int row, int dirX, int dirY);
    void run(double seconds);
    // Runs until the field accepts input or the level has ended. Returns the number of frames. The test fails if the field stays
    // locked for longer than a turn may take.
    int settle();
    void removeAndFall(int column, int row); // removes a piece and lets the others fall

    BubbleCell& cell(int column, int row) { return field().cellAt(column, row); }
    int type(int column, int row) { return cell(column, row).ball() ? cell(column, row).ball()->type : 0; }
    int subtype(int column, int row) { return cell(column, row).ball() ? cell(column, row).ball()->getSubType() : -1; }
    int count(const std::string& key) const; // how much of this target is collected; -1: the level has no such target

    struct Line {
        int frame;
        std::string text;
    };
    std::vector<Line> log; // what the engine did, see BubbleLog
    std::vector<std::string> logged(const std::string& start) const;
    int frame = 0;
};

rt::Value mapOf(const std::string& numbers); // converts eight rows of eight numbers to a level map; other words become 0

} // namespace hollyfen
