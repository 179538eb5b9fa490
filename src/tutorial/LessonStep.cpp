#include "tutorial/LessonStep.h"

#include "data/ShopListItems.h"
#include "data/UserBoosters.h"
#include "level/balls/storages/CauldronBall.h"
#include "level/field/BubbleField.h"
#include "level/hud/GamePanel.h"

#include <algorithm>

namespace hollyfen {

namespace {

constexpr int fieldSize = BubbleField::FIELD_SIZE;
constexpr int levelAboutRowBooster = 5, highlightedRow = 3;
constexpr int levelThatAllowsAnyMove = 35;

struct PanelPart {
    std::string_view name;
    rt::DisplayObject* (*findObject)();
};
constexpr PanelPart panelParts[] = {{"panel_moves", GamePanel::returnMovePanel},
                                    {"vegetable_bg", GamePanel::returnVegetablesBg},
                                    {"vegetable_first", GamePanel::returnVegetableFirst},
                                    {"vegetable_two", GamePanel::returnVegetableTwo}};

const PanelPart* findPanelPart(std::string_view element) {
    const auto part = std::ranges::find(panelParts, element, &PanelPart::name);
    return part == std::end(panelParts) ? nullptr : part;
}

// Two boosters have different names in the levels' data.
std::string_view boosterNameOf(std::string_view element) {
    if (element == "cat_chubby") return "cat";
    if (element == "plus1bonus") return "plus1";
    return element;
}

bool isMovable(int code) { return code == LessonStep::HINT_CELL_ACTIVE || code == LessonStep::HINT_CELL_ACTIVE_SUGGEST; }
bool isShaking(int code) { return code == LessonStep::HINT_CELL_PASSIVE_SUGGEST || code == LessonStep::HINT_CELL_ACTIVE_SUGGEST; }

bool marksAnyCell(const LevelData::TileMap& cellMap) {
    const auto isMarked = [](int code) { return code > 0; };
    return std::ranges::any_of(cellMap, [&](const auto& row) { return std::ranges::any_of(row, isMarked); });
}

struct Swap {
    BubblePosition cell, neighbour;
};

// In a step of a lesson, the player may only move certain pieces. Returns all swaps of two neighbouring pieces that the step
// allows.
std::vector<Swap> allowedSwaps(const LessonStep& step) {
    std::vector<Swap> swaps;
    for (int row = 0; row < fieldSize; ++row) {
        for (int column = 0; column < fieldSize; ++column) {
            if (!step.allowsMove(column, row)) continue;
            // Check only the neighbours on the right and below. So each pair is found only once.
            if (step.allowsMove(column + 1, row)) swaps.push_back({{column, row}, {column + 1, row}});
            if (step.allowsMove(column, row + 1)) swaps.push_back({{column, row}, {column, row + 1}});
        }
    }
    return swaps;
}

bool makesMatch(const Swap& swap, const BubbleField& field) {
    CellGrid cells = field.cloneFieldCells();
    BubbleCell*& one = cells[swap.cell.y][swap.cell.x];
    BubbleCell*& other = cells[swap.neighbour.y][swap.neighbour.x];
    if (!one->isEnabledForMove() || !other->isEnabledForMove()) return false;
    std::swap(one, other);
    return BubbleSuggest::hasCombinations(cells);
}

bool hasUsableCauldron(const BubbleCell& cell) {
    const auto* const part = dynamic_cast<const StorageBallPart*>(cell.ball().get());
    const auto* const cauldron = part ? dynamic_cast<const CauldronBall*>(part->storageBall.get()) : nullptr;
    return cauldron && cauldron->isReadyToUse() && cauldron->hasCellToPourOn();
}

} // namespace

rt::Rect LessonStep::Cell::areaInField() const {
    constexpr double side = BubbleCell::CELL_SIZE;
    return {column * side, row * side, side, side};
}

// A level can begin with a lesson of several steps, in which a cook explains something new. Reads one of these steps from the
// level's data. `number`: the number of the step, from 1.
LessonStep::LessonStep(const BubbleField& field, int number) : field_(&field) {
    const Game& level = field.gameData;
    const auto index = std::size_t(number - 1);
    textKey = level.lessonTexts[index].value_or(""); // the text that the cook says
    panelElements = level.helper_elementsGUI[index]; // the highlighted parts of the panel beside the field
    cornerForCook = level.helper_cat[index];         // the corner in which the cook stands

    // The cell map tells which cells the step highlights, and which pieces the player can move.
    const auto& cellMap = level.lessonHighlightMaps[index];
    cellMap_ = cellMap ? &*cellMap : nullptr; // null: the player can move all pieces

    addHighlightedCells(); // fills the list `cells`
}

bool LessonStep::acceptsAnyMove() const {
    const bool canMoveAlmostAnyPiece = field_->gameData.level == levelThatAllowsAnyMove;
    return !cellMap_ || canMoveAlmostAnyPiece;
}

// Fills the list `cells` with the cells that the step highlights.
void LessonStep::addHighlightedCells() {
    if (acceptsAnyMove()) return; // the player can make any move, so no cells are highlighted

    const bool explainsRowBooster = field_->gameData.level == levelAboutRowBooster; // this booster clears a whole row
    if (explainsRowBooster)
        cells = piecesOfRow(*field_, highlightedRow);
    else
        addMarkedCells(); // the cells that the level's data marks for this step
}

// Finds the cells that this step of a lesson highlights, and the pieces that shake to show the right move. `cellMap_` comes from
// the level's data, and contains one of the HINT_CELL constants for each cell.
void LessonStep::addMarkedCells() {
    for (int row = 0; row < fieldSize; ++row) {
        for (int column = 0; column < fieldSize; ++column) {
            const int code = (*cellMap_)[std::size_t(row)][std::size_t(column)];

            // Highlight the cell, unless there is nothing in it. `isTouchable` means that the player can touch its piece.
            const BubbleCell& cell = field_->cellAt(column, row);
            const bool isEmpty = !cell.ball() && !cell.cellView();
            if (code != HINT_CELL_NONE && !isEmpty)
                cells.push_back({.column = column, .row = row, .isTouchable = isMovable(code)});

            if (isShaking(code)) shakingPieces.emplace_back(row, column); // BubbleField::forceSuggest() expects the row first
        }
    }
}

// A level can begin with a lesson, which consists of up to four steps. Returns the number of these steps, or 0 if the level has
// no lesson.
int LessonStep::countSteps(const BubbleField& field) {
    // A lesson always has a map with the cells that its first step highlights.
    const Game& level = field.gameData;
    const bool hasLesson = level.lessonHighlightMaps[0].has_value();
    if (!hasLesson) return 0;

    // The first step always counts, even if it highlights no cells, because it may explain a booster. The other steps only count
    // if they have a text or highlight a cell.
    int steps = 1;
    for (std::size_t i = 1; i < LevelData::MAX_LESSON_STEPS; ++i) {
        const bool marksCells = level.lessonHighlightMaps[i] && marksAnyCell(*level.lessonHighlightMaps[i]);
        const bool hasStep = level.lessonTexts[i] || marksCells;
        if (hasStep) ++steps;
    }
    return steps;
}

std::vector<LessonStep::Cell> LessonStep::piecesOfRow(const BubbleField& field, int row) {
    std::vector<Cell> pieces;
    for (int column = 0; column < fieldSize; ++column)
        if (field.getBallByPosition(column, row)) pieces.push_back({.column = column, .row = row, .isTouchable = false});
    return pieces;
}

rt::DisplayObject* LessonStep::findElement(const std::string& element) {
    const PanelPart* const part = findPanelPart(element);
    return part ? part->findObject() : GamePanel::returnBooster(boosterNameOf(element));
}

bool LessonStep::isBooster(const std::string& element) { return !findPanelPart(element) && findElement(element); }

bool LessonStep::allowsMove(int column, int row) const {
    if (!cellMap_) return true;
    return column >= 0 && column < fieldSize && row >= 0 && row < fieldSize &&
           isMovable((*cellMap_)[std::size_t(row)][std::size_t(column)]);
}

bool LessonStep::hasTouchableCell() const { return std::ranges::any_of(cells, &Cell::isTouchable); }

bool LessonStep::lacksBooster() const {
    return std::ranges::any_of(panelElements, [](const std::string& element) {
        const auto booster = ShopListItems::getInstance().getBoosterByName(boosterNameOf(element));
        return isBooster(element) && (!booster || UserBoosters::getCountById(booster->numericId()) < 1);
    });
}

// Returns what the player must do to end this step of the lesson. `FollowInstructions` means that they must do what the step
// explains. `Tap` means that they can tap anywhere on the screen.
LessonStep::PlayerTask LessonStep::playerTask() const {
    // If the step highlights a booster, the player must use the booster.
    if (std::ranges::any_of(panelElements, isBooster)) return PlayerTask::FollowInstructions;

    // If the player can move all pieces, any move or a tap ends the step.
    if (acceptsAnyMove()) return PlayerTask::MoveOrTap;

    // If the step highlights a full cauldron, the player must pour its potion on a cell.
    const auto isActiveCauldron = [this](const Cell& cell) {
        return cell.isTouchable && hasUsableCauldron(field_->cellAt(cell.column, cell.row));
    };
    if (std::ranges::any_of(cells, isActiveCauldron)) return PlayerTask::FollowInstructions;

    // If the step allows no swap, it only explains something.
    const std::vector<Swap> swaps = allowedSwaps(*this);
    if (swaps.empty()) return PlayerTask::Tap;

    // Otherwise, the player must swap two pieces. If no allowed swap makes a match, the step is impossible, and HelperHF skips
    // it.
    const bool canPlayerSwap = std::ranges::any_of(swaps, [this](const Swap& swap) { return makesMatch(swap, *field_); });
    return canPlayerSwap ? PlayerTask::FollowInstructions : PlayerTask::Impossible;
}

} // namespace hollyfen
