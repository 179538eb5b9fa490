#include "play/PlayedLevel.h"

#include "Project.h"
#include "app/Display.h"
#include "assets/Res.h"
#include "data/BallPrimeType.h"
#include "drive/Driver.h"
#include "level/balls/storages/CauldronBall.h"
#include "level/dialogs/LevelFailedLastChanceDialog.h"
#include "level/dialogs/LevelInfoDialog.h"
#include "level/dialogs/RetryLevelDialog.h"
#include "level/dialogs/StartLevelOnTime.h"
#include "level/dialogs/boss/BossLevelFailedLastChanceDialog.h"
#include "level/dialogs/boss/NoMoreCombinationsBossDialog.h"
#include "level/field/BubbleCombinationAlt.h"
#include "play/MoveJudge.h"
#include "runtime/data/Json.h"
#include "runtime/data/Random.h"
#include "runtime/display/Stage.h"
#include "runtime/store/Files.h"
#include "server/Connection.h"
#include "toolkit/windows/LevelLoadingPanel.h"
#include "tutorial/HelperHF.h"

#include <algorithm>
#include <cmath>
#include <fmt/format.h>
#include <fstream>

namespace hollyfen {

namespace {
constexpr int fieldSize = FieldMeasures::FIELD_SIZE;

template <class Code>
std::string codesText(const BubbleField& field, Code code) {
    std::string text;
    for (int row = 0; row < fieldSize; ++row) {
        for (int column = 0; column < fieldSize; ++column) text += (column ? " " : "") + code(field.cellAt(column, row));
        text += "\n";
    }
    return text;
}

bool isPartOfMatch(const CellGrid& cells, int column, int row) {
    constexpr int lineLength = 3;
    const BubbleCombinationPattern& horizontalLine = BubbleCombinationAlt::PATTERNS[0];
    const BubbleCombinationPattern& verticalLine = BubbleCombinationAlt::PATTERNS[1];
    // The piece can be the first, second or third piece of a line.
    for (int index = 0; index < lineLength; ++index) {
        const int x = column - index, y = row - index;
        const bool fitsAcross = x >= 0 && x + lineLength <= fieldSize, fitsDown = y >= 0 && y + lineLength <= fieldSize;
        if (fitsAcross && BubbleCombinationAlt::matches(horizontalLine, cells, x, row)) return true;
        if (fitsDown && BubbleCombinationAlt::matches(verticalLine, cells, column, y)) return true;
    }
    return false;
}

constexpr double overlookedShare = 0.25; // the share of possible moves that the simulated player overlooks

// Returns a random number generator for the simulated player. Using the game's own generator would change which new pieces fall
// into the field.
rt::Random createRandom(const LevelPlayer& player) { return rt::Random(std::hash<std::string>{}(player.pieceCodes())); }

// While a lesson is about to appear, this flag is true and the field ignores touches.
bool isLessonAboutToAppear() { return HelperHF::noNoGodPleasesNoNoooooClick; }

// Does what the current step of a lesson asks for. Returns true if a lesson is on the screen or about to appear.
bool followLesson(const LevelPlayer& player) {
    if (isLessonAboutToAppear()) return true;
    if (!HelperHF::onScreen) return false;
    const std::vector<LevelPlayer::Move> allowed = player.movesAllowedByLesson();
    if (allowed.empty())
        HelperHF::animateHide(); // this step asks for no move, so close it
    else
        player.makeMove(allowed.front());
    return true;
}

std::string packedLevelsJson() { return rt::programFiles().read("data/levels.json").value_or("{}"); }

constexpr double frameSeconds = 1 / 60.0;
constexpr double maxStartSeconds = 10;    // seconds that a level may take to open
constexpr double resultsDelaySeconds = 2; // seconds from the end of the loading screen until the results are certainly shown

// After a level has ended, the game opens the map and shows the results. Waits until this has happened. Otherwise, the map would
// replace the level that the caller wants to open next.
void waitForResults(drive::Driver& driver) {
    double secondsSinceLoading = 0;
    for (double waited = 0; secondsSinceLoading < resultsDelaySeconds && waited < maxStartSeconds; waited += frameSeconds) {
        driver.run(frameSeconds);
        secondsSinceLoading = LevelLoadingPanel::onScreen ? 0 : secondsSinceLoading + frameSeconds;
    }
}

// Closes all windows, because an open window would cover the new level.
void closeWindows() {
    Dialog::clearQueue();
    for (const auto open = Dialog::createdDialogs(); const auto& window : open) window->destruct();
}

} // namespace

bool LevelPlayer::hasLevel() {
    const BubbleMain* level = BubbleMain::getInstance();
    return level && level->field();
}

std::vector<LevelPlayer::Move> LevelPlayer::possibleMoves() const {
    std::vector<Move> found;
    CellGrid cells = field().cloneFieldCells();
    for (int row = 0; row < fieldSize; ++row) {
        for (int column = 0; column < fieldSize; ++column) {
            for (const bool down : {false, true}) {
                const Move move{column, row, down};
                if (move.otherColumn() == fieldSize || move.otherRow() == fieldSize) continue;
                BubbleCell*& from = cells[std::size_t(row)][std::size_t(column)];
                BubbleCell*& to = cells[std::size_t(move.otherRow())][std::size_t(move.otherColumn())];
                if (!from->isEnabledForMove() || !to->isEnabledForMove()) continue;
                std::swap(from, to); // try the move in the copy of the field
                if (isPartOfMatch(cells, column, row) || isPartOfMatch(cells, move.otherColumn(), move.otherRow()))
                    found.push_back(move);
                std::swap(from, to);
            }
        }
    }
    return found;
}

std::vector<LevelPlayer::Move> LevelPlayer::movesAllowedByLesson() const {
    std::vector<Move> allowed = possibleMoves();
    std::erase_if(allowed, [](const Move& move) {
        return !HelperHF::canMoveTo(move.column, move.row) || !HelperHF::canMoveTo(move.otherColumn(), move.otherRow());
    });
    return allowed;
}

void LevelPlayer::makeMove(const Move& move) const {
    BaseBall& piece = *field().getBallByPosition(move.column, move.row);
    constexpr bool swiped = true;
    field().click(piece);
    field().click(piece, swiped, move.otherColumn() - move.column, move.otherRow() - move.row);
}

void LevelPlayer::tap(int column, int row) const {
    const rt::Point at = field().toGlobal(field().cellAt(column, row).getCenterPoint());
    for (const auto phase : {rt::TouchPhase::Began, rt::TouchPhase::Ended}) rt::stage().touch(1, phase, at);
}

// Pours the potion on the most dangerous cherry bomb or bug, or near the centre of the field if there is none.
bool LevelPlayer::pourPotion() const {
    for (const BubbleCell* place : field().getCellsWithBallsOfType(BallType::CAULDRON)) {
        auto& cauldron = static_cast<CauldronBall&>(*place->ball());
        if (!cauldron.isReadyToUse()) continue;
        field().click(cauldron);
        if (!field().isCauldronJugActive) continue;
        const auto cells = field().getEffectTargetCandidates(BubbleCell::isVulnerableToCauldronPotion);
        const auto rating = [this](const BubbleCell* cell) {
            constexpr double middle = (fieldSize - 1) / 2.0;
            const double distanceToCentre = std::hypot(cell->x - middle, cell->y - middle);
            return MoveJudge::urgency(field(), *cell->ball(), cell->pos()) - distanceToCentre / fieldSize;
        };
        const BubbleCell& target = **std::ranges::max_element(cells, {}, rating);
        tap(target.x, target.y);
        return true;
    }
    return false;
}

bool LevelPlayer::makeGoodMove() const {
    if (pourPotion() || followLesson(*this)) return true;
    std::vector<Move> possible = possibleMoves();
    if (possible.empty()) return false;
    rt::Random chance = createRandom(*this);
    chance.shuffle(possible);
    const Move* best = nullptr;
    double bestRating = 0;
    for (const Move& move : possible) {
        const double rating = MoveJudge(field(), move).rating();
        const bool isNoticed = !chance.chance(overlookedShare) || rating >= MoveJudge::URGENT_RATING;
        const bool isBetter = !best || (isNoticed && rating > bestRating);
        if (!isBetter) continue;
        best = &move;
        bestRating = rating;
    }
    makeMove(*best);
    return true;
}

bool LevelPlayer::makeRandomMove() const {
    if (pourPotion() || followLesson(*this)) return true;
    const std::vector<Move> possible = possibleMoves();
    if (!possible.empty()) makeMove(possible[std::size_t(createRandom(*this).integerBelow(int(possible.size())))]);
    return !possible.empty();
}

std::string LevelPlayer::pieceCodes() const {
    return codesText(field(), [](const BubbleCell& cell) -> std::string {
        if (cell.isClosed()) return "-";
        const BallPtr& ball = cell.ball();
        return ball ? std::to_string(BallPrimeType::fromComplex(ball->type, ball->getSubType()).pieceCode) : "0";
    });
}

std::string LevelPlayer::obstacleCodes() const {
    return codesText(field(), [](const BubbleCell& cell) { return std::to_string(cell.getCellType()); });
}

std::string LevelPlayer::groundCodes() const {
    return codesText(field(), [](const BubbleCell& cell) { return std::to_string(cell.getGroundType()); });
}

void LevelPlayer::skipIntro() const {
    if (!StartLevelOnTime::existingInstance()) return;
    StartLevelOnTime::existingInstance()->destruct();
    level().startCountdown();
}

std::string LevelPlayer::statusText() const {
    const Game& game = *level().gameState;
    const bool timed = game.type == Game::ON_TIME;
    std::string text = fmt::format("{} left {}\nscore {}\n", timed ? "seconds" : "moves",
                                   timed ? game.timeLeft() : game.movesLeft(), game.score);
    for (const RequiredItemVO& item : levelTargets().requiredItems())
        text += fmt::format("target {} {}/{}\n", item.key, item.collectedCount, item.requiredCount);
    if (hasEnded()) return text + fmt::format("end code {}\n", level().outcome());
    return text + (isOpen() ? "open\n" : "busy\n");
}

PlayedLevel::PlayedLevel(const rt::Value& record) {
    main = rt::make<BubbleMain>(rt::Value::record({{"level", record}}));
    rt::stage().content().add(main);
    // The retry dialog of the previous level may open after the new level has started. If so, close the dialog.
    main->on(rt::DisplayObject::FRAME, main.get(), [] {
        if (RetryLevelDialog::hasInstance()) RetryLevelDialog::getInstance().destruct();
    });
    counters.createCounterPanel();
    main->init();
    main->showGameTypeMessage();
    skipIntro();
}

PlayedLevel::~PlayedLevel() {
    // Close the windows in which the player can buy another chance after a lost level, because they would block the windows of
    // the next level.
    for (Dialog* const offer : std::initializer_list<Dialog*>{LevelFailedLastChanceDialog::existingInstance(),
                                                              BossLevelFailedLastChanceDialog::existingInstance(),
                                                              NoMoreCombinationsBossDialog::existingInstance()})
        if (offer) offer->destruct();
    main->dispose();
    counters.removeCounters();
}

void openLevelOnScreen(drive::Driver& driver, const rt::Value& record) {
    const LevelPlayer player;
    if (player.hasEnded()) waitForResults(driver);
    closeWindows();
    Display::getInstance().hideMainGame();
    LevelInfoDialog::setLevelData(record); // the button "Try again" starts this level
    Connection::levelData = record;
    Display::switchScreen(Display::GAME_SCREEN, {.level = record, .amulets = rt::Value::record()});
    for (double waited = 0; !player.hasLevel() || !player.level().canEscapeGame; waited += frameSeconds) {
        if (waited > maxStartSeconds) throw drive::ActionError("the level has not opened");
        driver.run(frameSeconds);
    }
    player.skipIntro();
}

rt::Value fixtureLevel(const std::string& name) {
    std::ifstream file(PROJECT_FOLDER + "/tests/fixtures/levels/" + name + ".json");
    return rt::json::parse(std::string(std::istreambuf_iterator<char>(file), {})).value();
}

std::vector<int> levelNumbers() {
    const rt::Value levels = rt::json::parse(packedLevelsJson()).value_or(rt::Value());
    std::vector<int> numbers;
    for (const auto& [number, level] : levels.members()) numbers.push_back(std::stoi(number));
    return numbers;
}

rt::Value levelRecord(int number) {
    if (Res::levels.empty()) Res::levels = packedLevelsJson();
    rt::Value record = Game::getLevelById(number).copy();
    record.set("id", number);
    return record;
}

} // namespace hollyfen
