#pragma once

#include "level/BubbleEvent.h"
#include "level/Game.h"
#include "level/cells/BubbleCell.h"
#include "level/field/BubbleCombination.h"
#include "level/field/BubbleSuggest.h"
#include "level/field/CellGrid.h"
#include "level/field/NamedFunctionVO.h"
#include "runtime/display/Sprite.h"

#include <array>
#include <deque>
#include <functional>
#include <set>

namespace hollyfen {

class BaseBall;
class BoosterHand;
class CauldronBall;
class CellGround;
class ManualBooster;
class StorageBall;
class StorageBallPart;

// The playing field of one level: 8 by 8 cells, their pieces and the logic of a turn. The members are grouped by source file.
//
// Some functions return cells in one of these orders:
// - row order: row by row from the top, each row from left to right
// - column order: column by column from the left, each column from top to bottom
// Do not change the order that a function uses. Otherwise, the same random seed would lead to a different game.
class BubbleField : public rt::Sprite {
public:
    static constexpr int FIELD_SIZE = FieldMeasures::FIELD_SIZE;
    using Cells = std::vector<BubbleCell*>;
    using Balls = std::vector<BallPtr>;
    using CellCondition = bool (*)(const BubbleCell&);

    // The state of the turn. The player can press pieces only in the phases Open and OnlyPotionAllowed.
    enum class Phase {
        Open,
        // The level would be lost now, but the player can still win by pouring a potion. Only cauldrons with a full jug can be
        // pressed.
        OnlyPotionAllowed,
        UndoingSwap,   // a swap made no match: the two pieces change places and then return
        PiecesSwapped, // after an accepted swap, pieces move, match and fall; AfterMove is the next phase
        AfterMove,     // the spiders, the snails and other mechanics act one after another, see BubbleField_afterMove.cpp
        MechanicsDone, // the mechanics have acted, and pieces fall again because of them; then the boss acts, if there is one
        Locked,        // the field is locked for any other reason, for example by a booster, the boss or a shuffle
        Finished,      // the level has ended; it only continues if the player gets more moves or time
    };

    // -- BubbleField.cpp: creating and disposing the field, and the current phase of the turn
    explicit BubbleField(Game& gameData); // `gameData` must outlive the field
    ~BubbleField() override;
    static BubbleField* getInstance(); // the current level's field; null between levels
    void dispose() override;
    rt::EventDispatcher dispatcher; // sends the field's events, see BubbleEvent
    Game& gameData;
    bool somethingGoingOn = false; // true from the first match of a turn until all steps of the turn have been executed
    Phase phase() const { return phase_; }
    void stopGame(); // must be called when the level has ended
    bool isGameFinished() const { return phase_ == Phase::Finished; }
    // Returns true while an item flies to a counter, or while an object passed to addPendingWork() is at work. During this time,
    // the level does not end.
    bool hasPendingWork() const;
    // Keeps the level from ending until removePendingWork(work) is called or `work` is destroyed.
    void addPendingWork(const rt::CallbackOwner& work);
    void removePendingWork(const rt::CallbackOwner& work);

    // -- BubbleField_fill.cpp: creating pieces, and raising the value of a piece, so that it counts as several pieces
    // If `subtype` is omitted, `type` is a piece code, which already determines the subtype (see PieceInfo).
    BallPtr createBall(int type, int subtype = -1);
    // Moves the piece to this cell and disposes the cell's old piece. Does not add the piece to the display. Does not store the
    // piece in the cell either; bindBallToCell() does that.
    void placeBallAtCell(const BallPtr& ball, int column, int row);
    void setBallToField(const BallPtr& ball, int column, int row); // like placeBallAtCell(), but also displays the piece
    // Creates a piece, displays it and stores it in the cell. For `type` and `subtype`, see createBall().
    BallPtr addBall(int column, int row, int type, int subtype = -1);
    void displayBall(BubbleCell& cell);
    int getRandBallType(const BubbleCell& cell); // code of a random new piece for this cell; 0: the level defines no pieces
    bool hasAnyDropKey() const { return keyCellTypes_.contains(2) || hasAnyDropIngredientKey(); }
    bool hasAnyDropIngredientKey() const;
    bool hasKeyCollectIngredients() const { return keyCellTypes_.contains(3); }
    const Cells& topCells() const { return topCells_; } // the top cell of each column, where bugs start their attack
    void addExtraValueHerbalField();
    // An extra value makes a piece count as several pieces. This function sets BaseBall::extraValue() to 0 for all pieces that
    // are not part of this match. It does not change BaseBall::extraValuePermanent().
    void resetExtraValues(const BubbleCombination& combination);
    Balls getBallsThoseWhoNeedExtraValue();
    // Returns the vegetables that can get an extra value in the bonus round, so that each of them counts as several pieces.
    Balls getExtraQuestElements();
    // Turns a random vegetable of one of these types into a super vegetable. An empty list allows all types.
    void upgradeRandomVegetableToSuper(const std::vector<int>& types = {});

    // -- BubbleField_layers.cpp: display layers and the pictures of the cells
    BubbleField& layerBalls() { return *this; }
    rt::Sprite& layerGround() { return *layerGround_; }
    rt::Sprite& layerTop() { return *layerTop_; } // a layer in front of the pieces, at the same position as the field
    // Returns a layer behind the pieces; null until the cells have been drawn.
    rt::Sprite* layerBehindPieces() { return layerCellsBack_.get(); }
    rt::DisplayObjectPtr addChildOnTop(rt::DisplayObjectPtr object);
    // Moves the object to another layer without changing its position on the screen.
    void putChildToLayer(rt::DisplayObject& object, rt::Sprite& layer, int index = -1);
    rt::Sprite& getForegroundCellsLayer();
    BubbleCellBackground* getCellBackground(const BubbleCell& cell);
    BallPtr replaceBall(int column, int row, int type, int subtype);
    void setupStorageBall(StorageBall& storage);

    // -- BubbleField_input.cpp: touches, selection, swaps, locking the field
    // Returns true if the player can press at least one piece. In Phase::OnlyPotionAllowed, the player can press only the
    // cauldrons whose potion is ready.
    bool acceptsInput() const { return weCanMove() || phase_ == Phase::OnlyPotionAllowed; }
    bool weCanMove() const { return phase_ == Phase::Open; }                  // true if the player can press all pieces
    bool isEnableMove() const { return weCanMove() && !isCauldronJugActive; } // true if swaps and boosters are possible now
    bool waitsForPlayer() const; // true if the player can press a piece, or carries a jug that must be poured
    BallPtr selectedBall;
    int currentBoosterId = 0; // id of the booster that the player has selected; 0: none
    // True while the player carries the full jug of a cauldron. Must be false while the potion is poured. Otherwise, a timed
    // level would end as soon as the time runs out, even in the middle of the animation.
    bool isCauldronJugActive = false;
    // Called when a piece is pressed or swiped.
    void click(BaseBall& ball, bool swiped = false, int dirX = 0, int dirY = 0);
    void bindBallToCell(int column, int row, BallPtr ball); // stores the piece in the cell; does not change the display
    bool isManualToolActive() const { return currentBoosterId != 0 || isCauldronJugActive; }
    void lockField(); // blocks the player's input; does not interrupt a running turn
    void unlockField();
    bool canWinWithFinalPotion() const; // true if the player can still win by pouring a potion when no moves are left
    void letPlayerPourFinalPotion() { enter(Phase::OnlyPotionAllowed); }
    // Shows a hint for the tutorial: the pieces in these cells shake. If the list is empty, the hint shows any possible move.
    void forceSuggest(const std::vector<std::pair<int, int>>& rowsAndColumns = {});
    // Deselects the selected piece. Also called when a phase begins in which the player cannot swap pieces.
    void resetSelectBeforeUseBooster();

    // -- BubbleField_turn.cpp: the steps of a turn, matches, falling pieces, effects of a match on neighbouring cells
    void searchForMatches();
    void fullDown();
    CellGrid& getFieldCells() { return fieldCells_; }
    CellGrid cloneFieldCells() const { return fieldCells_; } // returns a new array of pointers to the same cells
    void affectElementsAdjacentToCombination(const BubbleCombination& combination);
    void affectElementsAdjacentToCell(BubbleCell& cell);
    // Must be called when matches have been collected. Otherwise, a match that contains a new bomb from the previous match
    // would not affect the pieces beside it.
    void cleanLastCombination() { lastCombination_.reset(); }
    bool checkInCombination(const BubbleCombination& combination, int column, int row) const;

    // -- BubbleField_idle.cpp
    // From now on, the animation of a random piece is sometimes set to "boring". The player sees no difference, because this
    // animation has no images.
    void startBoringMode();

    // -- BubbleField_queries.cpp
    BubbleCell& getCellByPosition(BubblePosition position) const { return *fieldCells_[position.y][position.x]; }
    BubbleCell& cellAt(int column, int row) const { return *fieldCells_[std::size_t(row)][std::size_t(column)]; }
    const BallPtr& getBallByPosition(int column, int row) const { return cellAt(column, row).ball(); }
    // Returns the cell at this point of the stage; null: the point is outside the field.
    BubbleCell* getCellByCoords(rt::Point stagePoint) const;
    static constexpr int ANY = -1; // a type or subtype for the following two functions
    bool hasAnyBallOfType(int type = ANY, int subtype = ANY) const;
    Cells getCellsWithBallsOfType(int type = ANY, int subtype = ANY) const; // column order

    int getBombsCount() const; // number of special pieces that are not frozen
    bool hasAnyBoilingCauldron() const;
    int getCountByType(int overlay) const;
    Cells getEffectTargetCandidates(CellCondition test) const; // row order
    Cells getMushroomCandidates() const { return getEffectTargetCandidates(BubbleCell::isVulnerableToMushroom); }
    Cells getSuperPepperTargetCandidates() const { return getEffectTargetCandidates(BubbleCell::isVulnerableToSuperPepper); }
    Cells getSnowballTargetCandidates() const { return getEffectTargetCandidates(BubbleCell::isVulnerableToSnowball); }
    Cells getDarkMagicTargetCandidates() const;
    Cells getLightMagicTargetCandidates() const;
    Cells getFlaskTargetCandidates(int flask) const;
    Cells getBoxTargetCandidates(int box) const;
    Cells getAdjacentCells(const Cells& cells) const;
    static Cells getCellsSnowFree(const Cells& cells);
    // Returns all cells between `position` and the edge of the field, the nearest cell first. `degrees`: 0 is up, 45 is up and
    // right, 90 is right.
    Cells getCellsInDirection(BubblePosition position, int degrees) const;
    Cells getCellsVulnerableToBossShot() const; // column order
    Cells getBossTargetCandidateCells() const;
    void collectCompleteStorages();
    std::string toString() const;
    std::string getDump() const;

    // -- BubbleField_boosters.cpp
    bool checkUseBooster(BubbleCell& cell) const; // true if the selected booster can be used on this cell
    bool tryUseBooster(BubbleCell& cell);
    BubbleCell* getNeihgborCellNotEmptyByCoords(rt::Point stagePoint) const;
    BubbleCell* getCellByCoordsForLocust(rt::Point stagePoint) const;
    // Collects these pieces even if they do not match, and then refills the field. An empty list only refills the field.
    void useBoosterOnBalls(const Balls& balls);

    // -- BubbleField_afterMove.cpp: what happens between two moves
    void executeAftermoveMechanics();
    bool explodeBombsOnField(); // lets all special pieces explode; returns false if the field contains none

    // -- BubbleField_remix.cpp: shuffling the pieces if no move is possible
    void assurePossibleMoves();   // unlocks the field; if no move is possible, shuffles the pieces first
    bool checkForPossibleMoves(); // true if a move is possible now or after a shuffle

    // -- BubbleField_hazards.cpp: swamp, cherry bombs, bugs
    void setSwampExpansionAllowed(bool allowed) { swampExpansionAllowed_ = allowed; }
    void startSwampExpansion();
    void addTimeToCherryBombs(int amount);
    bool hasExpiredCherryBomb() const; // true if a bomb's countdown has reached 0; the level then ends after this turn
    void explodeExpiredCherryBombs();
    bool hasCherryBomb() const { return hasAnyBallOfType(ANY, BallSubtype::CHERRY_BOMB); }

protected:
    void onCreated() override; // creates the cells and the first pieces

private:
    // -- BubbleField.cpp
    void cleanUp();
    void enter(Phase phase); // does nothing after the level has ended
    void onAddMovesOrTime();

    // -- BubbleField_fill.cpp
    void startGame();
    void generatePermutation();
    bool generateNewPermutation();
    void removeOldCells();
    void createFieldCells();
    void findTopCells();
    void setPredefinedBallsOnField();
    void initKeyCells();
    void addKeyCellIcon(int column, int row);
    void addIconsAtLowestCells();
    void randomFillEmptyCells();
    void displayBallsOnField();
    void finalizeStart();
    void playQueuedSounds();
    bool hasAdjacentOfSameColor(int column, int row, int code) const;
    int getRandomChanceFromElementsEnabled();
    BallPtr addInvisibleBall(int column, int row, int code);
    void storeNewBall(const BallPtr& ball, int column, int row);
    static void raisePieceValue(BubbleCell& cell, int bonus);

    // -- BubbleField_layers.cpp
    void createLayers();
    void placeLayers(); // adds the layers to the field's parent
    rt::Sprite& moveForegroundCellsLayerToTop();
    void drawAllCells();
    void onRedrawCellsHandler(BubbleEvent& event);
    void onRedrawGround(BubbleEvent& event);
    // Determines whether the new picture of an overlay is drawn in front of all other overlays or behind them.
    enum class DrawOrder { Front, Back };
    void drawCellView(BubbleCell& cell, DrawOrder depth);
    CellGround* groundViewOf(const BubbleCell& cell) const;
    void drawCellGroundView(BubbleCell& cell);
    void animateChangeGround(CellGround& view, BubbleCell& cell);
    void onCracksShown(CellGround& view, BubbleCell& cell);
    void drawCellContentView(BubbleCell& cell, DrawOrder depth);
    void drawCellSnowView(BubbleCell& cell);

    // -- BubbleField_input.cpp
    bool canBeSwapped(const BaseBall& ball) const;
    void takePotionFrom(const StorageBallPart& cauldronPart);
    void swipe(BaseBall& ball, BubblePosition to);
    void select(BaseBall& ball);
    void swapSelectedBallWith(BaseBall& target);
    void trySwap(BaseBall& target);
    void swap(BubblePosition from, BubblePosition to);
    void swapAndReturn(BubblePosition from, BubblePosition to);
    void resetSelect();
    void letPlayerMove();
    std::vector<CauldronBall*> cauldronsWithOnePotionLeft() const;
    void setFinalPotionsHighlighted(bool highlighted);

    // -- BubbleField_turn.cpp
    void execNextFunc();
    void queueStep(std::string name, void (BubbleField::*step)());
    void queueFallOfPieces();
    void fullDownStepAnimation();
    void runNextStepSoon();
    void letNeighboursReactTo(const BubbleCombination& match);

    // -- BubbleField_idle.cpp
    void onFrame();
    void makeRandomItemBoring();

    // -- BubbleField_remix.cpp
    void remix();
    Balls tryToRemix();
    Cells getRemixableCells() const;
    void placeBallsToCells(const Balls& balls, const Cells& cells);

    // -- BubbleField_boosters.cpp
    void onBoosterChoose(rt::Event& event);
    bool mayUseAnyBooster(const BubbleCell& cell) const;
    void startBooster(const std::shared_ptr<ManualBooster>& booster, BubbleCell& cell,
                      void (BubbleField::*applyEffect)(BubbleCell&));
    void startHandBooster(BoosterHand& hand);
    bool hitObstacleWithPick(BubbleCell& cell);
    void hitPieceWithPick(BubbleCell& cell);
    void collectPieceWithPick(const BubbleCell& cell);
    void useBoosterPick(BubbleCell& cell);
    void useBoosterLocust(BubbleCell& cell);
    void useBoosterCat(BubbleCell& cell);
    void useBoosterHand(BubbleCell& first, BubbleCell& second);

    // -- BubbleField_afterMove.cpp
    struct AfterMoveStep {
        const char* event; // the event that starts this step
        void (BubbleField::*run)();
    };
    static const std::array<AfterMoveStep, 12>& afterMoveSteps(); // all steps, in the order in which they run
    void startStepsAfterMove();
    void subscribeForAfterMoveEvents();
    void onAfterMoveMechanicsProgressHandler(rt::Event& event);
    void sendAfterMoveEvent(const char* event);
    std::function<void()> makeNextStepCallback(const char* event); // returns a callback that sends `event`
    void startSpidersPhase();
    void startSnowballPhase();
    void startSandWormPhase();
    void startSnailsPhase();
    void startRichSoilPhase();
    void startMegaHarvestPhase();
    void rotateAllPizza();
    void startBossPhase();
    void letBossActOrEndTurn();
    void endTurn();
    bool isRefillNeeded() const;

    // -- BubbleField_hazards.cpp
    BubbleCell* expandSwampFromSwampGenerator();
    void expandSwampFromSwamp(const BubbleCell* newSwamp);
    BubbleCell* growSwampBeside(const Cells& sources);
    void initCherryBombsOnField();
    void updateCherryBombs();
    void spawnBug();
    void moveBug();
    void bugAttack();

    std::vector<std::unique_ptr<BubbleCell>> cells_; // all cells in row order; fieldCells_ points to the same cells
    CellGrid fieldCells_{};
    Cells topCells_, spawnBugCells_;
    std::set<int> keyCellTypes_; // the KeyCellType codes that occur in this level
    std::unique_ptr<BubbleSuggest> moveHint_;
    Phase phase_ = Phase::Locked;
    std::vector<rt::OwnerRef> pendingWork_;
    bool swampExpansionAllowed_ = false;
    int lastRandomType_ = 0;
    int generatePermutationTry_ = 0;

    rt::SpritePtr layerGround_, layerKeyCells_, layerTop_, layerCellsBack_;

    Balls swappedBalls_; // the two pieces of the last swap
    std::deque<NamedFunctionVO> actionStack_;
    std::deque<BubbleActionsPack> animData_;
    double speedBonus_ = 0; // makes each step of a fall faster than the previous step
    std::optional<BubbleCombination> lastCombination_;
    // The pieces in a new order that allows a move. checkForPossibleMoves() stores this order, and remix() uses it.
    Balls savedRemixedBalls_;
};

} // namespace hollyfen
