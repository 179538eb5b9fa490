#include "level/BubbleBackground.h"

#include "data/CellGroundType.h"
#include "data/FieldMeasures.h"
#include "runtime/anim/Timers.h"

#include <cstdlib>

namespace hollyfen {

namespace {

constexpr int fieldSize = FieldMeasures::FIELD_SIZE;
constexpr double cellSize = FieldMeasures::CELL_SIZE;

constexpr int waveStart = 5; // index of the row and of the column that flash first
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

// Called when the player selects a booster. Lets a wave of light run over the field: each cell flashes once. All cells of one row
// and one column near the middle flash first. The cell in the upper left corner flashes last.
void BubbleBackground::doLightAnim2() {
    for (int row = 0; row < fieldSize; ++row) {
        for (int column = 0; column < fieldSize; ++column) {
            if (groundMap_[std::size_t(row)][std::size_t(column)] == CellGroundType::CLOSE) continue; // there is no cell here

            // For example, a cell that is 2 columns and 3 rows away from the start flashes after 7 * 2 * 3 = 42 milliseconds.
            const int columnDistance = std::abs(column - waveStart), rowDistance = std::abs(row - waveStart);
            const int delayMilliseconds = waveDelayFactor * columnDistance * rowDistance;
            rt::timers().afterMilliseconds(delayMilliseconds, this,
                                           [this, column, row] { addBlinkingSquare(column * cellSize, row * cellSize); });
        }
    }
}

// Lets one cell flash. `x` and `y` are the position of the cell. A white square becomes brighter, darker again, and then
// disappears.
void BubbleBackground::addBlinkingSquare(double x, double y) {
    // Add the square with its first brightness.
    rt::Quad* const square = add(rt::make<rt::Quad>(cellSize, cellSize)).get();
    square->setPosition(x, y);
    square->setAlpha(blinkAlphas[0]);

    // Change the brightness every 70 milliseconds.
    for (std::size_t i = 1; i < std::size(blinkAlphas); ++i)
        rt::timers().afterMilliseconds(double(i) * blinkIntervalMilliseconds, square,
                                       [square, i] { square->setAlpha(blinkAlphas[i]); });

    // Remove the square 70 milliseconds after the last change.
    rt::timers().afterMilliseconds(std::size(blinkAlphas) * blinkIntervalMilliseconds, square, [square] { square->dispose(); });
}

} // namespace hollyfen
