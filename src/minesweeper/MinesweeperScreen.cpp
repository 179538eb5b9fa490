#include "minesweeper/MinesweeperScreen.h"

#include "app/Display.h"
#include "app/Main.h"
#include "assets/Root3dAsset.h"
#include "assets/Textures.h"
#include "base/Dim.h"
#include "base/DimensionManager.h"
#include "base/PivotPoint.h"
#include "base/log/Log.h"
#include "base/sound/SoundManager.h"
#include "data/ShopListItems.h"
#include "level/boosters/SkelCat.h"
#include "level/boosters/SkelLocust.h"
#include "level/boosters/SkelWand.h"
#include "level/boosters/SkelWandEffect.h"
#include "level/field/BubbleFieldMask.h"
#include "minesweeper/MinerManager.h"
#include "minesweeper/MinesweeperGamePanel.h"
#include "minesweeper/MinesweeperManager.h"
#include "minesweeper/boosters/BoosterAnimation.h"
#include "minesweeper/boosters/MinesweeperBoosterManager.h"
#include "minesweeper/dialogs/MinesweeperDialogManager.h"
#include "minesweeper/field/CellView.h"
#include "minesweeper/field/MinerField.h"
#include "minesweeper/field/MinesweeperBG.h"
#include "minesweeper/field/SapperEvent.h"
#include "server/Connection.h"
#include "toolkit/windows/LevelLoadingPanel.h"

namespace hollyfen {

namespace {

using Manager = MinesweeperManager;

constexpr double fieldSide = Manager::FIELD_SIZE * Manager::DEFAULT_SIZE_CELL;
constexpr double fieldToScreenRatio = 5.0 / 6, portraitOffsetY = 30;
// The field is placed so that this point is near the middle of the screen. It is 5 units to the right of the field's centre.
constexpr rt::Point middleOfField{Manager::FIELD_X + fieldSide / 2 + 5, Manager::FIELD_Y + fieldSide / 2};
constexpr double fadeSeconds = 0.6, loadingScreenDelaySeconds = 0.5;
constexpr int framesBeforeTearDown = 30;
constexpr rt::Color backdropColour = 0x7cb342;

// Called when the size of the screen has changed. The mine field is part of a layer. Returns the position of this layer at which
// the field is near the middle of the screen. `scale`: the scale of the layer
rt::Point wantedFieldPosition(double scale) {
    // `middleOfField` is a position in the layer, so it is multiplied by the layer's scale.
    rt::Point position{Dim::W_S / 2.0 - middleOfField.x * scale, Dim::H_S / 2.0 - middleOfField.y * scale};

    // In portrait format, the controls are above the field. Move the field down to leave more space for them. For example, move
    // it by 60 units if the screen is twice as high as it is wide.
    if (Dim::isPortrait()) position.y += portraitOffsetY / Dim::shortToLongSideRatio();
    return position;
}

// Called when the player has left the minesweeper mini-game and the map is visible again. After a win, opens the window about the
// win. Otherwise, opens the lobby of the mini-game, in which the player can start the next game.
void onReturnedToMap(bool won) {
    // After a loss, the player can choose to go to the map. Then open no window.
    const bool wantsOnlyMap = MinerManager::isGoToMap;
    MinerManager::isGoToMap = false; // for the next game

    if (!Display::isMap()) return; // the player has already left the map again
    if (wantsOnlyMap)
        Display::unfreezeAll(); // lets the player touch the map
    else
        MinesweeperDialogManager::showMain(won); // opens one of the two windows
}

std::string backdropName() { return BubbleFieldMask::backdropNameOf(Main::player.level()); }

// Returns the number between `min` and `max` that is nearest to `wanted`. Do not use std::clamp() instead: rounding errors can
// make `min` slightly greater than `max`.
double clampToRange(double min, double max, double wanted) { return std::max(min, std::min(wanted, max)); }

using BoosterEffect = void (MinerField::*)(const MinerField::Cells&);

BoosterEffect effectOf(int booster) {
    switch (booster) {
    case ShopListItems::BOOST_PLUS_1: return &MinerField::applyBoosterTambourin;
    case ShopListItems::BOOST_CAT: return &MinerField::applyBoosterCat;
    case ShopListItems::BOOST_LOCUST: return &MinerField::applyBoosterLocust;
    default: return &MinerField::applyBoosterWand;
    }
}

void returnToMap(bool won) {
    const auto arrived = [won] {
        LevelLoadingPanel::getInstance().hide();
        rt::clock().afterSeconds(loadingScreenDelaySeconds, rt::permanentCallbackOwner(), [won] { onReturnedToMap(won); });
    };
    Display::switchScreen(Display::MAP_SCREEN, {.onScreenOpened = arrived});
}

} // namespace

MinesweeperScreen::MinesweeperScreen() = default;
MinesweeperScreen::~MinesweeperScreen() = default;

// -- construction

// Called when the minesweeper mini-game opens. Creates the objects on the screen. Each add() puts the new object in front of the
// earlier ones.
void MinesweeperScreen::onCreated() {
    setName("minesweeper");
    createBackdrop(); // the picture behind the game

    // Create the layer with the mine field. It contains the garden bed and, in front of it, the cells.
    gameLayer_ = add(rt::make<rt::Sprite>());
    fieldLayer_ = gameLayer_->add(rt::make<rt::Sprite>());
    fieldBackground_ = fieldLayer_->add(MinesweeperBG::create(Manager::FIELD_SIZE, Manager::DEFAULT_SIZE_CELL));
    cellLayer_ = fieldLayer_->add(rt::make<rt::Sprite>());
    cellLayer_->setPosition(Manager::FIELD_X, Manager::FIELD_Y);

    // Create the cells, and place the mines at random. MinerField also contains the rules of the game.
    field_ = std::make_unique<MinerField>(*cellLayer_, Manager::getCountBomb(Manager::getComplexity()), Manager::FIELD_SIZE);

    // Create the controls around the field. The panel calls this function to ask whether it may show a hint now.
    panel_ = gameLayer_->add(rt::make<MinesweeperGamePanel>([this] { return field_->tryToShowHint(); }));
}

void MinesweeperScreen::createBackdrop() {
    if (const rt::TexturePtr texture = textureOf(backdropName(), backdropName()))
        backdrop_ = add(rt::make<rt::Picture>(texture));
    else
        backdrop_ = add(rt::make<rt::Quad>(1, 1, backdropColour));
    backdrop_->setBlend(rt::Blend::None);
    PivotPoint::center(*backdrop_);
}

// Starts the first game of minesweeper. Called when this screen has been added to the stage. The loading screen still covers it.
void MinesweeperScreen::start() {
    addListeners();
    onResize();      // places everything on the screen
    field_->start(); // from now on, the player can open cells
    SoundManager::playMusic(MSound::THEME_MIMESWEEPER);

    // Load the animations of the boosters now, so that the first use of a booster does not wait for them.
    for (const auto loadAnimation : {SkelWand::parseData, SkelWandEffect::parseData, SkelLocust::parseData, SkelCat::parseData})
        loadAnimation();

    // Hide the loading screen after half a second.
    rt::clock().afterSeconds(loadingScreenDelaySeconds, this, [] { LevelLoadingPanel::getInstance().hide(); });
}

// Called when the minesweeper mini-game starts. Connects the mine field, the panel with the controls, and this screen. The order
// of these steps does not matter.
void MinesweeperScreen::addListeners() {
    // Events of the mine field.
    field_->on(SapperEvent::FIRST_EXPLOSION, this, &MinesweeperScreen::onFirstExplosion); // the player can still continue
    field_->on(SapperEvent::EXPLOSION, this, &MinesweeperScreen::onExplosion);            // the player has lost
    field_->on(SapperEvent::WIN, this, &MinesweeperScreen::onWin);
    field_->on(SapperEvent::UPDATE, this, [this] { panel_->updateScore(field_->score(), field_->countToOpenBomb()); });
    field_->on(SapperEvent::UNLOCK_BUTTONS, this, [this] {
        if (state_ == State::Playing) panel_->enableButtons();
    });

    // Events of the panel.
    panel_->on(SapperEvent::SHOW_HINT, this, [this] { // the player has bought a hint
        if (state_ == State::Playing) field_->showHint();
    });
    panel_->on(SapperEvent::COLLECTED_ALL_STAR, this, &MinesweeperScreen::endGameWhenNoStarsFly);

    // Touches on the cells, and changes of the screen's size.
    cellLayer_->on(TOUCH, this, &MinesweeperScreen::onCellTouch);
    DimensionManager::dispatcher().on(DimensionManager::RESIZE, this, &MinesweeperScreen::onResize);
}

void MinesweeperScreen::onResize() {
    Log::add("onResize");
    const rt::Rect picture = backdrop_->localBounds();
    backdrop_->setScale(std::max(Dim::screen.width / picture.width, Dim::screen.height / picture.height));
    backdrop_->setPosition(Dim::screen.width / 2, Dim::screen.height / 2);
    layOutField();
    panel_->resize();
}

// Called when the size of the screen has changed. Places the mine field near the middle of the screen, but inside the area that
// the controls leave free.
void MinesweeperScreen::layOutField() {
    // The field covers 5/6 of the screen's short side. It becomes smaller if its background does not fit into the free area.
    const rt::Rect background = fieldBackground_->bounds(); // in the coordinates of `fieldLayer_`
    const rt::Rect freeArea = MinesweeperGamePanel::roomForField();
    const double scale = std::min({fieldToScreenRatio * std::min(Dim::W_S, Dim::H_S) / fieldSide,
                                   freeArea.width / background.width, freeArea.height / background.height});
    fieldLayer_->setScale(scale);

    // Find the layer's positions at which the background is inside the free area. For example, at `minX`, the background touches
    // the left edge of this area.
    const double minX = freeArea.left() - background.left() * scale, maxX = freeArea.right() - background.right() * scale;
    const double minY = freeArea.top() - background.top() * scale, maxY = freeArea.bottom() - background.bottom() * scale;

    // Of these positions, choose the one that is nearest to the wanted position.
    const rt::Point wanted = wantedFieldPosition(scale);
    fieldLayer_->setPosition(clampToRange(minX, maxX, wanted.x), clampToRange(minY, maxY, wanted.y));
    panel_->setFieldBounds(fieldBounds()); // the panel then places its controls around the field
}

rt::Rect MinesweeperScreen::fieldBounds() const { return fieldBackground_->boundsIn(*gameLayer_); }

// -- playing

// Called when a finger touches the mine field, moves on it, or leaves it. Opens the cell that the player has tapped.
void MinesweeperScreen::onCellTouch(rt::TouchEvent& event) {
    // Only react when the finger leaves a cell. While the player selects a cell for a booster, a tap does not open the cell.
    const auto* const view = dynamic_cast<CellView*>(event.touch.target.get()); // null: the touch has not hit a cell
    if (!view || !event.ended() || event.touch.cancelled || MinesweeperBoosterManager::activeBooster()) return;

    Log::add("onElementTouch pos:", view->posOnField().x, view->posOnField().y);
    field_->touch(view->posOnField()); // opens the cell
}

void MinesweeperScreen::applyBooster(int booster, rt::Point point) {
    field_->startApplyBoosterAnimation();
    field_->addStats(MinerEngineStatsEvent::BOOSTER);
    const auto applyEffect = [this, effect = effectOf(booster)](const MinerField::Cells& cells) { (field().*effect)(cells); };
    const auto animation = panel_->boosterLayer().add(rt::make<BoosterAnimation>());
    animation->startAnimation(booster, applyEffect, field_->getAffectedBoosterCells(booster, point));
}

void MinesweeperScreen::onFirstExplosion() {
    MinesweeperDialogManager::firstExplosionDialog({this, [this] { continueGame(); }}, {this, [this] { looseGame(); }});
}

void MinesweeperScreen::continueGame() {
    if (state_ != State::Playing) return;
    field_->addStats(MinerEngineStatsEvent::REQUEST);
    SoundManager::playMusic(MSound::THEME_MIMESWEEPER);
    field_->continueAfterExplode();
}

void MinesweeperScreen::looseGame() {
    panel_->disableButtons();
    field_->explodeAll();
}

// -- the end of a game

void MinesweeperScreen::onExplosion() {
    if (state_ != State::Playing) return;
    state_ = State::Lost;
    SoundManager::playMusicOnce(MSound::MUSIC_LOSE);
    endGameWhenNoStarsFly();
}

// Called when the player has won the minesweeper mini-game.
void MinesweeperScreen::onWin() {
    if (state_ != State::Playing) return;
    state_ = State::Won;

    // Report the win now, so that it counts even if the application exits while the stars are still flying.
    Connection::endMinerGame(MinerManager::STATUS_WIN, field_->getResults());

    // A cascade of opening cells can win the game while the player is still selecting a cell for a booster. Cancel this
    // selection.
    MinesweeperBoosterManager::deactivateManualBooster();

    // The player can no longer use boosters, the hint button and the rules button.
    MinesweeperBoosterManager::lockBoosters = true;
    panel_->disableButtons();

    // Leave the game. If stars are still flying to the score, this function does nothing now. It is called again when they
    // arrive.
    endGameWhenNoStarsFly();
}

// Called when the player has won or lost, and again when the last flying star has reached the bucket.
void MinesweeperScreen::endGameWhenNoStarsFly() {
    const bool areStarsFlying = !panel_->collectedAllStas();
    if (areStarsFlying) return;
    if (state_ == State::Won)
        leaveAfterWin();
    else if (state_ == State::Lost)
        offerNewGame();
}

void MinesweeperScreen::leaveAfterWin() {
    panel_->setFinalScore(field_->score());
    const OwnedCallback<> leave{this, [this] { hideGame(); }};
    MinesweeperDialogManager::showWin(leave); // only calls `leave`; the window about the win opens later, on the map
}

void MinesweeperScreen::offerNewGame() {
    state_ = State::NewGameOffered;
    Connection::endMinerGame(MinerManager::STATUS_FAIL, field_->getResults());
    MinesweeperDialogManager::explosionDialog({this, [this] { requestNewGame(); }}, {this, [this] { hideGame(); }});
}

// Called when the player confirms the quit dialog. The game may have ended while this dialog was open.
void MinesweeperScreen::closeGame() {
    if (state_ == State::Won) return; // the screen closes by itself when all stars have flown to the player's score
    if (state_ == State::Playing || state_ == State::Lost)
        Connection::endMinerGame(MinerManager::STATUS_FAIL, field_->getResults());
    hideGame();
}

void MinesweeperScreen::requestNewGame() {
    if (state_ != State::NewGameOffered) return;
    const int difficultyOnServer = Manager::getComplexity() + 1; // the server counts the difficulties from 1
    Connection::startMinerGame(difficultyOnServer, {this, [this] { restartGame(); }}, {this, [this] { hideGame(); }});
}

void MinesweeperScreen::restartGame() {
    if (state_ != State::NewGameOffered) return;
    state_ = State::Playing;
    field_->restart();
    SoundManager::playMusic(MSound::THEME_MIMESWEEPER);
    panel_->restart();
}

// Called when the minesweeper mini-game has ended, or when the player gives up. Fades the game out and returns to the map.
void MinesweeperScreen::hideGame() {
    if (isLeaving()) return;
    const bool won = state_ == State::Won;
    state_ = State::Leaving;

    // Fade the game out. The player can no longer touch it.
    SoundManager::playMusic(MSound::MUSIC_LOBBY);
    gameLayer_->setTouchable(false);
    rt::clock().tween(gameLayer_.get(), fadeSeconds).alphaTo(0);

    // Show the loading screen. One second after it covers the game, it calls `tearDown`. `self` keeps this object alive until
    // then.
    const auto tearDown = [self = sharedPointer<MinesweeperScreen>(), won] {
        self->destroyGame();
        returnToMap(won);
    };
    LevelLoadingPanel::getInstance().show(tearDown, framesBeforeTearDown);
}

// Called when the player leaves the minesweeper mini-game and the loading screen covers it. Destroys the game and frees its
// memory.
void MinesweeperScreen::destroyGame() {
    Log::add("MinesweeperManager.destroyGame");

    // Cancel the selection of a booster. This must come first, because it still changes the buttons on the screen.
    MinesweeperBoosterManager::reset();

    // Destroy the mini-game's dialogs, everything on this screen, and the mine field.
    MinesweeperDialogManager::destroyGameDialogs();
    dispose();
    field_ = nullptr;

    // Unload the pictures.
    Root3dAsset::unloadRes_BOOSTERS();
    Root3dAsset::unloadAsset(Root3dAsset::ATLAS_CRYSTALS_MAIN);
    Root3dAsset::unloadAsset(backdropName());
}

} // namespace hollyfen
