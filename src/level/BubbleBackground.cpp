#include "level/BubbleBackground.h"

#include "data/CellGroundType.h"
#include "data/FieldMeasures.h"
#include "runtime/anim/Timers.h"

#include <cstdlib>

namespace hollyfen {

namespace {

constexpr int fieldSize = FieldMeasures::FIELD_SIZE;
constexpr double cellSize = FieldMeasures::CELL_SIZE;

constexpr int waveCentre = 5; // index of the row and of the column that flash first
constexpr int waveDelayFactor = 7;
constexpr double blinkAlphas[] = {0.4, 0.8, 0.4};
constexpr int blinkIntervalMilliseconds = 70;

rt::Weak<BubbleBackground>& currentBackground() {
    static rt::Weak<BubbleBackground> background;
    return background;
}

} // namespace

BubbleBackground* BubbleBackground::instance() { return currentBackground().get(); }
void BubbleBackground::onCreated() { currentBackground() = this; }

// Lets each cell flash once: first the row and the column `waveCentre`, and last the corners of the field.
void BubbleBackground::doLightAnim2() {
    for (int row = 0; row < fieldSize; ++row) {
        for (int column = 0; column < fieldSize; ++column) {
            if (groundMap_[std::size_t(row)][std::size_t(column)] == CellGroundType::CLOSE) continue;
            const int columnDistance = std::abs(column - waveCentre), rowDistance = std::abs(row - waveCentre);
            const int delayMilliseconds = waveDelayFactor * columnDistance * rowDistance;
            rt::timers().afterMilliseconds(delayMilliseconds, this,
                                           [this, column, row] { addBlinkingSquare(column * cellSize, row * cellSize); });
        }
    }
}

// The square becomes brighter, darker again, and then disappears.
void BubbleBackground::addBlinkingSquare(double x, double y) {
    rt::Quad* const square = add(rt::make<rt::Quad>(cellSize, cellSize)).get();
    square->setPosition(x, y);
    square->setAlpha(blinkAlphas[0]);
    for (std::size_t i = 1; i < std::size(blinkAlphas); ++i)
        rt::timers().afterMilliseconds(double(i) * blinkIntervalMilliseconds, square,
                                       [square, i] { square->setAlpha(blinkAlphas[i]); });
    rt::timers().afterMilliseconds(std::size(blinkAlphas) * blinkIntervalMilliseconds, square, [square] { square->dispose(); });
}

} // namespace hollyfen
