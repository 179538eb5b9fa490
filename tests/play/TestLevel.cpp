#include "play/TestLevel.h"
#include "play/Pictures.h"

#include "level/BubbleLog.h"
#include "level/balls/BaseBall.h"
#include "level/field/BubbleAnimator.h"
#include "runtime/app/App.h"

#include <algorithm>
#include <cmath>
#include <gtest/gtest.h>
#include <iterator>
#include <sstream>
#include <vector>

namespace hollyfen {

namespace {

constexpr std::size_t fieldSize = 8;

// Replaces the codes at (column, row) and at the following places. `step` is the distance to the next place, where 1 is the next
// cell to the right.
std::string replaceCodes(const std::string& picture, int column, int row, std::size_t step, const std::string& newCodes) {
    std::istringstream oldText(picture), newText(newCodes);
    std::vector<std::string> codes{std::istream_iterator<std::string>(oldText), {}};
    std::size_t index = std::size_t(row) * fieldSize + std::size_t(column);
    for (std::string code; newText >> code; index += step) codes.at(index) = code;
    std::string result;
    for (std::size_t i = 0; i < codes.size(); ++i) {
        const bool isEndOfRow = i % fieldSize == fieldSize - 1;
        result += codes[i] + (isEndOfRow ? "\n" : " ");
    }
    return result;
}

template <class Code>
rt::Value createGridWith(const std::string& picture, Code codeOf) {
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

std::string replaceInRow(std::string picture, int column, int row, const std::string& codes) {
    return replaceCodes(picture, column, row, 1, codes);
}
std::string replaceInColumn(std::string picture, int column, int row, const std::string& codes) {
    return replaceCodes(picture, column, row, fieldSize, codes);
}

rt::Value createGrid(const std::string& numbers) {
    return createGridWith(numbers, [](const std::string& token) { return std::atoi(token.c_str()); });
}

rt::Value levelRecord(const std::string& pieces, const rt::Value& more) {
    rt::Value record = rt::Value::record({
        {"id", 2},
        {"type", "move"},
        {"moveLimit", 20},
        {"scoreTargets", rt::Value::list({50, 100, 150})},
        {"questRequirements", rt::Value::record({{"4", 5}})},
        {"elementsChances", rt::Value::record({{"1", 1}, {"2", 1}, {"3", 1}, {"4", 1}, {"5", 1}, {"6", 1}})},
        {"groundMap", createGridWith(pieces, [](const std::string& token) { return int(token != "-"); })},
        {"cellMap", createGrid("")},
        {"crysMap", createGrid(pieces)},
    });
    for (const auto& [key, value] : more.members()) record.set(key, value);
    return record;
}

TestLevel::TestLevel(const rt::Value& record) : PlayedLevel(record) {
    BubbleLog::logLineListener = [this](const std::string& text) { log.push_back({frame, text}); };
}
TestLevel::~TestLevel() { BubbleLog::logLineListener = nullptr; }

void TestLevel::press(int column, int row) { field().click(*cell(column, row).ball()); }

void TestLevel::swipe(int column, int row, int dirX, int dirY) {
    press(column, row);
    constexpr bool swiped = true;
    field().click(*cell(column, row).ball(), swiped, dirX, dirY);
}

void TestLevel::run(double seconds) {
    const int end = frame + int(std::lround(seconds * 60));
    for (; frame < end; ++frame) rt::app().step();
}

int TestLevel::runUntilReady() {
    const int start = frame;
    while (!isOpen() && !hasEnded()) {
        run(1 / 60.0);
        if (frame - start < maxTurnSeconds() * 60) continue;
        constexpr std::size_t maxLines = 40;
        std::string lastLines;
        for (std::size_t i = log.size() - std::min(log.size(), maxLines); i < log.size(); ++i)
            lastLines += fmt::format("{:6} {}\n", log[i].frame, log[i].text);
        ADD_FAILURE() << "The field stays locked for too long:\n"
                      << pieceCodes() << obstacleCodes() << BubbleAnimator::getDump() << "\n"
                      << lastLines;
        break;
    }
    return frame - start;
}

void TestLevel::removePieceAndRefill(int column, int row) {
    cell(column, row).ball()->dispose();
    cell(column, row).setBall(nullptr);
    field().lockField();
    field().fullDown();
}

int TestLevel::collectedCount(const std::string& key) const {
    for (const RequiredItemVO& item : levelTargets().requiredItems())
        if (item.key == key) return item.collectedCount;
    return -1;
}

std::vector<std::string> TestLevel::loggedLines(const std::string& start) const {
    std::vector<std::string> lines;
    for (const LogLine& line : log)
        if (line.text.starts_with(start)) lines.push_back(line.text);
    return lines;
}

} // namespace hollyfen
