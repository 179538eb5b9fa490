#pragma once

#include "games/bubble/BubbleField.h"
#include "games/bubble/BubbleMain.h"
#include "runtime/SteppedApp.h"
#include "ui/panels/CounterPanel.h"

#include <string>
#include <vector>

namespace hollyfen {

// A level from a picture, played on stepped time without drawing.
//
// The picture is eight lines of eight prime codes, as the driver prints them: "-" is no cell, "." a piece of chance.
// `more` adds to the level's record or replaces what stands there: moveLimit, questRequirements, cellMap ...
class FieldBench {
public:
    explicit FieldBench(const std::string& pieces, const rt::Value& more = {});
    ~FieldBench();

    // The player's finger: presses a piece and swipes it.
    void swipe(int column, int row, int dirX, int dirY);
    void press(int column, int row);
    // Until the field takes input again or the level has ended; the frames that it took. Fails after 20 seconds.
    int settle();
    void run(double seconds);
    // One step of the field's own, when it is quiet: remove a piece and let the rest fall, for example.
    void removeAndFall(int column, int row);

    BubbleField& field() { return *level->field(); }
    BubbleCell& cell(int column, int row) { return field().cellAt(column, row); }
    int type(int column, int row) { return cell(column, row).ball() ? cell(column, row).ball()->type : 0; }
    int subtype(int column, int row) { return cell(column, row).ball() ? cell(column, row).ball()->getSubType() : -1; }
    std::string picture();    // prime codes, as the constructor takes them
    int count(int key) const; // of a target
    int count(const std::string& key) const;

    struct Line {
        int frame;
        std::string text;
    };
    std::vector<Line> log; // what the engine did, see BubbleLog
    std::vector<std::string> logged(const std::string& start) const;
    int frame = 0;

    std::shared_ptr<BubbleMain> level;
    CounterPanel counters;

private:
    void step();
};

rt::Value mapOf(const std::string& numbers); // eight lines of eight numbers as a level map; "-" and "." are 0

} // namespace hollyfen
