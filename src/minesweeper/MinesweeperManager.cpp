#include "minesweeper/MinesweeperManager.h"

#include "app/Display.h"
#include "assets/ServerConfig.h"
#include "base/GameApi.h"
#include "base/lang/TextKey.h"
#include "base/log/Log.h"
#include "minesweeper/MinesweeperScreen.h"
#include "minesweeper/field/MinerField.h"
#include "server/NetworkChecker.h"
#include "social/PellSocApi.h"
#include "toolkit/Root3d.h"
#include "toolkit/windows/Dialog.h"
#include "toolkit/windows/LevelLoadingPanel.h"

namespace hollyfen {

namespace {

using Manager = MinesweeperManager;

struct Difficulty {
    int mineCount;
    int scorePerMine;
    const char* titleKey;
};
constexpr Difficulty difficulties[] = {
    {Manager::COUNT_DIFFICULTY_EASY, Manager::COST_BOMB_EASY, "text_comp_easy"_text},
    {Manager::COUNT_DIFFICULTY_MEDIUM, Manager::COST_BOMB_MEDIUM, "text_comp_medium"_text},
    {Manager::COUNT_DIFFICULTY_HARD, Manager::COST_BOMB_HARD, "text_comp_hard"_text},
};

// Returns the data of the easy difficulty if the number is unknown.
const Difficulty& difficultyData(int difficulty) {
    const bool isKnown = difficulty >= 0 && difficulty < std::ssize(difficulties);
    return difficulties[isKnown ? difficulty : MinesweeperManager::DIFFICULTY_EASY];
}

constexpr int framesBeforeEntering = 60;

rt::Weak<MinesweeperScreen> screen;

// Called when the loading screen covers the map. Creates the screen of the minesweeper mini-game and starts the game.
void createGame() {
    Log::add("MinesweeperManager.createGame");
    const auto created = rt::make<MinesweeperScreen>();
    screen = created.get();

    // The loading screen must stay in front. So put the dialogs at the back, and then the game behind the dialogs.
    constexpr int back = 0;
    Root3d::instance->addAt(Dialog::layer(), back);
    Root3d::instance->addAt(created, back);

    created->start();
}

} // namespace

int MinesweeperManager::getCountBomb(int difficulty) { return difficultyData(difficulty).mineCount; }
int MinesweeperManager::getCostBomb() { return difficultyData(difficulty_).scorePerMine; }
const char* MinesweeperManager::getTitleKey(int difficulty) { return difficultyData(difficulty).titleKey; }

// Returns the score that the player gets for a won game. It only depends on the difficulty. The code and the game server also
// call the score "stars".
int MinesweeperManager::getCountStars(int difficulty) {
    switch (difficulty) {
    case DIFFICULTY_MEDIUM: return starsDifficultyMedium;
    case DIFFICULTY_HARD: return starsDifficultyHard;
    default: return starsDifficultyEasy;
    }
}

bool MinesweeperManager::isValidToPlay() { return NetworkChecker::getInstance().networkAvailable(); }

void MinesweeperManager::prepareToGame() {
    const std::string tester = ServerConfig::settings()["miner_debug_user"].text();
    if (tester.empty() || tester != PellSocApi::network_user_id()) return;
    Log::i("Да, я читер"); // "Yes, I am a cheater"
    marksMines = true;
}

void MinesweeperManager::startGame(int difficulty) {
    difficulty_ = difficulty;
    // This event destroys a LevelInfoDialog that is about to open. Otherwise, this dialog would close the loading screen.
    GameApi::get().applicationDispatcher().dispatch(GameApi::SCREEN_CLOSED);
    LevelLoadingPanel::getInstance().show(
        [] { Display::switchScreen(Display::GAME_MINESWEEPER, {.onScreenOpened = &createGame}); }, framesBeforeEntering);
}

void MinesweeperManager::closeGame() {
    if (screen) screen->closeGame();
}

MinerField* MinesweeperManager::field() { return screen ? &screen->field() : nullptr; }
bool MinesweeperManager::engineisLockField() { return !screen || screen->isLeaving() || field()->isLockField(); }
int MinesweeperManager::getStarsCell(rt::Point point) { return screen ? field()->getCostCell(point) : 0; }
rt::Rect MinesweeperManager::fieldBounds() { return screen ? screen->fieldBounds() : rt::Rect(); }

void MinesweeperManager::applyBooster(int booster, rt::Point point) {
    if (screen) screen->applyBooster(booster, point);
}

} // namespace hollyfen
