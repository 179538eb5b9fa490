#include "src/FieldBench.h"

#include "anim/Timers.h"
#include "display/Stage.h"
#include "games/bubble/BubbleAnimator.h"
#include "games/bubble/BubbleLog.h"
#include "games/bubble/balls/BaseBall.h"
#include "ui/panels/GamePanel.h"
#include "vo/BallPrimeType.h"

#include <sstream>

namespace hollyfen {

namespace {

constexpr int longestTurn = 20 * 60; // frames

rt::Value mapWith(const std::string& picture, int (*codeOf)(const std::string&)) {
    std::istringstream tokens(picture);
    rt::Value rows = rt::Value::list();
    for (int row = 0; row < 8; ++row) {
        rt::Value line = rt::Value::list();
        for (int column = 0; column < 8; ++column) {
            std::string token;
            tokens >> token;
            line.push(codeOf(token));
        }
        rows.push(line);
    }
    return rows;
}

} // namespace

rt::Value mapOf(const std::string& numbers) {
    return mapWith(numbers, [](const std::string& token) { return std::atoi(token.c_str()); });
}

FieldBench::FieldBench(const std::string& pieces, const rt::Value& more) {
    rt::Value record = rt::Value::record({
        {"id", 2},
        {"type", "move"},
        {"moveLimit", 20},
        {"scoreTargets", rt::Value::list({50, 100, 150})},
        {"questRequirements", rt::Value::record({{"4", 5}})},
        {"elementsChances", rt::Value::record({{"1", 1}, {"2", 1}, {"3", 1}, {"4", 1}, {"5", 1}, {"6", 1}})},
        {"groundMap", mapWith(pieces, [](const std::string& token) { return int(token != "-"); })},
        {"cellMap", mapOf("")},
        {"crysMap", mapOf(pieces)},
    });
    for (const auto& [key, value] : more.members()) record.set(key, value);
    BubbleLog::watcher = [this](const std::string& text) { log.push_back({frame, text}); };
    GamePanel::stopGame = false;
    level = rt::make<BubbleMain>(rt::Value::record({{"level", record}}));
    rt::stage().content().add(level);
    counters.createCounterPanel();
    level->init();
    level->showGameTypeMessage();
    log.clear();
}

FieldBench::~FieldBench() {
    level->dispose();
    counters.destructor();
    BubbleLog::watcher = nullptr;
}

void FieldBench::press(int column, int row) {
    ++field().downCounter;
    field().click(*cell(column, row).ball());
}

void FieldBench::swipe(int column, int row, int dirX, int dirY) {
    press(column, row);
    field().click(*cell(column, row).ball(), true, dirX, dirY);
}

void FieldBench::step() {
    ++frame;
    rt::app().step();
}

void FieldBench::run(double seconds) {
    for (int i = 0; i < int(seconds * 60); ++i) step();
}

int FieldBench::settle() {
    const int start = frame;
    while (!field().weCanMove && level->endCode() < 0) {
        step();
        if (frame - start < longestTurn) continue;
        ADD_FAILURE() << "The field stays locked:\n" << picture() << BubbleAnimator::getDump();
        break;
    }
    return frame - start;
}

void FieldBench::removeAndFall(int column, int row) {
    cell(column, row).ball()->dispose();
    cell(column, row).setBall(nullptr);
    field().lockField();
    field().fullDown();
}

std::string FieldBench::picture() {
    std::string text;
    for (int row = 0; row < 8; ++row) {
        for (int column = 0; column < 8; ++column) {
            const BallPtr& ball = cell(column, row).ball();
            const int code = ball ? BallPrimeType::fromComplex(ball->type, ball->getSubType()).prime : 0;
            text += (column ? " " : "") + (cell(column, row).isClosed() ? "-" : std::to_string(code));
        }
        text += "\n";
    }
    return text;
}

int FieldBench::count(const std::string& key) const {
    for (const RequiredItemVO& item : counters.elements)
        if (item.key == key) return item.count;
    return -1;
}
int FieldBench::count(int key) const { return count(std::to_string(key)); }

std::vector<std::string> FieldBench::logged(const std::string& start) const {
    std::vector<std::string> lines;
    for (const Line& line : log)
        if (line.text.starts_with(start)) lines.push_back(line.text);
    return lines;
}

} // namespace hollyfen
