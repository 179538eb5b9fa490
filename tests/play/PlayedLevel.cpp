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
#include "runtime/data/Json.h"
#include "runtime/data/Random.h"
#include "runtime/display/Stage.h"
#include "server/Connection.h"
#include "toolkit/windows/LevelLoadingPanel.h"

#include <algorithm>
#include <fstream>
#include <iterator>
#include <ranges>
#include <set>

namespace hollyfen {

namespace {
constexpr int size = FieldMeasures::FIELD_SIZE;

template <class Code>
std::string pictureOf(const BubbleField& field, Code code) {
    std::string text;
    for (int row = 0; row < size; ++row) {
        for (int column = 0; column < size; ++column) text += (column ? " " : "") + code(field.cellAt(column, row));
        text += "\n";
    }
    return text;
}

// A player without much practice overlooks most moves, and does not look ahead.
constexpr std::size_t movesSeen = 4;
constexpr double worthOfPiece = 0.1, worthOfGlass = 1.5, worthOfFlower = 2, worthOfPower = 3, worthOfWantedPower = 6;
constexpr double worthOfStep = 2, worthOfStored = 4; // of an ingredient towards the bottom; of a piece that a storage wants

bool isWanted(const std::string& key) {
    return std::ranges::any_of(levelTargets().elements(),
                               [&key](const RequiredItemVO& item) { return item.key == key && !item.isMet(); });
}

double worthOf(const BaseBall& ball) {
    double worth = worthOfPiece;
    if (isWanted(LevelTargets::getQuestBallKey(ball.type))) worth += 1 + ball.extraValueTotal();
    if (!ball.isSuper()) return worth;
    return worth + (isWanted(std::to_string(BallPrimeType::fromComplex(ball.type, ball.getSubType()).prime)) ? worthOfWantedPower
                                                                                                             : worthOfPower);
}

// What the piece at this place does for ingredients above it and storages beside it, if it goes.
double worthToOthers(const CellGrid& cells, BubblePosition at) {
    double worth = 0;
    for (std::uint32_t row = 0; row < at.y; ++row)
        if (const BallPtr& above = cells[row][at.x]->ball(); above && above->isIngredient())
            worth += isWanted(LevelTargets::getQuestBallKey(above->type)) ? worthOfStep : 0;
    for (const auto& [right, down] : {std::pair{-1, 0}, {1, 0}, {0, -1}, {0, 1}}) {
        const BubblePosition beside{at.x + std::uint32_t(right), at.y + std::uint32_t(down)};
        const auto part =
            beside.isValid() ? std::dynamic_pointer_cast<StorageBallPart>(cells[beside.y][beside.x]->ball()) : nullptr;
        if (part && part->storageBall && part->storageBall->wants(cells[at.y][at.x]->ball()->type, at)) worth += worthOfStored;
    }
    return worth;
}

constexpr double frameSeconds = 1 / 60.0;
constexpr double longestStart = 10; // seconds
constexpr double resultsDelay = 2;  // of the map, once it has come to rest

// The last level may just be on its way to the map, which would take the place of a new one, as its results would.
void waitForResults(drive::Driver& driver) {
    double waited = 0;
    for (double quiet = 0; quiet < resultsDelay && waited < longestStart; waited += frameSeconds) {
        driver.run(frameSeconds);
        quiet = LevelLoadingPanel::onScreen ? 0 : quiet + frameSeconds;
    }
}

// The results of the last level, say, would lie over the new one.
void closeWindows() {
    Dialog::clearQueue();
    for (const auto open = Dialog::createdDialogs(); const auto& window : open) window->destruct();
}

} // namespace

bool LevelPlayer::hasLevel() {
    const BubbleMain* level = BubbleMain::getInstance();
    return level && level->field();
}

std::vector<LevelPlayer::Move> LevelPlayer::moves() const {
    std::vector<Move> found;
    CellGrid cells = field().cloneFieldCells();
    for (int row = 0; row < size; ++row) {
        for (int column = 0; column < size; ++column) {
            for (const bool down : {false, true}) {
                if (column + !down == size || row + down == size) continue;
                BubbleCell*& from = cells[std::size_t(row)][std::size_t(column)];
                BubbleCell*& to = cells[std::size_t(row + down)][std::size_t(column + !down)];
                if (!from->isEnabledForMove() || !to->isEnabledForMove()) continue;
                std::swap(from, to);
                if (BubbleSuggest::hasCombinations(cells)) found.push_back({column, row, down});
                std::swap(from, to);
            }
        }
    }
    return found;
}

void LevelPlayer::make(const Move& move) const {
    BaseBall& piece = *field().getBallByPosition(move.column, move.row);
    ++field().downCounter;
    field().click(piece);
    field().click(piece, true, !move.down, move.down);
}

// What the first matches of the move collect, crack and make. Wanted things count most.
double LevelPlayer::worth(const Move& move) const {
    CellGrid cells = field().cloneFieldCells();
    std::swap(cells[std::size_t(move.row)][std::size_t(move.column)],
              cells[std::size_t(move.row + move.down)][std::size_t(move.column + !move.down)]);
    std::set<std::pair<int, int>> matched, cracked;
    double worth = 0;
    for (const BubbleCombinationPattern& pattern : BubbleCombinationAlt::PATTERNS | std::views::reverse) {
        for (int y = 0; y <= size - pattern.height; ++y) {
            for (int x = 0; x <= size - pattern.width; ++x) {
                const auto match = BubbleCombinationAlt::searchForCombination(pattern, cells, x, y);
                if (!match || std::ranges::any_of(match->cellCoordinates, [&](BubblePosition at) {
                        return matched.contains({at.x, at.y});
                    }))
                    continue;
                if (match->generate != -1) worth += worthOfPower;
                for (const BubblePosition at : match->cellCoordinates) {
                    matched.insert({at.x, at.y});
                    worth += worthOf(*cells[at.y][at.x]->ball()) + worthToOthers(cells, at);
                    if (field().getCellByPosition(at).isGlass() && isWanted("c51")) worth += worthOfGlass;
                    for (const auto& [right, down] : {std::pair{-1, 0}, {1, 0}, {0, -1}, {0, 1}}) {
                        const BubblePosition beside{at.x + std::uint32_t(right), at.y + std::uint32_t(down)};
                        if (!beside.isValid() || !field().getCellByPosition(beside).isFlower() || !isWanted("c20")) continue;
                        if (cracked.insert({beside.x, beside.y}).second) worth += worthOfFlower;
                    }
                }
            }
        }
    }
    return worth;
}

void LevelPlayer::tap(int column, int row) const {
    const rt::Point at = field().toGlobal(field().cellAt(column, row).getCenterPoint());
    for (const auto phase : {rt::TouchPhase::Began, rt::TouchPhase::Ended}) rt::stage().touch(1, phase, at);
}

// On a cherry bomb or a bug if there is one.
bool LevelPlayer::pourPotion() const {
    for (const BubbleCell* place : field().getCellsWithBallsOfType(BallType::CAULDRON)) {
        auto& cauldron = static_cast<CauldronBall&>(*place->ball());
        if (!cauldron.isReadyToUse()) continue;
        field().click(cauldron);
        if (!field().isCauldronJugActive) continue;
        const auto cells = field().getEffectTargetCandidates(BubbleCell::isVulnerableToCauldronPotion);
        const auto pest = std::ranges::find_if(cells, [](const BubbleCell* cell) { return !cell->ball()->isPrimitive(); });
        const BubbleCell& cell = pest != cells.end() ? **pest : *cells[cells.size() / 2];
        tap(int(cell.x), int(cell.y));
        return true;
    }
    return false;
}

bool LevelPlayer::makeGoodMove() const {
    if (pourPotion()) return true;
    std::vector<Move> seen = moves();
    if (seen.empty()) return false;
    rt::Random chance(std::hash<std::string>{}(picture())); // the same field, the same move
    chance.shuffle(seen);
    seen.resize(std::min(seen.size(), movesSeen));
    make(*std::ranges::max_element(seen, {}, [this](const Move& move) { return worth(move); }));
    return true;
}

std::string LevelPlayer::picture() const {
    return pictureOf(field(), [](const BubbleCell& cell) -> std::string {
        if (cell.isClosed()) return "-";
        const BallPtr& ball = cell.ball();
        return ball ? std::to_string(BallPrimeType::fromComplex(ball->type, ball->getSubType()).prime) : "0";
    });
}

std::string LevelPlayer::cellPicture() const {
    return pictureOf(field(), [](const BubbleCell& cell) { return std::to_string(cell.getCellType()); });
}

std::string LevelPlayer::groundPicture() const {
    return pictureOf(field(), [](const BubbleCell& cell) { return std::to_string(cell.getGroundType()); });
}

void LevelPlayer::skipIntro() const {
    if (!StartLevelOnTime::existing()) return;
    StartLevelOnTime::existing()->destruct();
    level().startCountdown();
}

std::string LevelPlayer::status() const {
    const Game& game = *level().gdata;
    const bool timed = game.type == Game::ON_TIME;
    std::string text = fmt::format("{} left {}\nscore {}\n", timed ? "seconds" : "moves",
                                   timed ? game.timeLeft() : game.movesLeft(), game.score);
    for (const RequiredItemVO& item : levelTargets().elements())
        text += fmt::format("target {} {}/{}\n", item.key, item.count, item.target);
    return text + (hasEnded() ? fmt::format("end code {}\n", level().endCode()) : isOpen() ? "open\n" : "busy\n");
}

PlayedLevel::PlayedLevel(const rt::Value& record) {
    main = rt::make<BubbleMain>(rt::Value::record({{"level", record}}));
    rt::stage().content().add(main);
    // The last level's offer of another try comes late, and nobody is there to close it.
    main->on(rt::DisplayObject::FRAME, main.get(), [] {
        if (RetryLevelDialog::hasInstance()) RetryLevelDialog::getInstance().destruct();
    });
    counters.createCounterPanel();
    main->init();
    main->showGameTypeMessage();
    skipIntro();
}

PlayedLevel::~PlayedLevel() {
    // Nobody is there to answer, and the windows of the next level would wait behind these.
    for (Dialog* const offer :
         std::initializer_list<Dialog*>{LevelFailedLastChanceDialog::existing(), BossLevelFailedLastChanceDialog::existing(),
                                        NoMoreCombinationsBossDialog::existing()})
        if (offer) offer->destruct();
    main->dispose();
    counters.destructor();
}

void openOnScreen(drive::Driver& driver, const rt::Value& record) {
    const LevelPlayer player;
    if (player.hasEnded()) waitForResults(driver);
    closeWindows();
    Display::getInstance().hideMainGame();
    LevelInfoDialog::setLevelData(record); // what "try again" starts
    Connection::levelData = record;
    Display::switchScreen(Display::GAME_SCREEN, {.level = record, .amulets = rt::Value::record()});
    for (double waited = 0; !player.hasLevel() || !player.level().canEscapeGame; waited += frameSeconds) {
        if (waited > longestStart) throw drive::Refusal("the level does not open");
        driver.run(frameSeconds);
    }
    player.skipIntro();
}

rt::Value fixtureLevel(const std::string& name) {
    std::ifstream file(PROJECT_FOLDER + "/tests/fixtures/levels/" + name + ".json");
    return rt::json::parse(std::string(std::istreambuf_iterator<char>(file), {})).value();
}

rt::Value levelRecord(int number) {
    if (Res::levels.empty()) {
        std::ifstream file(PROJECT_FOLDER + "/data/levels.json");
        Res::levels.assign(std::istreambuf_iterator<char>(file), {});
    }
    rt::Value record = Game::getLevelById(number).copy();
    record.set("id", number);
    return record;
}

} // namespace hollyfen
